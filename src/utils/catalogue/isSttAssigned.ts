import type { KeySetting } from "#config/providers.ts";
import type { InferenceMode, LocalTranscriptionProvider } from "#types/inference.ts";
import { hasOwnAddress } from "./ownServer.ts";

const SPEECH_KEYS = [
	"openaiApiKey",
	"groqApiKey",
	"mistralApiKey",
	"openrouterApiKey",
] as const satisfies KeySetting[];

export interface SttAssignment extends Record<(typeof SPEECH_KEYS)[number], string> {
	useLocalWhisper: boolean;
	transcriptionMode: InferenceMode;
	localTranscriptionProvider: LocalTranscriptionProvider;
	whisperModel: string;
	parakeetModel: string;
	cloudTranscriptionProvider: string;
	cloudTranscriptionMode: string;
	cloudTranscriptionModel: string;
	cloudTranscriptionBaseUrl: string;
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
	if (provider === "custom") return hasOwnAddress(settings.cloudTranscriptionBaseUrl);
	return hasModel && (settings.cloudTranscriptionMode !== "byok" || isPresent(findKey(settings)));
}

/** An unnamed provider is the first one. */
const findKey = (settings: SttAssignment): string => {
	const provider = settings.cloudTranscriptionProvider;
	return settings[SPEECH_KEYS.find((key) => key === `${provider}ApiKey`) ?? "openaiApiKey"];
};
