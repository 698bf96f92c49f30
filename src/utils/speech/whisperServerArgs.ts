import type { WhisperVadConfig } from "#types/speech.ts";
import { sanitizeWhisperVadConfig } from "./whisperVad.ts";

/**
 * How much earlier text whisper sees while it decodes the next window: enough for names and punctuation,
 * too little for a loop to feed itself.
 */
const MAX_CONTEXT_TOKENS = 64;

export interface VadArguments {
	vadEnabled?: boolean;
	vadModelPath?: string | null;
	vadConfig?: WhisperVadConfig | null;
}
interface WhisperServerArguments extends VadArguments {
	modelPath: string;
	port: number;
	/** What all its addresses begin with. */
	path: string;
	threads?: number;
	language?: string;
}

const vadFlags: Record<keyof WhisperVadConfig, string> = {
	threshold: "--vad-threshold",
	minSpeechDurationMs: "--vad-min-speech-duration-ms",
	minSilenceDurationMs: "--vad-min-silence-duration-ms",
	maxSpeechDurationS: "--vad-max-speech-duration-s",
	speechPadMs: "--vad-speech-pad-ms",
	samplesOverlap: "--vad-samples-overlap",
};

/** Leaves two processors to the rest of the machine. */
export function resolveWhisperThreads(processors: number): number {
	const cores = Number.isFinite(processors) && processors > 0 ? Math.floor(processors) : 4;
	return Math.max(4, Math.min(8, cores - 2));
}

const activeVadModel = ({ vadEnabled, vadModelPath }: VadArguments) =>
	vadEnabled === true && vadModelPath ? vadModelPath : null;

/** Equal texts mean equal arguments: a running server can be used again. */
export function getVadSignature(vad: VadArguments): string {
	const model = activeVadModel(vad);
	return model ? `vad:on:${model}:${JSON.stringify(sanitizeWhisperVadConfig(vad.vadConfig))}` : "vad:off";
}

export function buildWhisperServerArgs(options: WhisperServerArguments): string[] {
	const { modelPath, port, path, threads, language } = options;
	const vadModel = activeVadModel(options);
	const vadConfig = sanitizeWhisperVadConfig(options.vadConfig);
	const vadValues = Object.entries(vadFlags).flatMap(([field, flag]) => [
		flag,
		String(vadConfig[field as keyof WhisperVadConfig]),
	]);
	const args = ["--model", modelPath, "--host", "127.0.0.1", "--port", String(port), "--request-path", path];
	if (threads) args.push("--threads", String(threads));
	args.push("--language", language || "auto"); // the server's own default is English
	args.push("--max-context", String(MAX_CONTEXT_TOKENS));
	if (vadModel) args.push("--vad", "--vad-model", vadModel, ...vadValues);
	return args;
}
