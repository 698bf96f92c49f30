/** 16-bit samples, 24000 a second. */
export const BYTES_PER_SECOND = 48_000;
/** Less is how unevenly sound arrives. */
const TOLERANCE_MS = 250;

interface Arrival {
	/** Since the recording began, of the moment in which the sound has come. */
	elapsedMs: number;
	/** Of the track, this sound included. */
	bytes: number;
	isFirst: boolean;
}

/**
 * A device starts late, or sends nothing while nothing sounds: the bytes of silence that belong before what has come now,
 * so that a place in the track is a moment. The beginning is exact, since echoes are found by it.
 */
export function missingSilence({ elapsedMs, bytes, isFirst }: Arrival): number {
	const missing = Math.floor((elapsedMs * BYTES_PER_SECOND) / 2000) * 2 - bytes;
	const tolerated = isFirst ? 0 : (TOLERANCE_MS * BYTES_PER_SECOND) / 1000;
	return missing > tolerated ? missing - (missing % 2) : 0;
}
