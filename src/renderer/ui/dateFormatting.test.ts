/*
 * Checks that near days are told apart by the reader's local calendar and not by hours gone by: at
 * 9:00, 23:55 of the evening before is "Yesterday" after little more than nine hours.
 */
import { expect, test } from "vitest";
import { createTranslator } from "#locales/createTranslator.ts";
import { formatStoreTime } from "#utils/store/formatStoreTime.ts";
import { formatHistoryDayLabel, formatUpcomingDayLabel } from "./dateFormatting.ts";

const { t } = createTranslator({ returnEmptyString: true });
/**
 * Months count from 0, so this is 1 March, and 28 February is the day before.
 */
const now = new Date(2026, 2, 1, 9);

/** In whatever form this computer writes dates. */
const dated = expect.stringMatching(/\d/);

// One date goes through both functions: "Yesterday" exists only for history and "Tomorrow" only
// for what is coming, so the other one must write a date.
test.each([
	["the next day", new Date(2026, 2, 2, 0, 5), dated, "Tomorrow"],
	["just after midnight", new Date(2026, 2, 1, 0, 5), "Today", "Today"],
	["late last evening", new Date(2026, 1, 28, 23, 55), "Yesterday", dated],
	["the evening before", new Date(2026, 1, 27, 23, 55), dated, dated],
])("%s on the reader's own clock", (_case, date, past, coming) => {
	expect(formatHistoryDayLabel(formatStoreTime(date), t, now)).toEqual(past);
	expect(formatUpcomingDayLabel(date.toISOString(), t, now)).toEqual(coming);
});
