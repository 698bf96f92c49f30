/*
 * Has the main process recognise a recording with whatever `whoHears` derives from the settings,
 * then passes the words through makeResult. The model that did the work is known only from the
 * reply, so it is kept outside `hear` and added to the result afterwards. If the service fails and
 * the settings allow it, the same bytes go to the local Whisper engine and its words take the same
 * path. A failure of the agent step is thrown as it is, with no second recognition.
 */
import type { AppBridge } from "#bridge/appBridge.ts";
import { PROVIDERS } from "#config/providers.ts";
import { getBaseLanguageCode } from "#locales/transcriptionLanguages.ts";
import { logger } from "#renderer/app/logger.ts";
import { errorCode, errorMessage } from "#utils/lib/errorMessage.ts";
import { whoHears } from "#utils/speech/whoHears.ts";
import { DictationFailure, type DictationResult } from "./dictationResult.ts";
import { isAgentFailure, makeResult, type ResultNeeds } from "./makeResult.ts";

export interface ServiceRouteNeeds extends ResultNeeds {
	bridge: Pick<AppBridge, "transcribeDictation" | "transcribeLocalWhisper">;
	/** The words that the service should spell right. */
	getCustomDictionaryPrompt(): string | undefined;
}

/** One recording through the provider or the server that the settings name. */
export async function transcribeByService(
	recording: Blob,
	needs: ServiceRouteNeeds,
): Promise<DictationResult> {
	const settings = needs.settings();
	const hearer = whoHears(settings);
	const { provider } = hearer;
	const source = provider === "mistral" || provider === "openrouter" ? provider : "openai";
	// The bytes are read once and serve both attempts. This happens before the `try`, so an
	// unreadable recording rejects without a fallback.
	const audio = new Uint8Array(await recording.arrayBuffer());
	let model: string | undefined;
	const hear = async () => {
		const language = getBaseLanguageCode(settings.preferredLanguage);
		const choice = { hearer, language, initialPrompt: needs.getCustomDictionaryPrompt() };
		const asking = needs.bridge.transcribeDictation(audio, choice);
		// Only the bridge call is covered. Its error keeps the code, and the text is replaced just
		// for a missing key.
		const heard = await asking.catch((error: unknown) => {
			const code = errorCode(error);
			const place = provider === "openai" ? ".env file or Control Panel" : "Control Panel";
			const noKey = `${PROVIDERS[provider].label} API key not found. Please set your API key in the ${place}.`;
			throw new DictationFailure(code === "API_KEY_MISSING" ? noKey : errorMessage(error), { code });
		});
		// The parentheses are needed: a statement that starts with a brace would be read as a
		// block. makeResult awaits `hear`, so `model` is set before the result is put together.
		({ model } = heard);
		return heard;
	};
	try {
		const result = await makeResult(source, hear, needs);
		return { ...result, model, source: settings.useCleanupModel ? `${source}-reasoned` : source };
	} catch (error) {
		// The permission is the one from the start, but the hearer is worked out anew: if the
		// settings name the local engine by now, no fallback follows.
		const canFallBack = settings.allowLocalFallback && whoHears(needs.settings()).provider !== "local";
		if (isAgentFailure(error) || !canFallBack) throw error;
		return transcribeInstead(audio, needs, errorMessage(error));
	}
}

/** By the engine on this computer, where the user allows it. */
async function transcribeInstead(
	audio: Uint8Array,
	needs: ServiceRouteNeeds,
	reason: string,
): Promise<DictationResult> {
	logger.warn("A provider failed, asking the engine on this computer instead", { reason }, "transcription");
	// These settings are read at the time of the fallback, so a model or language changed since
	// the start is used.
	const { fallbackWhisperModel, preferredLanguage } = needs.settings();
	const language = getBaseLanguageCode(preferredLanguage);
	const hear = async () => {
		const model = fallbackWhisperModel || "base";
		const reply = await needs.bridge.transcribeLocalWhisper(audio, { model, ...(language && { language }) });
		// Thrown inside `hear`, this passes through makeResult unmarked, and the `catch` below
		// joins it to the first reason.
		if (!reply.success || !reply.text) throw new Error(reply.message || reason);
		return { text: reply.text, incomplete: reply.incomplete };
	};
	try {
		return await makeResult("local-fallback", hear, needs);
	} catch (error) {
		// Wrapping this would drop the stage and the raw text of words that were recognised.
		if (isAgentFailure(error)) throw error;
		throw new DictationFailure(
			`OpenAI API failed: ${reason}. Local fallback also failed: ${errorMessage(error)}`,
		);
	}
}
