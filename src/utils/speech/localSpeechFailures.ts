import { errorMessage } from "#utils/lib/errorMessage.ts";

/** Engines fail with fixed sentences; these rules tell what a sentence means. */
const mentions = (error: unknown, ...parts: string[]): boolean => {
	const message = errorMessage(error).toLowerCase();
	return !message.includes("cancel") && parts.some((part) => message.includes(part));
};

/** There was no server to answer, or it went away while it worked: a fresh one can be asked again. */
export const isWhisperServerGoneError = (error: unknown): boolean =>
	mentions(error, "econnreset", "epipe", "socket hang up", "econnrefused", "whisper-server is not running");

export const NO_AUDIO_DETECTED = "No audio detected";

/** What windows branch on. */
export type SpeechFailureCode =
	| "whisper_not_found"
	| "parakeet_not_found"
	| "model_not_found"
	| "model_damaged"
	| "engine_crashed"
	| "engine_open"
	| "ffmpeg_not_found"
	| "ffmpeg_error"
	| "no_audio_data";
/** The first one whose parts all stand in the engine's message. */
type Known = [code: SpeechFailureCode, ...parts: string[]];

const failures: Record<"whisper" | "parakeet", Known[]> = {
	whisper: [
		["ffmpeg_not_found", "FFmpeg not found"],
		["ffmpeg_error", "FFmpeg process error"],
		["ffmpeg_error", "FFmpeg pipe error"],
		["ffmpeg_error", "FFmpeg exited with code"],
		["ffmpeg_error", "FFmpeg produced no audio"],
		["ffmpeg_error", "FFmpeg stopped responding"],
		["whisper_not_found", "whisper-server binary not found"],
		["no_audio_data", "Audio buffer is empty"],
		["model_not_found", "model", "not downloaded"],
		["model_damaged", "failed to initialize whisper context"],
		["model_damaged", "map::at"], // it misses what a model's file begins with
		["engine_crashed", "whisper-server request failed"],
	],
	parakeet: [
		["parakeet_not_found", "sherpa-onnx", "not found"],
		["model_not_found", "model", "not downloaded"],
		["engine_open", "parakeet-ws can be reached from the network"],
		["engine_crashed", "parakeet-ws transcription failed"],
	],
};

/** Null for a failure that nobody expected. */
export function findSpeechFailure(
	engine: "whisper" | "parakeet",
	failure: unknown,
): SpeechFailureCode | null {
	const text = errorMessage(failure);
	const known = failures[engine].find(([, ...parts]) => parts.every((part) => text.includes(part)));
	return known?.[0] ?? null;
}
