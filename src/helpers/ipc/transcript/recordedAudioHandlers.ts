import type { keys } from "#bridge/contract/keys.ts";
import type { transcriptions } from "#bridge/contract/transcriptions.ts";
import type { HandlersOf } from "#bridge/define.ts";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import type { ShellSystem } from "#types/shell.ts";
import type { AudioMetadata } from "#types/storeResults.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import type { TranscriptionsNeeds } from "./transcriptionsHandlers.ts";

export interface RecordedAudioNeeds extends TranscriptionsNeeds {
	system: Pick<ShellSystem, "reveal">;
}

/** The sound of recordings, and how long it is kept. */
export const recordedAudioHandlers = (hub: RecordedAudioNeeds) => {
	const { databaseManager: store, audioStorageManager: audio } = hub;

	/** What the metadata doesn't say is cleared: it described other sound. */
	const keep = <T extends { success: boolean }>(
		id: number,
		metadata: AudioMetadata | undefined,
		save: (timestamp?: string) => T,
	): T => {
		const saved = save(store.getTranscriptionById(id)?.timestamp);
		if (!saved.success) return saved;
		store.updateTranscriptionAudio(id, {
			hasAudio: true,
			audioDurationMs: metadata?.durationMs || null,
			provider: metadata?.provider || null,
			model: metadata?.model || null,
		});
		const transcription = store.getTranscriptionById(id);
		if (transcription) hub.broadcastToWindows("transcription-updated", transcription);
		return saved;
	};

	return {
		saveTranscriptionAudio: (id, bytes, metadata) =>
			keep(id, metadata, (timestamp) => audio.saveAudio(id, bytes, timestamp)),
		saveTranscriptionAudioFromPath: (id, sourcePath, metadata) =>
			keep(id, metadata, (timestamp) => audio.saveAudioFromFile(id, sourcePath, timestamp)),

		getAudioPath: (id) => audio.getAudioPath(id),
		getAudioBuffer: (id) => audio.getAudioBuffer(id),
		getAudioPlayback: (id) => {
			const buffer = audio.getAudioBuffer(id);
			return buffer
				? { success: true, mime: audio.getAudioMime(id) ?? "audio/webm", buffer }
				: { success: false };
		},
		showAudioInFolder: async (id) => {
			const path = audio.getAudioPath(id);
			if (!path) return { success: false };
			try {
				await hub.system.reveal(path);
				return { success: true };
			} catch (error) {
				return { success: false, error: errorMessage(error) };
			}
		},
		getAudioStorageUsage: () => audio.getStorageUsage(),

		deleteTranscriptionAudio: (id) => {
			const deleted = audio.deleteAudio(id);
			if (deleted.success) store.updateTranscriptionAudio(id, { hasAudio: false });
			return deleted;
		},
		deleteAllAudio: () => {
			const result = audio.deleteAllAudio();
			try {
				store.clearAudioFlagsExcept(audio.storedIds());
			} catch (error) {
				const details = { error: errorMessage(error) };
				debugLogger.error("Failed to clear audio flags after delete-all", details, "audio-storage");
			}
			return result;
		},
		syncAudioRetention: (days) => {
			try {
				const retentionDays = store.setAudioRetentionDays(days);
				audio.cleanupExpiredAudio(retentionDays, store);
				return { success: true, retentionDays };
			} catch (error) {
				const details = { error: errorMessage(error) };
				debugLogger.error("Failed to sync audio retention", details, "audio-storage");
				return { success: false, error: errorMessage(error) };
			}
		},
	} satisfies Partial<HandlersOf<typeof transcriptions> & HandlersOf<typeof keys>>;
};
