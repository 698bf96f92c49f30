/*
 * Decides in a fixed order whether speech can be turned into text: local engines first, then two
 * providers with rules of their own, then the rest, which need a model and perhaps a key.
 */
import type { TranscriptionSettingsSnapshot } from "#types/inference.ts";

type ApiKey = "openaiApiKey" | "groqApiKey" | "mistralApiKey" | "openrouterApiKey";
type SpeechEngineSettings = Pick<
	TranscriptionSettingsSnapshot,
	| "useLocalWhisper"
	| "transcriptionMode"
	| "localTranscriptionProvider"
	| "whisperModel"
	| "parakeetModel"
	| "cloudTranscriptionProvider"
	| "cloudTranscriptionModel"
	| "cloudTranscriptionBaseUrl"
> &
	Record<"cloudTranscriptionMode" | ApiKey, string>;

const keys: Partial<Record<string, ApiKey>> = {
	groq: "groqApiKey",
	mistral: "mistralApiKey",
	openrouter: "openrouterApiKey",
};
const isPresent = (text: string | null | undefined) => Boolean(text?.trim());

/** Whether a dictation would find a speech engine. Only looks at the settings: every dictation waits for the answer. */
export function isSttAssigned(settings: SpeechEngineSettings): boolean {
	const { cloudTranscriptionProvider: provider, cloudTranscriptionMode: mode } = settings;
	const hasModel = isPresent(settings.cloudTranscriptionModel);
	// Either field alone makes it local, and then no cloud setting counts, not even a complete
	// one.
	if (settings.useLocalWhisper || settings.transcriptionMode === "local") {
		const isNvidia = settings.localTranscriptionProvider === "nvidia";
		return isPresent(isNvidia ? settings.parakeetModel : settings.whisperModel);
	}
	if (provider === "orvasi") return mode === "orvasi" || hasModel;
	if (provider === "custom") return hasModel || isPresent(settings.cloudTranscriptionBaseUrl);
	// A provider without an entry in `keys`, an empty one included, is asked for the OpenAI key.
	return hasModel && (mode !== "byok" || isPresent(settings[keys[provider] ?? "openaiApiKey"]));
}
