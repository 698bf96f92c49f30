import type { TranscriptionItem } from "#types/store.ts";
import { parseStoreTime } from "#utils/store/parseStoreTime.ts";

export type RecordedSound = Pick<TranscriptionItem, "id" | "timestamp" | "audio_duration_ms">;
interface TimedLine {
	/** Epoch milliseconds. */
	timestamp?: number | null;
	transcriptionId?: number;
}

/** The store cuts off parts of a second: rather a moment early than in the middle of a word. */
const ROUNDING_MS = 999;
/** Nobody pauses for so long: another conversation has begun. */
const BREAK_MS = 3_600_000;

/** Epoch milliseconds. A recording's row is dated by its end. */
export const beginningOf = ({ timestamp, audio_duration_ms }: Omit<RecordedSound, "id">): number =>
	parseStoreTime(timestamp).getTime() + ROUNDING_MS - (audio_duration_ms ?? 0);

/**
 * When each line was said, in seconds since its recording began, as a player counts them. What has no recording counts from
 * its first line. Null: nobody knows. The recording that runs has no row yet.
 */
export function elapsedSeconds(
	lines: readonly TimedLine[],
	recordings: readonly RecordedSound[],
	runningSince = Number.POSITIVE_INFINITY,
): (number | null)[] {
	const beginnings = new Map<number | undefined, number>(
		recordings.filter((sound) => sound.audio_duration_ms).map((sound) => [sound.id, beginningOf(sound)]),
	);
	let start = 0;
	let last = 0;
	return lines.map(({ timestamp, transcriptionId }) => {
		if (timestamp === undefined || timestamp === null) return null;
		const known = beginnings.get(transcriptionId) ?? (timestamp >= runningSince ? runningSince : undefined);
		if (known === undefined) {
			if (timestamp - last > BREAK_MS) start = timestamp;
			last = timestamp;
		}
		return Math.max(0, (timestamp - (known ?? start)) / 1000);
	});
}

/** The same for all recordings as one, as subtitles need it: each goes on behind the end of the one before. */
export function joinedSeconds(
	lines: readonly TimedLine[],
	recordings: readonly RecordedSound[],
): (number | null)[] {
	const lengths = new Map<number | undefined, number>(
		recordings.map(({ id, audio_duration_ms }) => [id, (audio_duration_ms ?? 0) / 1000]),
	);
	const beginnings = new Map<number | undefined, number>();
	let end = 0;
	return elapsedSeconds(lines, recordings).map((seconds, index) => {
		if (seconds === null) return null;
		const id = lines[index]?.transcriptionId;
		const length = lengths.get(id) ?? 0;
		const part = length > 0 ? id : undefined;
		const isFirst = length > 0 ? !beginnings.has(part) : seconds === 0;
		if (isFirst) beginnings.set(part, end);
		const joined = (beginnings.get(part) ?? 0) + seconds;
		end = Math.max(end, joined, (beginnings.get(part) ?? 0) + length);
		return joined;
	});
}
