/*
 * Checks that the presence of the transcript key decides and not its value: null still counts as a
 * change.
 */
import { expect, test } from "vitest";
import { shouldTriggerAutoBrewForNoteUpdate } from "./autoBrewTriggers.ts";

test.each([
	["new words", {}, true],
	["words taken away", { updates: { transcript: null, title: "x" } }, true],
	["another title", { updates: { title: "x" } }, false],
	["a running recording's own saving", { options: { suppressAutoBrew: true } }, false],
	["a change while the note is being recorded", { isRecording: true }, false],
])("%s", (_case, change, expected) => {
	// A case's `updates` replace the default ones whole, so the title alone brings no transcript
	// key.
	const write = { updates: { transcript: "words" }, options: {}, ...change };
	expect(shouldTriggerAutoBrewForNoteUpdate(write)).toBe(expected);
});
