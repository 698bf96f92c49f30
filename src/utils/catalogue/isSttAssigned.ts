import type { InferenceMode, LocalTranscriptionProvider } from "#types/inference.ts";

export interface SttAssignment {
	useLocalWhisper: boolean;
	transcriptionMode: InferenceMode;
	localTranscriptionProvider: LocalTranscriptionProvider;
	whisperModel: string;
	parakeetModel: string;
	cloudTranscriptionProvider: string;
	cloudTranscriptionMode: string;
	cloudTranscriptionModel: string;
	cloudTranscriptionBaseUrl: string;
	openaiApiKey: string;
	groqApiKey: string;
	mistralApiKey: string;
	openrouterApiKey: string;
}
const isPresent = (text: string | undefined): boolean => Boolean(text?.trim());

/** Whether the settings name all that a speech engine needs. The first line that applies decides. */
export function isSttAssigned(settings: SttAssignment): boolean {
	if (settings.useLocalWhisper || settings.transcriptionMode === "local") {
		const isNvidia = settings.localTranscriptionProvider === "nvidia";
		return isPresent(isNvidia ? settings.parakeetModel : settings.whisperModel);
	}
	const hasModel = isPresent(settings.cloudTranscriptionModel);
	const provider = settings.cloudTranscriptionProvider;
	if (provider === "orvasi") return settings.cloudTranscriptionMode === "orvasi" || hasModel;
	if (provider === "custom") return isPresent(settings.cloudTranscriptionBaseUrl) || hasModel;
	return hasModel && (settings.cloudTranscriptionMode !== "byok" || isPresent(findKey(settings)));
}

function findKey(settings: SttAssignment): string {
	switch (settings.cloudTranscriptionProvider) {
		case "groq":
			return settings.groqApiKey;
		case "mistral":
			return settings.mistralApiKey;
		case "openrouter":
			return settings.openrouterApiKey;
		default:
			return settings.openaiApiKey;
	}
}
