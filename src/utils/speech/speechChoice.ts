import type { LocalTranscriptionOptions } from "#types/engines.ts";
import type { LocalTranscriptionProvider, TranscriptionSettingsSnapshot } from "#types/inference.ts";
import { chooseRoute, type RecognitionRoute } from "#utils/dictation/chooseRoute.ts";
import type { SpeechServiceSettings } from "./speechTarget.ts";

export const localRoute = (provider: LocalTranscriptionProvider | undefined): RecognitionRoute =>
	provider === "nvidia" ? "parakeet" : "whisper";

/** What the settings of a stored job ask for. */
export function speechChoice(
	settings: Partial<TranscriptionSettingsSnapshot>,
): LocalTranscriptionOptions & { route: RecognitionRoute; service: SpeechServiceSettings } {
	const { preferredLanguage = "auto", whisperModel, parakeetModel } = settings;
	const route = chooseRoute({
		...settings,
		useLocalWhisper: settings.useLocalWhisper ?? false,
		localTranscriptionProvider: settings.localTranscriptionProvider ?? "whisper",
		cloudTranscriptionProvider: settings.cloudTranscriptionProvider ?? "",
		cloudTranscriptionMode: settings.cloudTranscriptionMode ?? "",
		isSignedIn: true, // the cloud says if that isn't so: nothing goes another way for it
	});
	return {
		route,
		service: settings,
		model: route === "parakeet" ? parakeetModel : whisperModel,
		language: preferredLanguage === "auto" ? undefined : preferredLanguage.split("-")[0],
	};
}
