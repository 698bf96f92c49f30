import type { WhisperVadConfig, WhisperVadSettings } from "#types/speech.ts";
import { clampWhisperVad, WHISPER_VAD_LIMITS } from "#utils/settings/clampWhisperVad.ts";

/** What is being recorded: each has a switch of its own. */
export type SpeechContext = "dictation" | "noteRecording" | "meeting";
/** Goes along with every recognition by whisper. */
export interface WhisperVadOptions {
	vadEnabled: boolean;
	vadConfig: WhisperVadConfig;
}

const fields = Object.keys(WHISPER_VAD_LIMITS) as (keyof WhisperVadConfig)[];

/** All six numbers within their limits, always in the same order: the engine's configuration is compared as text. */
export function sanitizeWhisperVadConfig(config?: object | null): WhisperVadConfig {
	const given = (config ?? {}) as Record<string, unknown>;
	return Object.fromEntries(
		fields.map((field) => [field, clampWhisperVad(field, given[field])]),
	) as unknown as WhisperVadConfig;
}

/** A switch that was never touched is on. */
export function resolveWhisperVadSettings(settings?: object | null): WhisperVadSettings {
	const given = (settings ?? {}) as Record<string, unknown>;
	return {
		dictationSileroEnabled: given.dictationSileroEnabled !== false,
		noteRecordingSileroEnabled: given.noteRecordingSileroEnabled !== false,
		meetingSileroEnabled: given.meetingSileroEnabled !== false,
		...sanitizeWhisperVadConfig(given),
	};
}

/** Also on for a context that has no switch. */
export const resolveContextSileroEnabled = (
	settings: WhisperVadSettings,
	context: SpeechContext = "dictation",
): boolean => settings[`${context}SileroEnabled`] !== false;
