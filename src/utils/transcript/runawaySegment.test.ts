/*
 * Checks where a loop is found in a text and what remains once it is cut. The sample texts have
 * lengths that can be worked out by hand, so the expected starts and removed counts are exact. A
 * table covers the verdicts first, then one loop goes through both ways of shortening it.
 */
import { expect, test } from "vitest";
import { analyzeSegmentRepetition, collapseRunawayText, truncateRunawayText } from "./runawaySegment.ts";

/** Different words, ten letters each with the blank. */
const speech = (count: number, from = 0) =>
	Array.from({ length: count }, (_, index) => `word${String(from + index).padStart(5, "0")}`).join(" ");
const lines = (same: number, all: number) =>
	Array.from({ length: all }, (_, index) => (index < same ? speech(5) : speech(5, index * 10))).join("\n");

// 400 words of ten characters put the loop at 4000. The 49 lines make 2449 characters, long enough
// to be judged, but stay below the 50 lines that the share of one line needs.
test.each([
	["a loop from the first word", "la ".repeat(700), "unique_ratio", 0],
	["the same, one character too short to judge", "la ".repeat(700).slice(0, 1999), null, -1],
	["a loop behind 400 words of speech", `${speech(400)} ${"la ".repeat(700)}`, "unique_ratio", 4000],
	["a loop in a script without blanks", "谢谢大家的观看".repeat(300), "unique_ratio", 0],
	["ordinary speech", speech(800), null, -1],
	["one line more than half of the time", lines(31, 60), "dominant_line", 200],
	["one line half of the time", lines(30, 60), null, -1],
	["too few lines to judge by", lines(45, 49), null, -1],
])("%s", (_case, text, reason, loopStart) => {
	expect(analyzeSegmentRepetition(text)).toMatchObject({ runaway: reason !== null, reason, loopStart });
});

test("something of a loop is always kept, and a language model is told of the rest", () => {
	const loop = "la ".repeat(700);
	expect(truncateRunawayText(loop)).toMatchObject({ text: loop.slice(0, 200), removedChars: 1900 });
	expect(collapseRunawayText(loop).text).toBe(
		`${loop.slice(0, 200)}\n[transcription loop removed: 1,900 characters of repeated text, not speech — ignore]`,
	);
	// The cut at 200 would fall between the two halves of the hundredth emoji: "a" and 99 of them
	// take 199 code units. That emoji has to go as a whole.
	expect(truncateRunawayText(`a${"😀".repeat(100)} ${"lala ".repeat(450)}`).text).toBe(`a${"😀".repeat(99)}`);
});
