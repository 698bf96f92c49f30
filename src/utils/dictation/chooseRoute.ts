import { BYOK_CLOUD_PROVIDERS } from "#config/providers.ts";
import type { LocalTranscriptionProvider } from "#types/inference.ts";

/** Who recognises a dictation: an engine on this machine, the account's cloud, or a provider with the user's own key. */
export type RecognitionRoute = "whisper" | "parakeet" | "account" | "ownKey";

export interface RouteSettings {
	useLocalWhisper: boolean;
	localTranscriptionProvider: LocalTranscriptionProvider;
	cloudTranscriptionProvider: string;
	cloudTranscriptionMode: string;
	isSignedIn: boolean;
}

export function chooseRoute(settings: RouteSettings): RecognitionRoute {
	if (settings.useLocalWhisper) {
		return settings.localTranscriptionProvider === "nvidia" ? "parakeet" : "whisper";
	}
	const hasOwnKey = BYOK_CLOUD_PROVIDERS.includes(settings.cloudTranscriptionProvider);
	const isManaged = !hasOwnKey && settings.cloudTranscriptionMode === "orvasi" && settings.isSignedIn;
	return isManaged ? "account" : "ownKey";
}
