import type { AppBridge } from "#bridge/appBridge.ts";
import { getBaseLanguageCode } from "#locales/transcriptionLanguages.ts";
import { logger } from "#renderer/app/logger.ts";
import { ServerFailure } from "#renderer/reasoning/askServer.ts";
import type { SettingsValues } from "#renderer/settings/settingsState.ts";
import type { LocalTranscriptionResult } from "#types/engines.ts";
import { errorCode, errorMessage } from "#utils/lib/errorMessage.ts";
import { NO_SPEECH_CODE, normalizeSttResult } from "#utils/speech/normalizeSttResult.ts";
import { DictationFailure, type DictationResult, isNoSpeechError } from "./dictationResult.ts";

export interface LocalRouteNeeds {
	bridge: Pick<AppBridge, "transcribeLocalWhisper" | "transcribeLocalParakeet">;
	settings: () => SettingsValues;
	/** The words that the engine should spell right. */
	getCustomDictionaryPrompt(): string | undefined;
	/** The cleanup and agent step. */
	processTranscription(text: string, source: string): Promise<string>;
	/** The provider to ask instead, where the user allows it. */
	processWithOpenAIAPI(recording: Blob): Promise<DictationResult>;
}

const ENGINES = {
	whisper: {
		source: "local",
		name: "Local Whisper",
		defaultFailure: "Local Whisper transcription failed",
		request: (needs: LocalRouteNeeds, audio: Uint8Array, model: string) => {
			const language = getBaseLanguageCode(needs.settings().preferredLanguage);
			const initialPrompt = needs.getCustomDictionaryPrompt();
			return needs.bridge.transcribeLocalWhisper(audio, {
				model,
				...(language && { language }),
				...(initialPrompt && { initialPrompt }),
			});
		},
	},
	parakeet: {
		source: "local-parakeet",
		name: "Parakeet",
		defaultFailure: "Parakeet transcription failed",
		request: ({ bridge }: LocalRouteNeeds, audio: Uint8Array, model: string) =>
			bridge.transcribeLocalParakeet(audio, { model }),
	},
};

/** One recording through an engine on this machine. */
export async function transcribeLocally(
	engineName: keyof typeof ENGINES,
	recording: Blob,
	model: string,
	needs: LocalRouteNeeds,
): Promise<DictationResult> {
	const engine = ENGINES[engineName];
	const recognise = async (): Promise<DictationResult> => {
		const audio = new Uint8Array(await recording.arrayBuffer());
		const startedAt = performance.now();
		const reply = await engine.request(needs, audio, model);
		const recognisedAt = performance.now();
		const {
			text: rawText,
			uncutText,
			repetitionCollapsed,
			loopTruncated,
		} = readReply(reply, engine.defaultFailure, needs);
		const text = await needs.processTranscription(rawText, engine.source).catch((error: unknown) => {
			const { status } = error instanceof ServerFailure ? error : {};
			const details = { code: errorCode(error), status, stage: "cleanup", rawText } as const;
			throw new DictationFailure(errorMessage(error), details);
		});
		const timings = {
			transcriptionProcessingDurationMs: Math.round(recognisedAt - startedAt),
			reasoningProcessingDurationMs: Math.round(performance.now() - recognisedAt),
		};
		return {
			text: text || rawText,
			rawText: uncutText ?? rawText,
			source: engine.source,
			timings,
			...(repetitionCollapsed && { repetitionCollapsed }),
			...(loopTruncated && { loopTruncated }),
		};
	};

	try {
		return await recognise();
	} catch (error) {
		// The engine did its work: another one would only hear the same.
		const isCleanup = error instanceof DictationFailure && error.details.stage === "cleanup";
		if (isCleanup || isNoSpeechError(error)) throw error;
		const failure = `${engine.name} failed: ${errorMessage(error)}`;
		const advice = error instanceof DictationFailure ? error.details.advice : undefined;
		const { allowOpenAIFallback, useLocalWhisper } = needs.settings();
		if (!allowOpenAIFallback || !useLocalWhisper) throw new DictationFailure(failure, { advice });
		logger.warn("A local engine failed, asking the provider instead", { failure }, "transcription");
		try {
			return { ...(await needs.processWithOpenAIAPI(recording)), source: "openai-fallback" };
		} catch (second) {
			throw new DictationFailure(`${failure}. OpenAI fallback also failed: ${errorMessage(second)}`);
		}
	}
}

function readReply(
	reply: LocalTranscriptionResult | undefined,
	defaultFailure: string,
	{ settings }: LocalRouteNeeds,
) {
	if (reply?.success && reply.text) {
		const result = normalizeSttResult(reply.text, { truncateRunaway: settings().removeTranscriptionLoops });
		if (result.success) return result;
		throw new DictationFailure(result.message, { code: NO_SPEECH_CODE });
	}
	throw new DictationFailure(reply?.message || reply?.error || defaultFailure, { advice: reply?.message });
}
