/*
 * Fractions of a second are cut off, not rounded; negative and infinite lengths show as zero.
 */
import { expect, test } from "vitest";
import { formatClock } from "./formatClock.ts";

test.each([
	[7.9, "0:07"],
	[3599.9, "59:59"],
	[3725, "1:02:05"],
	[-3, "0:00"],
	[Number.POSITIVE_INFINITY, "0:00"],
])("%s seconds are %s", (seconds, shown) => {
	expect(formatClock(seconds)).toBe(shown);
});
