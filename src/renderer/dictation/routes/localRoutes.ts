/*
 * Sends one recording to a speech engine on this machine and turns the reply into a dictation
 * result. A table entry supplies the request, the source label and the default error text, so both
 * engines share one path: request, check of the reply, then makeResult for repair and cleanup. An
 * engine's failure is rethrown under the engine's name. Failures of the agent step and recordings
 * without speech pass through unchanged, so that a caller can still tell them apart.
 */
import type { AppBridge } from "#bridge/appBridge.ts";
import { getBaseLanguageCode } from "#locales/transcriptionLanguages.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { DictationFailure, type DictationResult, isNoSpeechError } from "./dictationResult.ts";
import { isAgentFailure, makeResult, type ResultNeeds } from "./makeResult.ts";

export interface LocalRouteNeeds extends ResultNeeds {
	bridge: Pick<AppBridge, "transcribeLocalWhisper" | "transcribeLocalParakeet">;
	/** The words that the engine should spell right. */
	getCustomDictionaryPrompt(): string | undefined;
}

const ENGINES = {
	whisper: {
		source: "local",
		name: "Local Whisper",
		defaultFailure: "Local Whisper transcription failed",
		request: (needs: LocalRouteNeeds, audio: Uint8Array, model: string) => {
			const language = getBaseLanguageCode(needs.settings().preferredLanguage);
			const initialPrompt = needs.getCustomDictionaryPrompt();
			// The spreads add a key only for a truthy value, so a missing language or prompt
			// leaves no such key in the options.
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
	const hear = async () => {
		const reply = await engine.request(needs, new Uint8Array(await recording.arrayBuffer()), model);
		// A reply that succeeds without text counts as a failure too.
		if (reply?.success && reply.text) return { text: reply.text, incomplete: reply.incomplete };
		const message = reply?.message || reply?.error || engine.defaultFailure;
		throw new DictationFailure(message, { advice: reply?.message });
	};

	try {
		return { ...(await makeResult(engine.source, hear, needs)), model };
	} catch (error) {
		// The engine did its work: another one would only hear the same.
		if (isAgentFailure(error) || isNoSpeechError(error)) throw error;
		const failure = `${engine.name} failed: ${errorMessage(error)}`;
		// The new failure replaces the old one, so the advice has to be carried over by hand.
		const advice = error instanceof DictationFailure ? error.details.advice : undefined;
		throw new DictationFailure(failure, { advice });
	}
}
