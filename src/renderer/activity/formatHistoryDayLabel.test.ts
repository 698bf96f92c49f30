/*
 * Checks the labels against a fixed now, 1 March 2026 at 09:00 local time. Dates are built locally
 * but stored in UTC, so reading the day straight from the stored text could fail outside UTC.
 */
import { expect, test } from "vitest";
import { createTranslator } from "#locales/createTranslator.ts";
import { formatHistoryDayLabel } from "./formatHistoryDayLabel.ts";

const { t } = createTranslator({ returnEmptyString: true });
/** As the store writes it. */
const stored = (date: Date) => date.toISOString().slice(0, 19).replace("T", " ");

test.each([
	["just after midnight", new Date(2026, 2, 1, 0, 5), "Today"],
	["late last evening", new Date(2026, 1, 28, 23, 55), "Yesterday"],
	["the evening before", new Date(2026, 1, 27, 23, 55), "Feb 27, 2026"],
])("%s on the reader's own clock", (_case, date, label) => {
	expect(formatHistoryDayLabel(stored(date), t, "en", new Date(2026, 2, 1, 9))).toBe(label);
});
