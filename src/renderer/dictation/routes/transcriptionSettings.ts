/*
 * Picks the speech choices out of the settings store into a fresh object, so that a later change
 * in the settings leaves a snapshot already taken as it was.
 */
import { getSettings } from "#renderer/settings/settingsStore.ts";
import type { TranscriptionSettingsSnapshot } from "#types/inference.ts";

/** The engine of this moment, for a recording that is transcribed again. Nothing is derived here. */
export function getCurrentTranscriptionSettings(): TranscriptionSettingsSnapshot {
	const settings = getSettings();
	// Only the cloud mode is narrowed: "orvasi" stays, and whatever else is stored, an empty value
	// included, becomes "byok".
	return {
		useLocalWhisper: settings.useLocalWhisper,
		localTranscriptionProvider: settings.localTranscriptionProvider,
		cloudTranscriptionMode: settings.cloudTranscriptionMode === "orvasi" ? "orvasi" : "byok",
		cloudTranscriptionProvider: settings.cloudTranscriptionProvider,
		cloudTranscriptionModel: settings.cloudTranscriptionModel,
		cloudTranscriptionBaseUrl: settings.cloudTranscriptionBaseUrl,
		parakeetModel: settings.parakeetModel,
		whisperModel: settings.whisperModel,
		preferredLanguage: settings.preferredLanguage,
		transcriptionMode: settings.transcriptionMode,
		remoteTranscriptionType: settings.remoteTranscriptionType,
		remoteTranscriptionUrl: settings.remoteTranscriptionUrl,
	};
}
