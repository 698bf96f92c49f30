import type { BatchSegment } from "#types/meetings.ts";
import type { TranscriptSegment } from "#types/transcript.ts";
import { joinTexts } from "#utils/speech/joinTexts.ts";
import { resolveCaptureSpeaker } from "#utils/transcript/speakerIdentity.ts";

type HeardLine = BatchSegment & { transcriptionId?: number };

/** Both lists in their own order. What was said at the same time stands behind what is there. */
export function insertByTime<T extends { timestamp?: number }>(
	lines: readonly T[],
	added: readonly T[],
): T[] {
	const backwards: T[] = [];
	let left = lines.length;
	for (const line of added.toReversed()) {
		const time = line.timestamp ?? Number.POSITIVE_INFINITY;
		while (left > 0 && (lines[left - 1]!.timestamp ?? 0) > time) backwards.push(lines[--left]!);
		backwards.push(line);
	}
	return [...lines.slice(0, left), ...backwards.reverse()];
}

/** A line of the transcript, as far as the sound tells who speaks. */
export const recordedLine = ({ text, source, transcriptionId, timestamp }: HeardLine) => ({
	text,
	source,
	transcriptionId,
	timestamp,
	...resolveCaptureSpeaker(source),
});

/** The counter goes on from recording to recording. */
export function appendBatchSegment(
	segments: readonly TranscriptSegment[],
	heard: HeardLine,
	counter: { value: number },
): TranscriptSegment[] {
	return insertByTime(segments, [{ id: `seg-${++counter.value}`, ...recordedLine(heard) }]);
}

export const segmentsToTranscript = (segments: readonly { text: string }[]): string =>
	joinTexts(segments.map(({ text }) => text));
