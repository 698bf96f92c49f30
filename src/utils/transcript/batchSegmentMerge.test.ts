/*
 * Covers how chunks of a recording become lines on the clock, how lines of both sides are put in
 * order, and how epoch times are turned into seconds for the diarizer and back. The chunk cases
 * share one placement, 90 seconds into the recording.
 */
import { expect, test } from "vitest";
import { mergeBatchSegments, type PlacedLine, segmentsFromChunk } from "./batchSegmentMerge.ts";
import { resolveAxisOrigin, toDiarizerSeconds, toEpochMs } from "./diarizationTimeAxis.ts";

const startedAtMs = 1_700_000_000_000;
const placement = { source: "mic" as const, startedAtMs, chunkStartSeconds: 90 };

// An utterance at 2.5 seconds lands at 90 + 2.5 = 92.5. "lost" has no start and is dropped, since
// other utterances have one.
test.each([
	[
		"utterances at their times",
		{
			text: "all",
			segments: [{ text: " hi ", start: 2.5, end: 3 }, { text: "lost" }, { text: "yo", start: 4 }],
		},
		[
			{ text: "hi", source: "mic", timestamp: startedAtMs + 92_500, endTimestamp: startedAtMs + 93_000 },
			{ text: "yo", source: "mic", timestamp: startedAtMs + 94_000 },
		],
	],
	[
		"one line where no times are known",
		{ text: " all ", segments: [{ text: "all" }] },
		[{ text: "all", source: "mic", timestamp: startedAtMs + 90_000, approximate: true }],
	],
	["nothing for silence", { text: " " }, []],
	["nothing for no answer", null, []],
])("a chunk gives %s", (_case, chunk, expected) => {
	expect(segmentsFromChunk(chunk, placement)).toEqual(expected);
});

test("both sides in the order in which they spoke, the microphone first at the same moment", () => {
	const line = (
		text: string,
		source: "mic" | "system",
		timestamp: number,
		endTimestamp?: number,
	): PlacedLine => ({
		text,
		source,
		timestamp,
		endTimestamp,
	});
	// Three lines start at 1. Those without an end count as ending there, so "c", which ends at 9,
	// follows them.
	const lines = [line("d", "system", 2), line("c", "mic", 1, 9), line("b", "system", 1), line("a", "mic", 1)];
	expect(mergeBatchSegments(lines).map(({ text }) => text)).toEqual(["a", "b", "c", "d"]);
});

test("times of day become seconds of the recording and come back exactly", () => {
	const lines = [
		{ timestamp: startedAtMs + 1234 },
		{},
		{ source: "system" as const, timestamp: startedAtMs + 5 },
	];
	const origin = resolveAxisOrigin(null, lines);
	expect(origin).toBe(startedAtMs + 5);
	// 1234 - 5 = 1229 milliseconds make 1.229 seconds; a line without a time stays without one.
	const seconds = toDiarizerSeconds(lines, origin);
	expect(seconds.map(({ timestamp }) => timestamp)).toEqual([1.229, undefined, 0]);
	expect(toEpochMs(seconds, origin)).toEqual(lines);
	expect(toDiarizerSeconds(lines, 0)).toEqual(lines);
});
