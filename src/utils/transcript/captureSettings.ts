import type { TranscriptionSettingsSnapshot } from "#types/inference.ts";
import type { BatchTranscriptionOptions } from "#types/meetings.ts";

/** What a recording was made for, as the settings say it: whoever takes it up after a crash asks the same engine. */
export const captureSettings = (
	options: BatchTranscriptionOptions,
): Partial<TranscriptionSettingsSnapshot> => ({
	useLocalWhisper: options.provider === "local",
	localTranscriptionProvider: options.localProvider ?? "whisper",
	whisperModel: options.localModel,
	parakeetModel: options.localModel,
	cloudTranscriptionMode: options.mode,
	cloudTranscriptionProvider: options.mode === "byok" ? options.cloudProvider : undefined,
	cloudTranscriptionModel: options.cloudModel,
	cloudTranscriptionBaseUrl: options.cloudBaseUrl,
	...(options.cloudProvider === "lan" && {
		transcriptionMode: "self-hosted",
		remoteTranscriptionUrl: options.cloudBaseUrl,
	}),
	preferredLanguage: options.language,
});
