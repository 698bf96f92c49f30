/*
 * Runs the hotkey handlers over a real HotkeyManager with fake shortcuts, windows and settings,
 * and checks both the answers and the keys that end up registered. Each test calls start() for a
 * set of its own, in which F8 is already the dictation key. The saved record and the disk flag are
 * handed out by reference, so a test can fill the disk halfway and then read what was stored.
 */
import { expect, test, vi } from "vitest";
import { HotkeyManager } from "#helpers/hotkeys/hotkeyManager.ts";
import { FakeWindows } from "#testing/fakeShell.ts";
import { FakeShortcuts } from "#testing/fakeShortcuts.ts";
import type { Log } from "#utils/lib/log.ts";
import { hotkeysHandlers } from "./hotkeysHandlers.ts";

async function start() {
	const shortcuts = new FakeShortcuts();
	const windows = new FakeWindows();
	const overlay = windows.create({ width: 1, height: 1 });
	const saved: Record<string, string> = { dictation: "F8" };
	const disk = { isFull: false };
	const save = (slot: string) => (key: string) => {
		saved[slot] = key; // for this run, whatever the disk says
		// The value is written even when the answer is a failure, so a refused key stays in saved
		// unless the code under test writes the former one back.
		return disk.isFull ? { success: false as const, error: "disk full" } : { success: true as const };
	};
	const environmentManager = {
		getDictationKey: () => saved.dictation ?? "",
		saveDictationKey: save("dictation"),
		getAgentKey: () => saved.agent ?? "",
		saveAgentKey: save("agent"),
		getRecordKey: () => saved.record ?? "",
		saveRecordKey: save("record"),
		getMeetingKey: () => saved.meeting ?? "",
		saveMeetingKey: save("meeting"),
		saveActivationMode: save("mode"),
	};
	const env = { XDG_SESSION_TYPE: "x11" };
	const log: Log = { trace() {}, debug() {}, info() {}, warn() {}, error() {} };
	const hotkeyManager = new HotkeyManager({
		shortcuts,
		windows,
		environmentManager,
		platform: "linux",
		env,
		log,
	});
	// Registers F8 before any handler is called; the tests count on it as the key in force.
	await hotkeyManager.initializeHotkey(overlay, () => {});
	const updateTrayMenu = vi.fn<() => void>();
	const handlers = hotkeysHandlers({
		hotkeyManager,
		environmentManager,
		slotActions: { agent: () => {}, meeting: () => {}, record: () => {} },
		windowManager: {
			mainWindow: overlay,
			controlPanelWindow: null,
			updateHotkey: (hotkey) => hotkeyManager.updateHotkey(hotkey, () => {}),
			setActivationModeCache: () => {},
			isUsingGnomeHotkeys: () => false,
			isUsingHyprlandHotkeys: () => false,
			isUsingKDEHotkeys: () => false,
		},
		system: { trustedForAccessibility: () => true },
		trayManager: { updateTrayMenu },
		platform: "linux",
	});
	return { handlers, hotkeyManager, shortcuts, windows, overlay, saved, disk, updateTrayMenu };
}

test("the chat key: changed, refused and taken away", async () => {
	const { handlers, shortcuts, saved, updateTrayMenu } = await start();
	expect(handlers.getAgentKey()).toBe("CommandOrControl+Shift+Space");
	expect(await handlers.updateAgentHotkey("F9")).toEqual({
		success: true,
		message: "Agent hotkey updated to: F9",
	});
	expect(await handlers.updateAgentHotkey("F8")).toEqual({
		success: false,
		message: "This hotkey is already used for dictation.",
	});
	expect([saved.agent, shortcuts.all().sort()]).toEqual(["F9", ["F8", "F9"]]);
	expect(await handlers.updateAgentHotkey("")).toEqual({ success: true, message: "Agent hotkey cleared" });
	// Clearing stores the word off. With nothing stored, the getter would answer with the default
	// key again, as it does at the start of this test.
	expect([handlers.getAgentKey(), saved.agent, shortcuts.all()]).toEqual(["", "off", ["F8"]]);
	// Two of the three changes succeeded; the refused F8 must not touch the tray menu.
	expect(updateTrayMenu).toHaveBeenCalledTimes(2);
});

test("a key that can't be stored is refused, and the former one stays", async () => {
	const { handlers, shortcuts, saved, disk } = await start();
	// Stored while there is still room, so that the record slot has a former key to go back to.
	await handlers.registerRecordHotkey("F10");
	disk.isFull = true;
	const answers = [
		await handlers.updateHotkey("F9"),
		await handlers.registerRecordHotkey("F11"),
		await handlers.updateAgentHotkey("F12"),
	];
	for (const answer of answers)
		expect(answer).toMatchObject({ success: false, message: expect.stringContaining("disk full") });
	expect(saved).toMatchObject({ dictation: "F8", record: "F10", agent: "" });
	expect(shortcuts.all().sort()).toEqual(["F10", "F8"]);
});

test("a window that goes while it records a hotkey gives the keys back", async () => {
	const { handlers, hotkeyManager, shortcuts, windows } = await start();
	const settings = windows.create({ width: 1, height: 1 });
	const { fromPage: record } = handlers.setHotkeyListeningMode;
	// Nothing is being recorded yet, so a request to stop changes nothing and is skipped.
	expect(await record(settings.page, false, null)).toEqual({ success: true, skipped: true });
	expect(await record(settings.page, true, null)).toEqual({ success: true });
	expect(shortcuts.all()).toEqual([]);
	settings.destroy();
	// The keys come back in the background after the page's event, with no promise to await here,
	// so the test polls for them.
	await vi.waitFor(() => expect(shortcuts.all()).toEqual(["F8"]));
	expect(hotkeyManager.isInListeningMode()).toBe(false);
});

test("the cancel key reaches the overlay while a dictation runs", async () => {
	const { handlers, shortcuts, overlay } = await start();
	await handlers.registerCancelHotkey("Shift+Escape");
	// Registered as Escape and pressed as Esc: both spellings have to reach the same shortcut.
	shortcuts.press("Shift+Esc");
	expect(overlay.page.sent).toEqual([["cancel-hotkey-pressed"]]);
	await handlers.unregisterCancelHotkey();
	expect(shortcuts.all()).toEqual(["F8"]);
});
