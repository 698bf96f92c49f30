/*
 * Checks which line beginnings are read as a day and which are not.
 */
import { expect, test } from "vitest";
import { isDay } from "./isDay.ts";

// "2. Marta" fails because months outside the German list must match in lower case, and "40. Mai"
// because days end at 31.
test.each([
	["26. März: Labor", true],
	["1. Mai", true],
	["1. 5. frei", true],
	["3. 10.2026", true],
	["5. Sept. 10 Uhr", true],
	["9. června", true],
	["2. MAI", true],
	["5. maj", true],
	["1. bis 7. Mai: Dr. Berg", true],
	["1. - 3. 5. frei", true],
	["1. am 5. Mai anrufen", false],
	["1. June invoice", false],
	["2. Marta", false],
	["3. Mai-Ausflug", false],
	["2. Maiglöckchen", false],
	["1. 5.5 mg", false],
	["40. Mai", false],
	["5. Finger", false],
])("%s", (line, expected) => {
	expect(isDay(line)).toBe(expected);
});
