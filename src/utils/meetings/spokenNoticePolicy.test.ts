/*
 * Checks which voice a language tag gets, and how long the wait for its speech may last.
 */
import { expect, test } from "vitest";
import { selectVoiceForLocale, speechLimitMs } from "./spokenNoticePolicy.ts";

test.each([
	["de-AT", ["en-US", "de-DE"], "de-DE"],
	["en-us", ["en-GB", "en_US"], "en_US"],
	["en", ["en_US"], null],
	["zh-TW", ["zh-CN", "en-US"], null],
	["zh-TW", ["en-US", "zh-CN*"], "zh-CN"],
	["", ["en-US"], null],
])("for %s out of %j: %s", (tag, tags, expected) => {
	// A star marks the default voice and is cut off the tag.
	const voices = tags.map((lang) => ({ lang: lang.replace("*", ""), default: lang.endsWith("*") }));
	expect(selectVoiceForLocale(voices, tag)?.lang ?? null).toBe(expected);
});

test("the limit follows the length of the text, between 4 and 12 seconds", () => {
	// At 90 ms a character, 20 make 1800, raised to 4000, and 200 make 18,000, cut to 12,000.
	expect([20, 48, 200].map((length) => speechLimitMs("x".repeat(length)))).toEqual([4000, 4320, 12_000]);
});
