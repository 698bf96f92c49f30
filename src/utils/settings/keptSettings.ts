import { API_ENDPOINTS } from "#config/providers.ts";
import type { LocalTranscriptionProvider, TranscriptionSettingsSnapshot } from "#types/inference.ts";

/**
 * What the main process knows of the windows' settings while none is open: `databaseManager.getKeptSettings()`. Each
 * value here is the setting's initial one and holds until the first window has told another.
 */
export const KEPT_SETTINGS = {
	noteFilesEnabled: false,
	/** Empty: the default folder. */
	noteFilesPath: "",
	/** Who hears the user: work that takes long follows when they choose somebody else. */
	useLocalWhisper: true as boolean,
	localTranscriptionProvider: "whisper" as LocalTranscriptionProvider,
	whisperModel: "base",
	parakeetModel: "",
	transcriptionMode: "local" as NonNullable<TranscriptionSettingsSnapshot["transcriptionMode"]>,
	cloudTranscriptionProvider: "openai",
	cloudTranscriptionModel: "gpt-4o-mini-transcribe",
	cloudTranscriptionBaseUrl: API_ENDPOINTS.TRANSCRIPTION_BASE as string,
	cloudTranscriptionMode: "byok" as TranscriptionSettingsSnapshot["cloudTranscriptionMode"],
	remoteTranscriptionUrl: "",
	/** What is said from now on, also in a conversation that runs. */
	preferredLanguage: "auto",
	/** Without it nothing of a recording stays but its words, once these are at their place. */
	dataRetentionEnabled: true as boolean,
};
export type KeptSettings = typeof KEPT_SETTINGS;

/**
 * Other versions may have stored less, more, or something else under a name. Of who hears, early ones kept only the engine on
 * this computer, in the configuration.
 */
export function readKeptSettings(
	stored: object | null,
	env: Readonly<Record<string, string | undefined>>,
): KeptSettings {
	const early = {
		localTranscriptionProvider: env.LOCAL_TRANSCRIPTION_PROVIDER || undefined,
		whisperModel: env.LOCAL_WHISPER_MODEL || undefined,
		parakeetModel: env.PARAKEET_MODEL || undefined,
	};
	const values: Record<string, unknown> = { ...early, ...stored };
	const entries = Object.entries(KEPT_SETTINGS).map(([name, initial]) => {
		const value = values[name];
		return [name, typeof value === typeof initial ? value : initial];
	});
	return Object.fromEntries(entries) as KeptSettings;
}
