/*
 * Checks the bar heights and the cut title of the pill. At level 0.04 the first bar is 0.2 × 180 ×
 * 0.7 = 25.2; at 1 it would be 126 and is capped.
 */
import { expect, test } from "vitest";
import { levelBars, shortenTitle } from "./meetingPill.ts";

test.each([
	[0, [12, 12, 12, 12]],
	[0.04, [25.2, 35.91, 22.44, 15.2]],
	[1, [100, 100, 100, 76.01]],
])("bars at level %f", (level, bars) => {
	expect(levelBars(level).map((height) => Number(height.toFixed(2)))).toEqual(bars);
});

// Exactly 20 characters stay whole. Longer titles are cut to 19, which here leaves a trailing
// space or half an emoji to be dropped.
test.each([
	["Twenty characters ok", "Twenty characters ok"],
	["Eighteen character s again", "Eighteen character…"],
	["Budget and kitchen🎉 for all", "Budget and kitchen…"],
])("%s", (title, short) => {
	expect(shortenTitle(title)).toBe(short);
});
