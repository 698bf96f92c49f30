/*
 * Tests the hotkey manager with fake shortcuts and windows: which key comes into force, what is
 * stored and what the windows are told. start() sets up a situation, runs the first initialisation
 * and waits until the dictation key is settled. Tests then change, record or release keys, and
 * read the result from the registered shortcuts, the configuration and the events sent to the
 * overlay.
 */
import { once } from "node:events";
import { expect, test } from "vitest";
import { FakeWindows } from "#testing/fakeShell.ts";
import { FakeShortcuts } from "#testing/fakeShortcuts.ts";
import { silentLog } from "#testing/silentLog.ts";
import { HotkeyManager } from "./hotkeyManager.ts";

interface Situation {
	platform: string;
	/** As it stands in the configuration. */
	stored: string;
	/** What the windows remember of the user's choice. */
	chosen: string;
	/**
	 * Keys held by another program, which the fake shortcuts refuse.
	 */
	foreign: string[];
}
async function start(change: Partial<Situation> = {}) {
	const { platform, stored, chosen, foreign } = {
		platform: "linux",
		stored: "",
		chosen: "",
		foreign: [],
		...change,
	};
	const shortcuts = new FakeShortcuts(foreign);
	const windows = new FakeWindows();
	const overlay = windows.create({ width: 1, height: 1 });
	// Stands for the read of localStorage, which answers null for a key that was never set.
	overlay.page.run = async () => chosen || null;
	// Saving writes here, so a test can see what the next start would read.
	const configuration = { key: stored };
	const environmentManager = {
		getDictationKey: () => configuration.key,
		saveDictationKey: (key: string) => {
			configuration.key = key;
			return { success: true as const };
		},
	};
	// X11 without a desktop name: no backend is found on Linux, and keys go straight to the fake
	// shortcuts.
	const env = { XDG_SESSION_TYPE: "x11" };
	const manager = new HotkeyManager({
		shortcuts,
		windows,
		environmentManager,
		platform,
		env,
		log: silentLog,
	});
	const pressed: string[] = [];
	const pressing = (slot: string) => () => void pressed.push(slot);
	// Listening begins before initialisation, because the event may come before that call returns.
	const loaded = once(manager, "hotkey-loaded");
	await manager.initializeHotkey(overlay, pressing("dictation"));
	// A stored key that can be held is bound at once, without the event. In other cases the search
	// goes on in the background and the event ends it; waiting for it in the first case would
	// never finish.
	if (!shortcuts.isRegistered(stored)) await loaded;
	return { manager, shortcuts, windows, overlay, configuration, pressed, pressing };
}

/**
 * Only the hotkey is compared; the error text and suggestions are left open.
 */
const failed = (hotkey: string) => ["hotkey-registration-failed", expect.objectContaining({ hotkey })];
const active = (hotkey: string) => ["dictation-key-active", hotkey];

// The columns are the situation, the key in force, the stored key and the events told. A fallback
// is stored only where nothing was: with F8 stored and taken, F9 works but F8 stays stored for the
// next start, while a fresh start stores F9.
test.each<[string, Partial<Situation>, string, string, unknown[]]>([
	["fresh on macOS", { platform: "darwin" }, "GLOBE", "GLOBE", []],
	["fresh on Windows", { platform: "win32" }, "Control+Shift+Super", "", []],
	["fresh on X11", {}, "F8", "", [active("F8")]],
	["stored", { stored: "F9" }, "F9", "F9", []],
	["chosen before the configuration knew it", { chosen: "F7" }, "F7", "F7", [active("F7")]],
	[
		"stored, but taken by another program",
		{ stored: "F9", foreign: ["F9"] },
		"F8",
		"F9",
		[active("F8"), ["hotkey-fallback-used", { original: "F9", fallback: "F8" }]],
	],
	[
		"stored and the default, but taken by another program",
		{ stored: "F8", foreign: ["F8"] },
		"F9",
		"F8",
		[active("F9"), ["hotkey-fallback-used", { original: "F8", fallback: "F9" }]],
	],
	[
		"fresh, with the default taken",
		{ foreign: ["F8"] },
		"F9",
		"F9",
		[active("F9"), ["hotkey-fallback-used", { original: "F8", fallback: "F9" }]],
	],
	[
		"fresh, with everything taken",
		{ foreign: ["F8", "F9", "Control+Shift+F8"] },
		"Control+Shift+Super",
		"",
		[failed("F8")],
	],
])("the dictation key at start-up: %s", async (_case, change, inForce, stored, told) => {
	const { manager, configuration, overlay } = await start(change);
	// A key here need not be held: in the last row every attempt is refused, yet
	// getCurrentHotkey() still answers Control+Shift+Super.
	expect(manager.getCurrentHotkey()).toBe(inForce);
	expect(configuration.key).toBe(stored);
	expect(overlay.page.sent).toEqual(told);
});

