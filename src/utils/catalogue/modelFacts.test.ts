/*
 * Checks the short texts for fit warnings, context lengths and remaining times, mostly at rounding
 * edges.
 */
import { expect, test } from "vitest";
import { fitWarning, formatETA, formatTokens } from "./modelFacts.ts";

test.each([
	["exceeds", 22_870_864_691, "models.fit.exceeds 21 GB"],
	["noDisk", 1, "models.fit.disk 1 GB"],
	["fits", 1, null],
] as const)("a model that %s, with %i bytes", (verdict, requiredBytes, text) => {
	// 22,870,864,691 / 2^30 is about 21.3, shown as 21; one byte rounds to 0 and is raised to 1.
	const warning = fitWarning({ verdict, requiredBytes });
	expect(warning && `${warning.key} ${warning.required}`).toBe(text);
});

test("contexts and times are short", () => {
	expect([999, 8192, 32_768, 128_000, 131_072, 262_144].map(formatTokens).join()).toBe(
		"999,8K,32K,128K,128K,256K",
	);
	expect([42.4, 59.7, 90, 125].map(formatETA)).toEqual(["42s", "1m 0s", "1m 30s", "2m 5s"]);
});
