/*
 * Runs tables of raw settings through three functions that bring numbers into range or onto a step
 * and replace a bare Escape as hotkey.
 */
import { expect, test } from "vitest";
import { clampLiveTranscriptInterval } from "./clampLiveTranscriptInterval.ts";
import { clampWhisperVad } from "./clampWhisperVad.ts";
import { resolveCancelHotkey } from "./resolveCancelHotkey.ts";

// 49.4 is raised to the minimum of 50 before any rounding, while 99.6 is within its limits and
// only rounded.
test.each([
	["threshold", "", 0.5],
	["threshold", "abc", 0.5],
	["threshold", "0.05", 0.1],
	["threshold", 2, 0.95],
	["minSpeechDurationMs", "49.4", 50],
	["minSpeechDurationMs", 99.6, 100],
	["speechPadMs", "-20", 0],
] as const)("voice activity: %s of %s is %s", (field, value, expected) => {
	expect(clampWhisperVad(field, value)).toBe(expected);
});

// 45, 75 and 150 lie midway between two steps and show which way a tie goes.
test.each([
	["45", 60],
	[75, 90],
	["150", 180],
	[10, 30],
	[1000, 300],
	["abc", 90],
	["  ", 90],
	[null, 90],
])("a live transcript every %s seconds comes every %s", (wanted, expected) => {
	expect(clampLiveTranscriptInterval(wanted)).toBe(expected);
});

test.each([
	[" Escape ", "Shift+Escape"],
	["esc", "Shift+Escape"],
	["", "Shift+Escape"],
	[" F9 ", "F9"],
])("'%s' cancels with %s", (hotkey, expected) => {
	expect(resolveCancelHotkey(hotkey)).toBe(expected);
});