test("a refused change says why and leaves the former key in force", async () => {
	const { manager, shortcuts, pressed, pressing } = await start({ stored: "F8", foreign: ["F10"] });
	await manager.registerSlot("agent", "Control+Shift+Space", pressing("agent"));
	await manager.registerSlot("record", "CommandOrControl+Shift+R", pressing("record"));

	expect(await manager.registerSlot("agent", "F8", pressing("other"))).toMatchObject({
		reason: "slot_conflict",
		error: "This hotkey is already used for dictation.",
	});
	expect(await manager.updateHotkey("F10", pressing("other"))).toEqual({
		success: false,
		message: 'Could not register "F10". It may be in use by another application. Try: F8, F9, Pause',
		suggestions: ["F8", "F9", "Pause"],
	});
	// On Linux this is the record slot's CommandOrControl+Shift+R in another spelling, so it has
	// to be refused as well.
	const taken = await manager.updateHotkey("Control+Shift+R", pressing("other"));
	expect(taken.success).toBe(false);
	expect(await manager.updateHotkey("Control+Super", pressing("other"))).toMatchObject({
		suggestions: ["Control+Shift+K", "Super+Shift+R"],
	});
	expect((await manager.registerSlot("record", "RightAlt", pressing("other"))).success).toBe(false);

	// Pressing every held key shows whose callback is behind it; an "other" in the list would mean
	// that a refused change had replaced one.
	for (const key of shortcuts.all()) shortcuts.press(key);
	expect(pressed.sort()).toEqual(["agent", "dictation", "record"]);
});

test("a change is stored and told, and the former key is free again", async () => {
	const { manager, shortcuts, configuration, overlay, pressing } = await start({ stored: "F8" });
	const answer = await manager.updateHotkey("Fn+F5", pressing("dictation"));
	expect(answer).toEqual({ success: true, message: "Hotkey updated to: Fn+F5" });
	// The shortcuts know the key as plain F5, while the configuration and the windows keep Fn+F5.
	// F8 is missing from the list because it was released.
	expect(shortcuts.all()).toEqual(["F5"]);
	expect(configuration.key).toBe("Fn+F5");
	const told = ["setting-updated", { key: "dictationKey", value: "Fn+F5" }];
	// Starting with a stored key told nothing, so these two events come from the change alone.
	expect(overlay.page.sent).toEqual([active("Fn+F5"), told]);
});

// The last column lists what is held afterwards. A recorded key that is taken brings F8 back, and
// the cancel slot's Shift+Escape is not held again in any row.
test.each([
	["nothing", null, ["Control+K", "F8"]],
	["a free key", "F9", ["Control+K", "F9"]],
	["a taken key", "F10", ["Control+K", "F8"]],
])(
	"while a hotkey is recorded none is held; afterwards all are, with %s recorded",
	async (_case, recorded, held) => {
		const { manager, shortcuts, pressing } = await start({ stored: "F8", foreign: ["F10"] });
		await manager.registerSlot("agent", "Control+K", pressing("agent"));
		await manager.registerSlot("cancel", "Shift+Escape", pressing("cancel"));
		await manager.setListeningMode(true);
		expect(shortcuts.all()).toEqual([]);
		// Nothing is registered at this point, so the shortcuts could not object. The refusal has
		// to come from the agent slot's own record, and "ctrl+K" must be recognised as its
		// Control+K.
		const taken = await manager.updateHotkey("ctrl+K", pressing("dictation")); // free for the moment only
		expect(taken.reason).toBe("slot_conflict");
		await manager.setListeningMode(false, recorded);
		expect(shortcuts.all().sort()).toEqual(held);
	},
);

test("a new overlay takes over the keys as they are", async () => {
	const { manager, shortcuts, windows, pressed, pressing } = await start({ stored: "F8" });
	await manager.registerSlot("agent", "F9", pressing("agent"));
	// Dictation's key is already held, so only its callback is exchanged; the agent slot keeps its
	// own.
	await manager.initializeHotkey(windows.create({ width: 1, height: 1 }), pressing("new overlay"));
	shortcuts.press("F8");
	shortcuts.press("F9");
	expect(pressed).toEqual(["new overlay", "agent"]);
	await manager.unregisterAll();
	expect(shortcuts.all()).toEqual([]);
	// The slot itself is emptied too, and not just its shortcut.
	expect(manager.getSlotHotkey("agent")).toBeNull();
});

test("a key that another program holds is known to do nothing, until the slot has one that works", async () => {
	const { manager, pressing } = await start({ stored: "F9", foreign: ["Control+Shift+R"] });
	await manager.registerSlot("record", "Control+Shift+R", pressing("record"));
	expect(manager.getRefusals()).toEqual({ record: expect.stringContaining("Control+Shift+R") });
	await manager.registerSlot("record", "Control+Shift+E", pressing("record"));
	// Refused again, but the slot still has Control+Shift+E, which works, so there is no refusal
	// to report.
	await manager.registerSlot("record", "Control+Shift+R", pressing("record"));
	expect(manager.getRefusals()).toEqual({});
});
