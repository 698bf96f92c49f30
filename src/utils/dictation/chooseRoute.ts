import { CORVALEN_CLOUD_ROUTE_ENABLED } from "#config/productFeatures.ts";
import { BYOK_CLOUD_PROVIDERS } from "#config/providers.ts";
import type { LocalTranscriptionProvider } from "#types/inference.ts";
import { type SpeechServiceSettings, usesOwnServer } from "#utils/speech/speechTarget.ts";

/**
 * Who recognises speech: an engine on this machine, the account's cloud, or what the user has a key or an address of.
 */
export type RecognitionRoute = "whisper" | "parakeet" | "account" | "ownKey";

export interface RouteSettings extends SpeechServiceSettings {
	useLocalWhisper: boolean;
	localTranscriptionProvider: LocalTranscriptionProvider;
	cloudTranscriptionProvider: string;
	cloudTranscriptionMode: string;
	isSignedIn: boolean;
}

export function chooseRoute(settings: RouteSettings): RecognitionRoute {
	if (settings.useLocalWhisper || settings.transcriptionMode === "local") {
		return settings.localTranscriptionProvider === "nvidia" ? "parakeet" : "whisper";
	}
	const hasOwnKey =
		usesOwnServer(settings) || BYOK_CLOUD_PROVIDERS.includes(settings.cloudTranscriptionProvider);
	const isManaged =
		CORVALEN_CLOUD_ROUTE_ENABLED &&
		!hasOwnKey &&
		settings.cloudTranscriptionMode === "orvasi" &&
		settings.isSignedIn;
	return isManaged ? "account" : "ownKey";
}
