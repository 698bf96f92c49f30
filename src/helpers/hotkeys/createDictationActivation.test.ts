/*
 * Drives the dictation activation with a fake clock and fake controls, and compares the order in
 * which the controls were called. start() builds it for one platform, mode and hotkey. Tests then
 * press through the shortcut's callback, or through the listener's press and key-up, and move the
 * clock to the edges of the 150 ms and five-minute limits.
 */
import { EventEmitter } from "node:events";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { ActivationMode } from "#types/settings.ts";
import { createDictationActivation } from "./createDictationActivation.ts";
import type { HotkeyManager } from "./hotkeyManager.ts";

// The debounce reads performance.now() and the five-minute limit is a setTimeout, so both have to
// follow the fake clock.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** What the overlay was told, in its order. */
function start(platform: string, mode: ActivationMode, hotkey = "F8", isPanelHidden = true) {
	const told: string[] = [];
	// push answers the new length, at least 1, so each of these returns true. showDictationPanel
	// needs that to note "show" and still answer isPanelHidden.
	const tell = (what: string) => () => Boolean(told.push(what));
	const hotkeys = Object.assign(new EventEmitter(), {
		isInListeningMode: () => false,
		getCurrentHotkey: () => hotkey,
	}) as unknown as HotkeyManager;
	const activation = createDictationActivation({
		platform,
		hotkeys,
		log: { warn: tell("warning") },
		controls: {
			getActivationMode: () => mode,
			captureTargetPid: tell("target"),
			showDictationPanel: () => tell("show")() && isPanelHidden,
			hideDictationPanel: tell("hide"),
			sendToggleDictation: tell("toggle"),
			sendStartDictation: tell("start"),
			// A forced stop is noted as "stop!", so that a test can tell it from an ordinary one.
			sendStopDictation: (options) => void told.push(options?.force ? "stop!" : "stop"),
		},
	});
	return { activation, hotkeys, told, press: activation.createHotkeyCallback() };
}

test("a second tap within 150 ms is taken for the first", () => {
	const { press, told, activation } = start("linux", "tap");
	press();
	vi.advanceTimersByTime(149);
	press();
	// Now at 150 ms: 150 - 0 is no longer below the limit. The press dropped at 149 did not move
	// the mark, or this one would be dropped too.
	vi.advanceTimersByTime(1);
	press();
	// Each callback keeps its own time of the last accepted press, so a new one counts at once and
	// makes the third toggle.
	activation.createHotkeyCallback()();
	expect(told.filter((what) => what === "toggle")).toHaveLength(3);
});

// Only a combination has modifiers whose release macOS can report, so a lone F8 falls back to
// toggling. On Linux the callback returns before it touches any control.
test.each([
	["macOS, a combination", "darwin", "Command+Shift+F8", ["target", "show"]],
	["macOS, a key whose release nobody sees", "darwin", "F8", ["target", "toggle"]],
	["Linux, where the listener hears it", "linux", "Control+F8", []],
])("a shortcut in hold mode on %s", (_case, platform, hotkey, expected) => {
	const { press, told } = start(platform, "push", hotkey);
	press();
	expect(told).toEqual(expected);
});

test("a held combination starts after 150 ms and ends with one of its own modifiers", () => {
	const { press, told, activation } = start("darwin", "push", "Command+Shift+F8");
	press();
	// Ignored, since the combination is already active: "target" and "show" appear once.
	press();
	vi.advanceTimersByTime(150);
	// Option is not part of this hotkey, so the hold goes on; shift ends it, and command then
	// finds nothing to end.
	activation.handleMacPushModifierUp("option");
	activation.handleMacPushModifierUp("shift");
	activation.handleMacPushModifierUp("command");
	// Long enough for the five-minute limit to fire, had the release not cleared it; a "warning"
	// would show that.
	vi.advanceTimersByTime(300_000);
	expect(told).toEqual(["target", "show", "start", "stop"]);
});

test("a combination whose release was lost ends after five minutes", () => {
	const { press, told } = start("darwin", "push", "Fn+F8");
	press();
	// The limit runs from the press and not from the start at 150 ms, so exactly 300,000 ms reach
	// it.
	vi.advanceTimersByTime(300_000);
	expect(told).toEqual(["target", "show", "start", "warning", "stop", "hide"]);
});

test("of two presses in short order only the second can start a dictation", () => {
	const { told, activation } = start("linux", "push");
	activation.startWindowsPushToTalk();
	vi.advanceTimersByTime(100);
	activation.handleWindowsPushKeyUp();
	activation.startWindowsPushToTalk();
	// The clock stands at 249 ms. The first press would have started at 150 had its release not
	// cancelled it; the second is due at 250.
	vi.advanceTimersByTime(149);
	expect(told).toEqual(["show", "hide", "show"]);
	vi.advanceTimersByTime(1);
	expect(told.at(-1)).toBe("start");
});

test("a press that is too short leaves a panel that was there before", () => {
	// With false, showDictationPanel answers that the panel was already visible, so the release
	// must not hide it.
	const { told, activation } = start("linux", "push", "F8", false);
	activation.startWindowsPushToTalk();
	activation.handleWindowsPushKeyUp();
	expect(told).toEqual(["show"]);
});

test("recording a new hotkey ends a hold, since its release won't be heard", () => {
	const { told, activation, hotkeys } = start("linux", "push");
	activation.startWindowsPushToTalk();
	vi.advanceTimersByTime(150);
	hotkeys.emit("listening-mode-changed", true);
	// The forced stop has already ended the hold, so this late release adds no second stop.
	activation.handleWindowsPushKeyUp();
	expect(told).toEqual(["show", "start", "stop!"]);
});
