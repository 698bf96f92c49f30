/*
 * Checks the counter that takes plain numbers: the total picks the unit for both amounts, so 40 MB
 * of 4.7 GB reads "0.0", and without a total the received bytes pick it.
 */
import { expect, test } from "vitest";
import { formatDownloadCounter } from "./formatDownloadCounter.ts";

test.each([
	[1_200_000_000, 4_700_000_000, "1.2 / 4.7 GB"],
	[40_000_000, 4_700_000_000, "0.0 / 4.7 GB"],
	[12, 999, "12 / 999 B"],
	[99_400_000, null, "99.4 MB"],
	[100_400_000, 0, "100 MB"],
])("%i of %s bytes", (received, total, text) => {
	expect(formatDownloadCounter(received, total)).toBe(text);
});

test("numbers are written as the language writes them", () => {
	expect(formatDownloadCounter(1_200_000_000, 4_700_000_000, "de")).toBe("1,2 / 4,7 GB");
});
