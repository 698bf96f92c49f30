/*
 * Holds the default and the range of each numeric setting in one table, and brings an unknown
 * value into that range. What gives no finite number falls back to the default.
 */
import type { WhisperVadConfig } from "#types/speech.ts";

interface Limit {
	initial: number;
	min: number;
	max: number;
	isWhole: boolean;
}
const limit = (initial: number, min: number, max: number, isWhole: boolean): Limit => ({
	initial,
	min,
	max,
	isWhole,
});
export const WHISPER_VAD_LIMITS: Record<keyof WhisperVadConfig, Limit> = {
	threshold: limit(0.5, 0.1, 0.95, false),
	minSpeechDurationMs: limit(250, 50, 2000, true),
	minSilenceDurationMs: limit(200, 50, 2000, true),
	maxSpeechDurationS: limit(30, 5, 120, true),
	speechPadMs: limit(100, 0, 1000, true),
	samplesOverlap: limit(0.5, 0, 0.95, false),
};

/** One value of the voice activity detection, within its limits; the default for anything unreadable. */
export function clampWhisperVad(field: keyof WhisperVadConfig, value: unknown): number {
	const { initial, min, max, isWhole } = WHISPER_VAD_LIMITS[field];
	// Number("") and Number(null) are 0, which would be held at the minimum: a threshold of 0.1
	// instead of 0.5.
	const wanted = value === "" || value === null || value === undefined ? initial : Number(value);
	if (!Number.isFinite(wanted)) return initial;
	const held = Math.min(max, Math.max(min, wanted));
	// The limits of whole fields are whole themselves, so rounding can't leave the range.
	return isWhole ? Math.round(held) : held;
}
