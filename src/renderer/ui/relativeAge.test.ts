/*
 * Checks the wording of a note's age at its limits, against a fixed noon: 59 seconds are still
 * "now", 60 are "1m", and exactly seven days already give the date.
 */
import { expect, test } from "vitest";
import { createTranslator } from "#locales/createTranslator.ts";
import { formatRelativeAge } from "./relativeAge.ts";

const { t } = createTranslator({ returnEmptyString: true });
/**
 * Without a fixed zone the expected day could differ between machines.
 */
const format = new Intl.DateTimeFormat("en", { month: "short", day: "numeric", timeZone: "UTC" });

test.each([
	["2026-03-10 11:59:01", "now"],
	["2026-03-10 11:59:00", "1m"],
	["2026-03-10 11:00:00", "1h"],
	["2026-03-09 12:00:00", "1d"],
	["2026-03-03 12:00:00", "Mar 3"],
	["long ago", ""],
])("at noon of March 10th, a note of %s is %s old", (time, expected) => {
	expect(formatRelativeAge(time, t, format, Date.UTC(2026, 2, 10, 12))).toBe(expected);
});
