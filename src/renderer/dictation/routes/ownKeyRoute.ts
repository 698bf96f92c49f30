/*
 * Sends a recording to the speech service that the settings choose, with the user's key where one
 * is needed, and falls back to the local Whisper engine if that is allowed. The provider, key and
 * address are settled first; then `ask` picks the way to send the audio, and makeResult repairs
 * and tidies the words. Whatever is thrown on the way becomes a DictationFailure before the
 * fallback is considered. A failure of the agent step never leads to the fallback, because the
 * words have been recognised by then.
 */
import type { AppBridge } from "#bridge/appBridge.ts";
import { type KeyedProvider, keySettingOf, PROVIDERS, type ProviderId } from "#config/providers.ts";
import { getBaseLanguageCode } from "#locales/transcriptionLanguages.ts";
import { i18n } from "#renderer/app/i18n.ts";
import { logger } from "#renderer/app/logger.ts";
import { getApiKey } from "#renderer/reasoning/apiKeys.ts";
import type { SettingsValues } from "#renderer/settings/settingsState.ts";
import { isValidApiKey } from "#utils/dictation/isValidApiKey.ts";
import { errorCode, errorMessage } from "#utils/lib/errorMessage.ts";
import { audioFileOf, isJoined } from "#utils/speech/audioType.ts";
import { NO_SPEECH_CODE } from "#utils/speech/normalizeSttResult.ts";
import { biasWords, buildMultipartBody, type SpeechHints, speechFields } from "#utils/speech/speechForm.ts";
import { readTranscription, ServiceFailure, serviceFailure } from "#utils/speech/speechReply.ts";
import {
	SpeechRefusal,
	type SpeechTarget,
	speechProvider,
	speechTarget,
} from "#utils/speech/speechTarget.ts";
import { DictationFailure, type DictationResult, isNoSpeechError } from "./dictationResult.ts";
import { isAgentFailure, makeResult, type ResultNeeds } from "./makeResult.ts";
import { getCurrentTranscriptionSettings } from "./transcriptionSettings.ts";
import { readTranscriptionStream } from "./transcriptionStream.ts";

export interface OwnKeyRouteNeeds extends ResultNeeds {
	bridge: Pick<
		AppBridge,
		| "proxyMistralTranscription"
		| "proxyOpenRouterTranscription"
		| "transcribeAudioFileByok"
		| "getServerKey"
		| "transcribeLocalWhisper"
	>;
	/** The words that the service should spell right. */
	getCustomDictionaryPrompt(): string | undefined;
}

/** Four minutes. Services may refuse what is much longer, or answer too late: the main process sends it in pieces. */
const ONE_REQUEST_BYTES = 2 * 1024 * 1024;

/** One recording through the provider or the server that the settings name. */
export async function transcribeWithOwnKey(
	recording: Blob,
	needs: OwnKeyRouteNeeds,
): Promise<DictationResult> {
	const settings = needs.settings();
	const language = getBaseLanguageCode(settings.preferredLanguage);
	try {
		// The target is sought inside the `try`, so a missing key or a refused address can lead to
		// the local engine as well.
		const target = await findTarget(settings, needs);
		const { provider, model } = target;
		logger.debug(
			"Transcription request starting",
			{ provider, model, size: recording.size },
			"transcription",
		);
		const bytes = new Uint8Array(await recording.arrayBuffer());
		const hints = { language, prompt: needs.getCustomDictionaryPrompt() };
		// Providers other than these two are reported as "openai". For groq with the cleanup model
		// on, the final source is "openai-reasoned".
		const source = provider === "mistral" || provider === "openrouter" ? provider : "openai";
		const result = await makeResult(source, () => ask(target, bytes, hints, needs), needs);
		return { ...result, model, source: settings.useCleanupModel ? `${source}-reasoned` : source };
	} catch (thrown) {
		const error = asFailure(thrown, speechProvider(settings));
		// The permission comes from the settings at the start, but the engine choice is read
		// again: if the user has switched to local Whisper meanwhile, the failure is thrown
		// instead.
		const canFallBack = settings.allowLocalFallback && !needs.settings().useLocalWhisper;
		// A recording without speech isn't excluded here, so with the fallback allowed the local
		// engine gets to hear it too.
		if (isAgentFailure(error) || !canFallBack) throw error;
		return transcribeInstead(recording, settings.fallbackWhisperModel || "base", language, needs, error);
	}
}

async function findTarget(settings: SettingsValues, { bridge }: OwnKeyRouteNeeds): Promise<SpeechTarget> {
	const provider = speechProvider(settings);
	let key = "";
	if (provider === "custom") {
		// A failed lookup leaves the key empty instead of ending the attempt here; speechTarget
		// then has to deal with the missing key.
		key = await bridge.getServerKey("speech", settings.cloudTranscriptionBaseUrl).catch(() => "");
	} else if ("key" in PROVIDERS[provider]) {
		const own = settings[keySettingOf(provider as KeyedProvider)];
		const find = () => getApiKey(provider as KeyedProvider).catch(() => ""); // it has none
		// The key from the settings wins if it passes the check for this provider. The stored one
		// is looked up only when it doesn't.
		key = isValidApiKey(own, provider) ? own : await find();
	}
	// speechTarget takes a plain function for the key, so all waiting for it must be over by now.
	return speechTarget(provider, settings, () => key);
}

