import type { TranscriptSegment } from "#types/transcript.ts";

/** Above it a number is a time of day in milliseconds, below it seconds since a recording began. */
const EPOCH_MS_THRESHOLD = 1e9;

type Timed = Partial<Pick<TranscriptSegment, "source" | "timestamp">>;

const isEpochMsOrigin = (origin: number | null | undefined): origin is number =>
	Number.isFinite(origin) && (origin as number) > EPOCH_MS_THRESHOLD;

/** When the audio began: as it was noted, else the first line from the system's audio, else the first of all. */
export const resolveAxisOrigin = (
	audioStartedAt: number | null | undefined,
	segments: readonly Timed[],
): number =>
	(Number.isFinite(audioStartedAt) && audioStartedAt) ||
	segments.find(({ source }) => source === "system")?.timestamp ||
	segments[0]?.timestamp ||
	0;

const convert = <T extends Timed>(
	segments: readonly T[],
	origin: number,
	toAxis: (time: number) => number,
): T[] =>
	segments.map((segment) =>
		isEpochMsOrigin(origin) && segment.timestamp != null
			? { ...segment, timestamp: toAxis(segment.timestamp) }
			: { ...segment },
	);

export const toDiarizerSeconds = <T extends Timed>(segments: readonly T[], origin: number): T[] =>
	convert(segments, origin, (time) => (time - origin) / 1000);
export const toEpochMs = <T extends Timed>(segments: readonly T[], origin: number): T[] =>
	convert(segments, origin, (seconds) => Math.round(origin + seconds * 1000));
