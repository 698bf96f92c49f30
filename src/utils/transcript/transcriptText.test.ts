/*
 * Checks when two recognised texts count as the same speech, and which joined lines a text is
 * compared with.
 */
import { expect, test } from "vitest";
import { buildMergedCandidates, transcriptsLooselyOverlap, transcriptsOverlap } from "./transcriptText.ts";

// Three shared words of five are 0.6, just enough. Two words are too few for a share, so their
// order matters; "a a a b" and "a b b b" share only one "a" and one "b", half of four.
test.each([
	["capitals and marks apart", "Don't worry!", "don t  worry", true],
	["a part of the other", "so we ship on Friday then", "ship on Friday", true],
	["a short answer to a question", "coffee or tea?", "Tea.", false],
	["the same short answer", "Tea.", "tea", true],
	["Hindi words that differ in a vowel sign", "हाँ", "है", false],
	["a word that is part of a longer one", "I know", "No.", false],
	["a part, written without blanks", "我们星期五发布", "星期五", true],
	["three of five words", "we ship the build today", "ship a new build today", true],
	["two of two words, turned round", "good morning", "morning good", false],
	["words that repeat on one side only", "a a a b", "a b b b", false],
	["nothing on one side", "...", "words", false],
])("overlap with %s", (_case, first, second, expected) => {
	expect(transcriptsOverlap(first, second)).toBe(expected);
});

test("words that say little don't count while both sides talk", () => {
	// Five of eight words are shared, 0.625, but the loose rule drops common words and has none
	// left on the first side.
	const [first, second] = ["it is what we have for you there", "that is what you have for us here"];
	expect([transcriptsOverlap(first, second), transcriptsLooselyOverlap(first, second)]).toEqual([
		true,
		false,
	]);
});

test("a line is compared with its neighbours, alone and joined", () => {
	const segments = [
		{ text: "two", timestamp: 2000 },
		{ text: "one", timestamp: 1000 },
		{ text: "far", timestamp: 9000 },
	];
	const extraSegment = { text: "three", timestamp: 20_000 };
	// "far" is 7500 ms away and drops out; "three" is further still but comes in as the extra
	// segment. Lines are sorted by time before joining.
	const nearby = { segments, timestamp: 1500, windowMs: 6000, mergeLimit: 3, extraSegment };
	expect(buildMergedCandidates(nearby)).toEqual([
		"one",
		"one two",
		"one two three",
		"two",
		"two three",
		"three",
	]);
});
