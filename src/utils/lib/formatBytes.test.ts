/*
 * Checks units, rounding and the decimal sign of the language: 463,944 / 1024 is about 453.07,
 * which German writes with a comma.
 */
import { expect, test } from "vitest";
import { formatBytes } from "./formatBytes.ts";

test.each([
	[0, undefined, "0 Bytes"],
	[1023, undefined, "1023 Bytes"],
	[1536, undefined, "1.5 KB"],
	[1_048_576, undefined, "1 MB"],
	[1500, 1, "1.5 KB"],
	[1536, 0, "2 KB"],
	[463_944, undefined, "453,07 KB", "de"],
])("%i bytes with %s decimals are %s", (bytes, decimals, expected, language?: string) => {
	expect(formatBytes(bytes, decimals, language)).toBe(expected);
});