/** Answers the service's words as they came. */
async function ask(
	target: SpeechTarget,
	bytes: Uint8Array,
	{ language, prompt }: SpeechHints,
	{ bridge }: OwnKeyRouteNeeds,
): Promise<{ text: string; incomplete?: true }> {
	const { provider, model, url } = target;
	// The limit is 2,097,152 bytes: a recording of exactly that size still goes out as one
	// request, one byte more goes to the main process. Joined audio goes there at any size.
	if (bytes.length > ONE_REQUEST_BYTES || isJoined(bytes)) {
		const heard = await bridge.transcribeAudioFileByok(bytes, getCurrentTranscriptionSettings(), prompt);
		if (heard.success) return heard;
		// The bridge reports this failure as a value. Throwing it with its code lets it take the
		// same way as a failed request.
		throw new DictationFailure(heard.error, { code: heard.code });
	}
	const asked = { audioBuffer: bytes, model, ...(language && { language }) };
	if (provider === "mistral") {
		// Mistral gets the dictionary as a list of words instead of a prompt. An empty list adds
		// no key, since spreading `false` adds nothing.
		const contextBias = biasWords(prompt);
		const bias = contextBias.length > 0 && { contextBias };
		return bridge.proxyMistralTranscription({ ...asked, ...bias });
	}
	if (provider === "openrouter") {
		return bridge.proxyOpenRouterTranscription({ ...asked, ...(prompt && { prompt }) });
	}
	// "gpt-4o-transcribe" and "gpt-4o-transcribe-diarize" must end there, while
	// "gpt-4o-mini-transcribe" may carry a suffix. "gpt-4o-transcribe-x" and "whisper-1" are
	// therefore asked for a whole answer.
	const isStreamed =
		provider === "openai" && /^gpt-4o-(mini-transcribe|transcribe$|transcribe-diarize$)/.test(model);
	const fields = speechFields(target, { language, prompt });
	if (isStreamed) fields.push(["stream", "true"]);
	const { body, headers } = buildMultipartBody(audioFileOf(bytes), fields);
	// The multipart headers come last, so they win over a target header of the same name. The body
	// can be parsed only with the boundary that its own content type names.
	const reply = await fetch(url, { method: "POST", headers: { ...target.headers, ...headers }, body });
	const isStream = reply.headers.get("content-type")?.includes("text/event-stream");
	// The status is checked before the body is read as a result, because a body can be read only
	// once and an error's text is needed for the failure.
	if (!reply.ok) throw serviceFailure(reply.status, await reply.text());
	// Asking for a stream doesn't guarantee one. A reply with another content type is read whole
	// below.
	if (isStreamed && isStream) return readTranscriptionStream(reply);
	return { text: readTranscription(reply.status, await reply.text()) };
}

/** What the notice needs to advise. */
function asFailure(error: unknown, provider: ProviderId): DictationFailure {
	// A DictationFailure keeps its details, among them the agent stage that the caller checks
	// next.
	if (error instanceof DictationFailure) return error;
	const code = isNoSpeechError(error) ? NO_SPEECH_CODE : errorCode(error);
	if (!(error instanceof SpeechRefusal)) {
		// Other errors have no known HTTP status; destructuring the empty object leaves it
		// undefined.
		const { status } = error instanceof ServiceFailure ? error : {};
		return new DictationFailure(errorMessage(error), { code, status });
	}
	// The texts are looked up on each call, so they follow the current language. A reason that
	// isn't listed, such as "noKey", gets no advice.
	const advice = {
		noAddress: i18n.t("modelErrors.address.missing"),
		insecureAddress: i18n.t("reasoning.custom.httpsRequired"),
		loginInAddress: i18n.t("modelErrors.address.login"),
	}[error.reason as string];
	const place = provider === "openai" ? ".env file or Control Panel" : "Control Panel";
	const noKey = `${PROVIDERS[provider].label} API key not found. Please set your API key in the ${place}.`;
	return new DictationFailure(error.reason === "noKey" ? noKey : error.message, { code, advice });
}

/** By the engine on this computer, where the user allows it. */
async function transcribeInstead(
	recording: Blob,
	model: string,
	language: string | undefined,
	needs: OwnKeyRouteNeeds,
	first: unknown,
): Promise<DictationResult> {
	const reason = errorMessage(first);
	logger.warn("A provider failed, asking the engine on this computer instead", { reason }, "transcription");
	try {
		// The recording is read again, since the first attempt may have failed before its bytes
		// were there.
		const audio = new Uint8Array(await recording.arrayBuffer());
		const reply = await needs.bridge.transcribeLocalWhisper(audio, { model, ...(language && { language }) });
		// The `catch` below picks this error up and joins it to the first one. Without a message
		// from the engine, the first failure's reason is used.
		if (!reply.success || !reply.text) throw new Error(reply.message || reason);
		const { text, incomplete } = reply;
		return await makeResult("local-fallback", async () => ({ text, incomplete }), needs);
	} catch (second) {
		// The local engine has delivered words by then, so the agent's failure must keep its stage
		// and raw text.
		if (isAgentFailure(second)) throw second;
		const message = `OpenAI API failed: ${reason}. Local fallback also failed: ${errorMessage(second)}`;
		throw new DictationFailure(message);
	}
}
