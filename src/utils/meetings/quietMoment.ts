import { computePcm16Rms } from "#utils/dictation/localSpeechGate.ts";

interface QuietOptions {
	sampleRate?: number;
	frameSeconds?: number;
	threshold?: number;
}

/** The last moment in which nobody speaks on any side, in seconds; null when somebody always does. */
export function findQuietOffsetSeconds(
	sides: readonly (Uint8Array | null | undefined)[],
	{ sampleRate = 24_000, frameSeconds = 0.04, threshold = 0.003 }: QuietOptions = {},
): number | null {
	const frame = Math.max(1, Math.round(sampleRate * frameSeconds));
	const given = sides.filter((side) => side != null);
	const samples = Math.max(0, ...given.map((side) => side.length >> 1));
	for (let start = (Math.floor(samples / frame) - 1) * frame; start >= 0; start -= frame) {
		const isQuiet = (side: Uint8Array) =>
			computePcm16Rms(side.subarray(2 * start, 2 * (start + frame))) < threshold; // silence where it has ended
		if (given.every(isQuiet)) return (start + frame / 2) / sampleRate;
	}
	return null;
}
