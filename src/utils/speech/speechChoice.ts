import type { LocalTranscriptionOptions } from "#types/engines.ts";
import type { LocalTranscriptionProvider, TranscriptionSettingsSnapshot } from "#types/inference.ts";
import { chooseRoute, type RecognitionRoute } from "#utils/dictation/chooseRoute.ts";

export const localRoute = (provider: LocalTranscriptionProvider | undefined): RecognitionRoute =>
	provider === "nvidia" ? "parakeet" : "whisper";

/** What the settings of a stored job ask for. */
export function speechChoice(
	settings: Partial<TranscriptionSettingsSnapshot>,
): LocalTranscriptionOptions & { route: RecognitionRoute } {
	const { preferredLanguage = "auto", whisperModel, parakeetModel } = settings;
	const route = chooseRoute({
		useLocalWhisper: settings.useLocalWhisper ?? false,
		localTranscriptionProvider: settings.localTranscriptionProvider ?? "whisper",
		cloudTranscriptionProvider: settings.cloudTranscriptionProvider ?? "",
		cloudTranscriptionMode: settings.cloudTranscriptionMode ?? "",
		isSignedIn: false,
	});
	return {
		route,
		model: route === "parakeet" ? parakeetModel : whisperModel,
		language: preferredLanguage === "auto" ? undefined : preferredLanguage.split("-")[0],
	};
}
