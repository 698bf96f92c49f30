/*
 * Passes values of several types: 2.5 rounds up to 3, 0 rises to 1, and true gives 7 although
 * Number would make it 1.
 */
import { expect, test } from "vitest";
import { clampAudioRetentionDays } from "./clampAudioRetentionDays.ts";

test.each([
	["blank text", " ", 7],
	["text with a number", " 3 ", 3],
	["other text", "x", 7],
	["too short", 0, 1],
	["half a day more", 2.5, 3],
	["too long", 90, 7],
	["nothing", null, 7],
	["a flag", true, 7],
	["not finite", Number.POSITIVE_INFINITY, 7],
	["a number that the settings don't offer", 5, 5],
])("%s", (_case, days, expected) => {
	expect(clampAudioRetentionDays(days)).toBe(expected);
});
