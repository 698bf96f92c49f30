/*
 * Checks how heard lines become an ordered transcript: ids, places by time, the speaker of each
 * source, and the removal of echoes from the microphone's lines.
 */
import { expect, test } from "vitest";
import type { TranscriptSegment } from "#types/transcript.ts";
import {
	appendBatchSegment,
	insertByTime,
	segmentsToTranscript,
	withoutEchoedLines,
} from "./recordingSegments.ts";

// Ids follow arrival and places follow time, so 5000 is seg-1 but stands third. A line without a
// timestamp counts as latest and goes to the end.
test("lines stand in the order in which they were spoken, numbered as they came", () => {
	const counter = { value: 0 };
	const heard = [5000, 1000, 3000, undefined].map((timestamp) => ({
		text: `${timestamp}`,
		source: "system" as const,
		timestamp,
	}));
	const lines = heard.reduce<TranscriptSegment[]>(
		(list, line) => appendBatchSegment(list, line, counter),
		[],
	);
	expect(lines.map(({ id }) => id)).toEqual(["seg-2", "seg-3", "seg-1", "seg-4"]);
	expect(segmentsToTranscript(lines)).toBe("1000 3000 5000 undefined");
});

test("only the microphone's voice is known", () => {
	const said = (source: "mic" | "system") =>
		appendBatchSegment([], { text: "Hi", source, transcriptionId: 42 }, { value: 0 })[0];
	expect(said("mic")).toMatchObject({ speaker: "you", speakerIsPlaceholder: false, transcriptionId: 42 });
	expect(said("system")).not.toHaveProperty("speaker");
});

// A line goes when it repeats the others' words within 1000 ms, even in part or with one word
// misheard. Added words, a mere two words or another order let it stay.
test.each([
	["please open the window in the cage", 300, false],
	["open the window in the kitchen", 800, false],
	["please open the window in the kitchen", 2500, true], // read back
	["please open the window in the kitchen yes i will", 300, true],
	["the window", 300, true],
	["in the kitchen please open", 300, true],
])("the user's line %j, %i ms after the others', stays: %j", (text, timestamp, stays) => {
	const lines = [
		{ source: "system" as const, text: "Please open the window in the kitchen.", timestamp: 0 },
		{ source: "mic" as const, text, timestamp },
	];
	expect(withoutEchoedLines(lines)).toHaveLength(stays ? 2 : 1);
});

// A new line goes directly before the first later one: the added 2 lands behind the equal 2 and
// the untimed line, right before 3. In the second case 4 finds nothing later and goes to the end.
test("many lines at once find the same places", () => {
	const at = (...times: (number | undefined)[]) => times.map((timestamp) => ({ timestamp }));
	expect(insertByTime(at(1, 2, undefined, 3, 5), at(2, 4, undefined))).toEqual(
		at(1, 2, undefined, 2, 3, 4, 5, undefined),
	);
	expect(insertByTime(at(1, 3, undefined), at(2, 4))).toEqual(at(1, 2, 3, undefined, 4));
});
