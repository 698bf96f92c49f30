import type { BatchSegment } from "#types/meetings.ts";
import type { TranscriptSegment } from "#types/transcript.ts";
import { joinTexts } from "#utils/speech/joinTexts.ts";
import { resolveCaptureSpeaker } from "#utils/transcript/speakerIdentity.ts";
import { isRepetition } from "#utils/transcript/transcriptText.ts";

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
		let place = left;
		for (let at = left - 1; at >= 0; at--) {
			const { timestamp } = lines[at]!;
			if (timestamp === undefined) continue; // dictated in between
			if (timestamp <= time) break;
			place = at;
		}
		while (left > place) backwards.push(lines[--left]!);
		backwards.push(line);
	}
	return [...lines.slice(0, left), ...backwards.reverse()];
}

/** Nobody begins the same sentence in the same second. */
const ECHO_MS = 1000;
/** An echo that was too faint to be taken out of the sound would have the user say what the others have said. */
export function withoutEchoedLines<T extends BatchSegment>(lines: readonly T[]): T[] {
	const others = lines.filter(({ source, approximate }) => source === "system" && !approximate);
	const isEcho = ({ source, approximate, text, timestamp = 0 }: T) =>
		source === "mic" &&
		!approximate &&
		others.some(
			(other) => Math.abs((other.timestamp ?? 0) - timestamp) <= ECHO_MS && isRepetition(text, other.text),
		);
	return lines.filter((line) => !isEcho(line));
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
