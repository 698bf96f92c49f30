import type { transcriptions } from "#bridge/contract/transcriptions.ts";
import type { HandlersOf } from "#bridge/define.ts";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import type { Broadcasting } from "#helpers/ipc/broadcast.ts";
import type { AudioStorageManager } from "#helpers/store/audioStorageManager.ts";
import type { DatabaseManager } from "#helpers/store/databaseManager.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";

export interface TranscriptionsNeeds extends Broadcasting {
	databaseManager: DatabaseManager;
	audioStorageManager: AudioStorageManager;
}

/** The row goes first: sound without a row expires, a row without its sound would be a loss. */
export function deleteTranscription(hub: TranscriptionsNeeds, id: number): { success: boolean; id: number } {
	const deleted = hub.databaseManager.deleteTranscription(id);
	hub.audioStorageManager.deleteAudio(id);
	if (deleted.success) hub.broadcastNextTurn("transcription-deleted", { id });
	return deleted;
}

/** Recordings as rows. Their sound, their groups and their transcription have handlers of their own. */
export const transcriptionsHandlers = (hub: TranscriptionsNeeds) => {
	const { databaseManager: store, audioStorageManager } = hub;

	return {
		getTranscriptions: store.getTranscriptions,
		getTranscriptionById: store.getTranscriptionById,
		hasLocalData: store.hasLocalData,

		saveTranscription: (text, rawText, options) => {
			const saved = store.saveTranscription(text, rawText, options);
			hub.broadcastNextTurn("transcription-added", saved.transcription);
			return saved;
		},
		createPendingTranscription: (options) => {
			const saved = store.createPendingTranscription(options);
			hub.broadcastNextTurn("transcription-added", saved.transcription);
			return saved;
		},
		finalizeTranscription: (id, outcome) => {
			const finalized = store.finalizeTranscription(id, outcome);
			if (finalized.transcription) {
				hub.broadcastNextTurn("transcription-updated", finalized.transcription);
			}
			return finalized;
		},
		/** The window that asks takes the row from the answer. */
		updateTranscriptionText: (id, text, rawText) => {
			try {
				store.updateTranscriptionText(id, text, rawText);
				return { success: true, transcription: store.getTranscriptionById(id) };
			} catch (error) {
				const details = { id, error: errorMessage(error) };
				debugLogger.error("Failed to update transcription text", details, "audio-storage");
				return { success: false, error: errorMessage(error) };
			}
		},

		markTranscriptionsInvalid: (ids, invalid) => {
			const affected = store.markTranscriptionsInvalid(ids, invalid);
			if (affected > 0) hub.broadcastToWindows("transcriptions-invalid-marked", { ids, invalid });
			return { success: true, affected };
		},
		deleteTranscription: (id) => deleteTranscription(hub, id),
		deleteTranscriptions: (ids) => {
			const deleted = store.deleteTranscriptions(ids);
			if (deleted > 0) {
				audioStorageManager.deleteAudioOf(ids);
				hub.broadcastToWindows("transcriptions-deleted", { ids });
			}
			return { success: true, deleted };
		},
		clearTranscriptions: () => {
			const { cleared, success } = store.clearTranscriptions();
			audioStorageManager.deleteAllAudio();
			hub.broadcastNextTurn("transcriptions-cleared", { cleared });
			return { cleared, success };
		},
	} satisfies Partial<HandlersOf<typeof transcriptions>>;
};
