/*
 * Checks how key events from the listener programs turn into dictation, chat and window messages
 * on macOS and Linux. Real hotkey and activation objects are wired to fake windows and shortcuts,
 * while the tests emit the listener events themselves and move a fake clock. The controls write
 * their names into the shared list `told`, which the tests compare and mostly empty with
 * `splice(0)` after each step.
 */
import { afterEach, expect, test, vi } from "vitest";
import { createDictationActivation } from "#helpers/hotkeys/createDictationActivation.ts";
import { HotkeyManager } from "#helpers/hotkeys/hotkeyManager.ts";
import { GlobeKeyManager } from "#helpers/hotkeys/listeners/globeKeyManager.ts";
import { LinuxKeyManager } from "#helpers/hotkeys/listeners/linuxKeyManager.ts";
import { FakeWindows } from "#testing/fakeShell.ts";
import { FakeShortcuts } from "#testing/fakeShortcuts.ts";
import type { ActivationMode } from "#types/settings.ts";
import type { ShellPage } from "#types/shell.ts";
import type { Log } from "#utils/lib/log.ts";
import { wireKeyListener, wireMacKeys } from "./keyWiring.ts";

const log: Log = { trace() {}, debug() {}, info() {}, warn() {}, error() {} };
const folders = { appPath: "/nowhere", resourcesPath: null };
afterEach(() => void vi.useRealTimers());

async function start(platform: string, hotkey: string, firstMode: ActivationMode) {
	const windows = new FakeWindows();
	const overlay = windows.create({ width: 1, height: 1 });
	const told: string[] = [];
	// `push` returns the new length, which is at least 1, so each of these callbacks reports
	// success with `true`.
	const tell = (what: string) => () => Boolean(told.push(what));
	// An object rather than a plain value, so that a test can change the mode after everything has
	// been wired.
	const mode = { current: firstMode };
	const controls = {
		getActivationMode: () => mode.current,
		captureTargetPid: () => {},
		showDictationPanel: tell("show"),
		hideDictationPanel: tell("hide"),
		sendToggleDictation: tell("toggle"),
		sendStartDictation: tell("start"),
		sendStopDictation: tell("stop"),
	};
	const hotkeyManager = new HotkeyManager({
		shortcuts: new FakeShortcuts(),
		windows,
		environmentManager: { getDictationKey: () => hotkey, saveDictationKey: () => ({ success: true }) },
		platform,
		env: {},
		log,
	});
	const activation = createDictationActivation({ controls, hotkeys: hotkeyManager, platform, log });
	await hotkeyManager.initializeHotkey(overlay, activation.createHotkeyCallback());
	// The clock is replaced before the caller wires the listeners, so delays set from then on pass
	// only through `advanceTimersByTime`.
	vi.useFakeTimers();
	const held = { mainWindow: overlay, controlPanelWindow: windows.create({ width: 1, height: 1 }) };
	return { needs: { hotkeyManager, windows: held, controls, activation, log }, told, mode, tell };
}
async function startMac(hotkey: string, mode: ActivationMode) {
	const started = await start("darwin", hotkey, mode);
	const globeKeyManager = new GlobeKeyManager(folders, "linux", log); // it starts no program
	wireMacKeys({ ...started.needs, globeKeyManager, checkAccessibility: started.tell("accessibility") });
	return { ...started, globeKeyManager };
}

test("macOS: a right-hand modifier that is held to talk", async () => {
	const { globeKeyManager, told } = await startMac("RightOption", "push");
	const hold = (milliseconds: number) => {
		globeKeyManager.emit("right-modifier-down", "RightOption");
		vi.advanceTimersByTime(milliseconds);
		globeKeyManager.emit("right-modifier-up", "RightOption");
		return told.splice(0);
	};
	// 100 ms is too short to count as speaking: the panel appears and goes again, and no recording
	// starts.
	expect(hold(100)).toEqual(["show", "hide"]);
	vi.advanceTimersByTime(200);
	expect(hold(200)).toEqual([]); // too soon after the last release
	vi.advanceTimersByTime(200);
	// This press comes 600 ms after the first release but only 200 ms after the ignored one, so an
	// ignored press does not prolong the pause.
	expect(hold(200)).toEqual(["show", "start", "stop"]);
});

