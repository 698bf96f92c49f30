import { errorMessage } from "#utils/lib/errorMessage.ts";

/** Engines fail with fixed sentences; these rules tell what a sentence means. */
const mentions = (error: unknown, ...parts: string[]): boolean => {
	const message = errorMessage(error).toLowerCase();
	return !message.includes("cancel") && parts.some((part) => message.includes(part));
};

/** The server took the request and went away while it worked on it. */
export const isWhisperServerCrashedMidRequest = (error: unknown): boolean =>
	mentions(error, "econnreset", "epipe", "socket hang up");

/** There was no server to answer: nothing is wrong with the audio, so a fresh server can be asked again. */
export const isWhisperServerGoneError = (error: unknown): boolean =>
	isWhisperServerCrashedMidRequest(error) || mentions(error, "econnrefused", "whisper-server is not running");

export const NO_AUDIO_DETECTED = "No audio detected";
interface LocalSpeechError {
	success: false;
	error: string;
	message: string;
}
interface Known {
	/** All of them stand in the engine's message. */
	parts: string[];
	error: string;
	/** The engine's own when absent. */
	message?: string;
}

const modelMissing: Known = { parts: ["model", "not downloaded"], error: "model_not_found" };
const conversionFailed = {
	error: "ffmpeg_error",
	message: "Audio conversion failed. The recording may be corrupted.",
};
const whisperFailures: Known[] = [
	{
		parts: ["FFmpeg not found"],
		error: "ffmpeg_not_found",
		message: "FFmpeg is missing. Please reinstall the app or install FFmpeg manually.",
	},
	{ parts: ["FFmpeg process error"], ...conversionFailed },
	{ parts: ["FFmpeg pipe error"], ...conversionFailed },
	{ parts: ["FFmpeg exited with code"], ...conversionFailed },
	{ parts: ["FFmpeg produced no audio"], ...conversionFailed },
	{ parts: ["FFmpeg stopped responding"], ...conversionFailed },
	{
		parts: ["whisper-server binary not found"],
		error: "whisper_not_found",
		message: "Whisper binary is missing. Please reinstall the app.",
	},
	{ parts: ["Audio buffer is empty"], error: "no_audio_data", message: NO_AUDIO_DETECTED },
	modelMissing,
];
const parakeetFailures: Known[] = [
	{
		parts: ["sherpa-onnx", "not found"],
		error: "parakeet_not_found",
		message: "Parakeet binary is missing. Please reinstall the app.",
	},
	modelMissing,
];

/** What windows branch on and people read; null for a failure that nobody expected. */
export function describeLocalSpeechFailure(
	engine: "whisper" | "parakeet",
	failure: unknown,
): LocalSpeechError | null {
	const text = errorMessage(failure);
	const known = (engine === "whisper" ? whisperFailures : parakeetFailures).find(({ parts }) =>
		parts.every((part) => text.includes(part)),
	);
	return known ? { success: false, error: known.error, message: known.message ?? text } : null;
}
