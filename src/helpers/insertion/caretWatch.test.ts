/*
 * Plays presses and pauses to a CaretWatch on a fake clock, and checks whether it still vouches
 * for the last text.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { Press } from "#types/shell.ts";
import { CaretWatch } from "./caretWatch.ts";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const WINDOW = 5;

test.each<[string, (Press | number | "dictation")[], string]>([
	[
		"the overlay was double-clicked, and a dictation began later",
		["click", 90, "click", 90, "dictation"],
		"Words",
	],
	["it began between the two clicks", ["click", 40, "dictation", 40, "click"], "Words"],
	["the text was clicked before the overlay", ["click", 700, "click", 90, "click", 90, "dictation"], ""],
	["a key was pressed right before the hotkey", ["key", 90, "key", 90, "dictation"], ""],
])("what stands before the cursor is known or not: %s", (_case, events, expected) => {
	let press = (_kind: Press) => {};
	// No window is ever found for a press here, so each one counts against WINDOW.
	const watch = new CaretWatch(() => ({
		followPresses: (onPress) => ((press = onPress), () => {}),
		activeWindow: async () => null,
	}));
	watch.begin(WINDOW, "Words", performance.now());
	// The leading 700 ms puts every press after the end of the text. Clicks 90 ms apart merge into
	// one, which the dictation excuses; keys don't merge, so the first of two still counts.
	for (const event of [700, ...events]) {
		if (typeof event === "number") vi.advanceTimersByTime(event);
		else if (event === "dictation") watch.excuseLastPress();
		else press(event);
	}
	expect(watch.textBefore(WINDOW)).toBe(expected);
});