test("macOS: the Globe key and mouse buttons dictate and open the chat, but not while a hotkey is recorded", async () => {
	const { globeKeyManager, needs, told, tell } = await startMac("MouseButton4", "tap");
	// The spy is set after the wiring, so it sees only the later changes of the suppressed
	// buttons.
	const swallowed = vi.spyOn(globeKeyManager, "setSuppressedMouseButtons");
	await needs.hotkeyManager.registerSlot("agent", "GLOBE", tell("chat"));
	const pressAll = () => {
		globeKeyManager.emit("globe-down");
		globeKeyManager.emit("mouse-button-down", "MouseButton4");
		globeKeyManager.emit("mouse-button-down", "MouseButton5");
	};
	pressAll();
	// `MouseButton5` belongs to no hotkey and leaves no trace.
	expect(told.splice(0)).toEqual(["chat", "toggle"]);
	await needs.hotkeyManager.setListeningMode(true);
	pressAll();
	await needs.hotkeyManager.setListeningMode(false);
	expect(told).toEqual([]);
	// Recording a hotkey first releases all mouse buttons, so that any of them can be chosen, and
	// afterwards the dictation button is suppressed again.
	expect(swallowed.mock.calls).toEqual([[[]], [["MouseButton4"]]]);
	// The control panel hears of both Globe presses, including the one during recording.
	expect(needs.windows.controlPanelWindow.page.sentOn("globe-key-pressed")).toHaveLength(2);
});

test("Linux: the listener program watches the dictation key only while it is needed", async () => {
	const { needs, told, mode } = await start("linux", "F8", "push");
	const keyManager = new LinuxKeyManager(folders, "linux", log);
	// Starts and stops share one list, with "-" for a stop, so their order is checked too.
	const watched: string[] = [];
	vi.spyOn(keyManager, "start").mockImplementation((key) => void watched.push(key ?? ""));
	vi.spyOn(keyManager, "stop").mockImplementation(() => void watched.push("-"));
	const tapAgain = () => {
		mode.current = "tap";
		told.push("tap again");
	};
	wireKeyListener({ ...needs, keyManager, tapAgain, byPlace: (hotkey) => hotkey });
	expect(watched).toEqual([]);
	// The listener does not start with the wiring but within the three seconds after it.
	vi.advanceTimersByTime(3000);
	expect(watched.splice(0)).toEqual(["F8"]);

	keyManager.emit("key-down", "F8");
	vi.advanceTimersByTime(150);
	needs.hotkeyManager.emit("hotkey-changed", "F9"); // ends the hold
	// The 150 ms were long enough to start recording. No `key-up` follows, so the "stop" comes
	// from the change of hotkey.
	expect(told.splice(0)).toEqual(["show", "start", "stop"]);
	expect(watched.splice(0)).toEqual(["-", "F9"]);

	mode.current = "tap";
	needs.hotkeyManager.emit("activation-mode-changed", "tap");
	needs.hotkeyManager.emit("hotkey-changed", "RightControl");
	// Switching to tap stops the watching of F9. The next change stops once more and then watches
	// `RightControl`, which needs the listener even in tap mode.
	expect(watched.splice(0)).toEqual(["-", "-", "RightControl"]);
	keyManager.emit("key-down", "RightControl");
	keyManager.emit("key-up", "RightControl");
	expect(told.splice(0)).toEqual(["toggle"]);

	mode.current = "push";
	const tellPanel = vi.spyOn(needs.windows.controlPanelWindow.page as ShellPage, "send");
	keyManager.emit("permission-denied");
	// The third argument of the panel's latest message is a function that tells whether the
	// message still applies; it is called again after `ready`.
	const isStillWanted = () => tellPanel.mock.lastCall?.[2]?.();
	expect(isStillWanted()).toBe(true);
	keyManager.emit("error", new Error("ended with 1"));
	keyManager.emit("unavailable", new Error("not there"));
	// Three failures in a row lead to a single return to tap mode.
	expect(told).toEqual(["tap again"]);
	const message = "Push-to-Talk native listener not available";
	expect(needs.windows.mainWindow.page.sent).toEqual([
		["linux-ptt-permission-denied"],
		["windows-ptt-unavailable", { reason: "binary_not_found", message }],
	]);
	keyManager.emit("ready");
	// Once the listener reports that it is ready, the pending message to the control panel no
	// longer applies.
	expect(isStillWanted()).toBe(false);
});
