import { expect, test } from "vitest";
import type { TranscriptSegment } from "#types/transcript.ts";
import { appendBatchSegment, insertByTime, segmentsToTranscript } from "./recordingSegments.ts";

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

test("many lines at once find the same places", () => {
	const at = (...times: (number | undefined)[]) => times.map((timestamp) => ({ timestamp }));
	expect(insertByTime(at(1, 2, undefined, 3, 5), at(2, 4, undefined))).toEqual(
		at(1, 2, undefined, 2, 3, 4, 5, undefined),
	);
});
