/*
 * Runs the GNOME, Hyprland and KDE backends against a session bus started for these tests, with
 * each desktop stood in for by something observable. GNOME's part is played by the real gsettings
 * with file storage, Hyprland's by a shell script named hyprctl, and KDE's by two objects exported
 * on the bus. The tests share one desktop and its tools folder, and each derives its own
 * environment from them through session. A backend is then driven through its public methods, and
 * the result is read back from the settings, the script's log or the recorded bus calls.
 */
import { execFileSync } from "node:child_process";
import { chmodSync, mkdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { MessageBus } from "@jellybrick/dbus-next";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { createHotkeyBackend } from "#helpers/hotkeys/createHotkeyBackend.ts";
import { HotkeyManager } from "#helpers/hotkeys/hotkeyManager.ts";
import { BusInterface, SessionBus, sessionBusAddress } from "#shell/services/sessionBus.ts";
import { FakeWindows } from "#testing/fakeShell.ts";
import { FakeShortcuts } from "#testing/fakeShortcuts.ts";
import { silentLog } from "#testing/silentLog.ts";
import { startDesktop, type TestDesktop } from "#testing/testDesktop.ts";
import type { HotkeyBackend } from "./hotkeyBackend.ts";

let desktop: TestDesktop;
let tools: string;
// The tools folder lies in the home directory of the test desktop, so that directory must exist
// before session or writeTool is used.
beforeAll(async () => {
	desktop = await startDesktop({ hasCompositor: false });
	tools = join(desktop.env.HOME, "tools");
	mkdirSync(tools);
});
afterAll(() => desktop.end());

/** A session of its own kind on the same bus. Programs in `tools` go before the system's. */
const session = (variables: NodeJS.ProcessEnv): NodeJS.ProcessEnv => ({
	...desktop.env,
	PATH: `${tools}:${desktop.env.PATH}`,
	...variables,
});
/**
 * A script written here hides the system's program of the same name from environments made by
 * session, until the file is removed again.
 */
const writeTool = (name: string, script: string) => {
	writeFileSync(join(tools, name), `#!/bin/sh\n${script}\n`);
	// writeFileSync creates the file without the execute bit, and the lookup in PATH would pass
	// over it.
	chmodSync(join(tools, name), 0o755);
};

const KEYS = "org.gnome.settings-daemon.plugins.media-keys";
const FOLDER = "/org/gnome/settings-daemon/plugins/media-keys/custom-keybindings";

test("GNOME: own shortcuts join the user's, call back over the bus and leave again", async () => {
	// The keyfile storage lets separate gsettings processes see each other's writes through a
	// file, with no dconf service running.
	const env = session({ XDG_CURRENT_DESKTOP: "ubuntu:GNOME", GSETTINGS_BACKEND: "keyfile" });
	const run = (program: string, ...args: string[]) =>
		execFileSync(program, args, { env, encoding: "utf8" }).trim();
	const gsettings = (...args: string[]) => run("gsettings", ...args);
	const list = () => gsettings("get", KEYS, "custom-keybindings");
	// Written just as gsettings prints a list of strings, so the list can be compared as plain
	// text at the end.
	const usersOwn = `['${FOLDER}/custom0/']`;
	gsettings("set", KEYS, "custom-keybindings", usersOwn);
	// This schema has no fixed place, so the path of the entry has to follow the colon. The key is
	// spelled with Primary on purpose: the backend writes Control and must still see the same
	// keys.
	gsettings("set", `${KEYS}.custom-keybinding:${FOLDER}/custom0/`, "binding", "<Primary><Alt>t");

	const windows = new FakeWindows();
	const overlay = windows.create({ width: 1, height: 1 });
	const saveDictationKey = vi.fn<(key: string) => { success: true }>(() => ({ success: true }));
	const environmentManager = { getDictationKey: () => "", saveDictationKey };
	const manager = new HotkeyManager({
		shortcuts: new FakeShortcuts(),
		windows,
		environmentManager,
		platform: "linux",
		env,
		log: silentLog,
	});
	const dictate = vi.fn<() => void>();
	const openChat = vi.fn<() => void>();
	await manager.initializeHotkey(overlay, dictate);
	// Polled, so the test doesn't depend on the key being held by the time initializeHotkey
	// resolves.
	await vi.waitFor(() => expect(manager.getCurrentHotkey()).toBe("F8"));
	expect(saveDictationKey.mock.calls).toEqual([["F8"]]);
	expect(overlay.page.sent).toEqual([["dictation-key-active", "F8"]]);

	// The hotkey becomes "<Control><Alt>t" and the user's entry is "<Primary><Alt>t". Both compare
	// as "alt+control+t", hence the conflict.
	const taken = await manager.updateHotkey("Control+Alt+T", dictate);
	expect(taken.message).toBe('"Control+Alt+T" is already registered by another application.');
	// Here "alt" is taken as the key and gives "<Control>alt", which the format check turns down
	// before gsettings is run.
	expect((await manager.updateHotkey("Control+Alt", dictate)).message).toBe(
		'Failed to update GNOME hotkey to "Control+Alt". Check the format is valid.',
	);
	const record = vi.fn<() => void>();
	expect((await manager.registerSlot("record", "Control+Shift+R", record)).success).toBe(true);
	expect((await manager.registerSlot("agent", "Control+Shift+Space", openChat)).success).toBe(true);
	// In the order of binding, since a new path is appended to the list: dictation first, then
	// record, then agent.
	const own = ["orvasi", "orvasi-record", "orvasi-agent"];
	expect(list()).toBe(`['${FOLDER}/custom0/', ${own.map((path) => `'${FOLDER}/${path}/'`).join(", ")}]`);

	for (const path of own) {
		const binding = `${KEYS}.custom-keybinding:${FOLDER}/${path}/`;
		// Plays GNOME's part on a key press by running the stored command in a shell. The slice
		// takes off the quotes that gsettings prints around a string.
		run("sh", "-c", gsettings("get", binding, "command").slice(1, -1));
	}
	const presses = () => [dictate, record, openChat].map((call) => call.mock.calls.length);
	// The commands reach the callbacks through the bus, so the counts are awaited. One press each
	// also shows that no command calls another slot's callback.
	await vi.waitFor(() => expect(presses()).toEqual([1, 1, 1]));

	writeTool("gsettings", "exit 1"); // the list can't be read: then it isn't written either
	expect((await manager.updateHotkey("F9", dictate)).success).toBe(false);
	// With the script gone the system's gsettings is found again, and the former key can be read
	// back.
	rmSync(join(tools, "gsettings"));
	expect(gsettings("get", `${KEYS}.custom-keybinding:${FOLDER}/orvasi/`, "binding")).toBe("'F8'");
	await manager.unregisterAll();
	expect(list()).toBe(usersOwn);
});

/**
 * The full command expected for the dictation slot, written out here instead of taken from
 * toggleCommand, so a change there shows up as a failure.
 */
const toggle =
	"dbus-send --session --type=method_call --dest=com.orvasi.App /com/orvasi/App com.orvasi.App.Toggle";
/** What it takes, and what it says to the other language: it never fails. From Hyprland's sources, August 2026. */
test.each([
	[
		"as before 0.55",
		"keyword",
		"unknown request",
		{
			bind: (keys: string) => `keyword bind ${keys}, exec, ${toggle}`,
			unbind: (keys: string) => `keyword unbind ${keys}`,
			keys: ["CTRL, Super_L", ", F9"],
		},
	],
	[
		"with a configuration in Lua",
		"eval",
		"keyword can't work with non-legacy parsers. Use eval.",
		{
			// In Lua the same keys are joined with plus signs, and the command is an argument of
			// its own.
			bind: (keys: string) => `eval hl.bind("${keys}", hl.dsp.exec_cmd("${toggle}"))`,
			unbind: (keys: string) => `eval hl.unbind("${keys}")`,
			keys: ["CTRL + Super_L", "F9"],
		},
	],
])("Hyprland %s: a refused binding brings the former one back", async (_case, language, refusal, says) => {
	const calls = join(desktop.env.HOME, "hyprctl.log");
	// Both cases use the same log and the script appends to it, so lines of the case before would
	// be counted again.
	rmSync(calls, { force: true });
	// The shell takes the first pattern that fits, so the F9 line has to come before the general
	// one. Requests in the language under test are logged even when refused; those in the other
	// one get the refusal text and leave no line.
	writeTool(
		"hyprctl",
		`case "$*" in
			version*) echo "Hyprland 0.56.0" ;;
			${language}*F9*) echo "$*" >> ${calls}; echo "Invalid key" ;;
			${language}*) echo "$*" >> ${calls}; echo ok ;;
			*) echo "${refusal}" ;;
		esac`,
	);
	const env = session({ XDG_SESSION_TYPE: "wayland", HYPRLAND_INSTANCE_SIGNATURE: "1" });
	const backend = (await createHotkeyBackend(env, silentLog)) as HotkeyBackend;
	expect(backend.name).toBe("Hyprland");
	const bind = (hotkey: string) => backend.registerKeybinding(hotkey, "dictation", () => {});
	// Modifiers alone are bound, F9 is refused by the script, and "Up" has no entry in the tables,
	// so it fails before hyprctl is asked and adds nothing to the log.
	expect([await bind("Control+Super"), await bind("F9"), await bind("Up")]).toEqual([true, false, false]);
	await backend.close();
	const [first = "", refused = ""] = says.keys;
	// The first key is bound, then removed to make room for F9. F9 is refused, the first key is
	// bound again, and close removes it.
	expect(readFileSync(calls, "utf8").trim().split("\n")).toEqual([
		says.bind(first),
		says.unbind(first),
		says.bind(refused),
		says.bind(first),
		says.unbind(first),
	]);
});

/** KDE's service as far as it is asked: one key belongs to another program. */
class FakeAccelerators extends BusInterface {
	/**
	 * Keeps the calls in order of arrival, so a test can tell the last request from earlier ones.
	 */
	readonly calls: unknown[][] = [];
	doRegister([, slot]: string[]): void {
		this.calls.push(["doRegister", slot]);
	}
	unRegister([, slot]: string[]): void {
		this.calls.push(["unRegister", slot]);
	}
	setShortcut(id: string[], keys: number[], flags: number): number[] {
		this.calls.push(["setShortcut", id, keys, flags]);
		// Answers with the keys really assigned. 0x01000039 is F10, nine above F1 at 0x01000030;
		// for it another key comes back, which the backend reads as a conflict.
		return keys[0] === 0x01000039 ? [0x41] : keys;
	}
}
// Gives the bus library the D-Bus types that the plain methods don't carry: "as" is a list of
// strings, "ai" a list of 32-bit integers and "u" an unsigned one.
FakeAccelerators.configureMembers({
	methods: {
		doRegister: { inSignature: "as", outSignature: "" },
		unRegister: { inSignature: "as", outSignature: "" },
		setShortcut: { inSignature: "asaiu", outSignature: "ai" },
	},
});
class FakeComponent extends BusInterface {
	/**
	 * Calling this emits the signal with the returned values. The last has type "x", a 64-bit
	 * integer, hence the bigint.
	 */
	globalShortcutPressed(component: string, shortcut: string): [string, string, bigint] {
		return [component, shortcut, 0n];
	}
}
FakeComponent.configureMembers({ signals: { globalShortcutPressed: { signature: "ssx" } } });

test("KDE: keys are bound by number, and a lost race leaves the former key", async () => {
	const accelerators = new FakeAccelerators("org.kde.KGlobalAccel");
	const component = new FakeComponent("org.kde.kglobalaccel.Component");
	const service = new SessionBus(sessionBusAddress(desktop.env), silentLog);
	const opened = new Promise<MessageBus>((resolve) => {
		service.whenConnected((bus) => {
			bus.export("/kglobalaccel", accelerators);
			bus.export("/component/orvasi", component);
			resolve(bus);
		});
	});
	await service.connect();
	const bus = await opened;
	// The name is taken after both objects are exported, so a client that finds the service also
	// finds its paths.
	await bus.requestName("org.kde.kglobalaccel", 0);

	const backend = (await createHotkeyBackend(
		session({ XDG_CURRENT_DESKTOP: "KDE" }),
		silentLog,
	)) as HotkeyBackend;
	const openChat = vi.fn<() => void>();
	const bind = (hotkey: string) => backend.registerKeybinding(hotkey, "agent", openChat);
	expect(await bind("Control+Shift+F8")).toBe(true);
	const bound = accelerators.calls.splice(0);
	// Control 0x04000000, Shift 0x02000000 and F8 0x01000037 add up to 0x07000037.
	expect(bound.at(-1)).toEqual([
		"setShortcut",
		["orvasi", "agent", "Corvalen", "Corvalen agent"],
		[0x07000037],
		0x02,
	]);
	// Without a Plasma 6 session on Wayland, modifiers alone are turned down, and "RightControl"
	// is in neither table. Both end before the service is called, so the list of calls stays
	// empty.
	expect([await bind("Control+Super"), await bind("RightControl")]).toEqual(["modifier-only", false]);
	expect(accelerators.calls).toEqual([]);
	expect(await bind("F10")).toBe("conflict");
	// After the conflict the former code is assigned anew, which makes the last call equal to the
	// one that first bound it.
	expect(accelerators.calls.at(-1)).toEqual(bound.at(-1));

	accelerators.calls.length = 0; // the service ends and comes back
	await bus.releaseName("org.kde.kglobalaccel");
	await bus.requestName("org.kde.kglobalaccel", 0);
	// The backend binds its keys again in the background once the name is back, so the call is
	// awaited.
	await vi.waitFor(() => expect(accelerators.calls.at(-1)).toEqual(bound.at(-1)));

	// The signal carries the readable name, not the slot's, and must still lead to the agent's
	// callback.
	component.globalShortcutPressed("orvasi", "Corvalen agent");
	await vi.waitFor(() => expect(openChat).toHaveBeenCalledOnce());
	await backend.close();
	expect(accelerators.calls.at(-1)).toEqual(["unRegister", "agent"]);
	service.close();
});
