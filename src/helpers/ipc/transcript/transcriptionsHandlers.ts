/*
 * Serves requests for transcription rows. Reads are the store's own functions, taken off their
 * object, so they must work without the store as their `this`. Creating and changing goes to the
 * store first and is then announced through recordingChanges, while the deletions are handed to
 * recordingChanges whole.
 */
import type { transcriptions } from "#bridge/contract/transcriptions.ts";
import type { HandlersOf } from "#bridge/define.ts";
import type { DatabaseManager } from "#helpers/store/databaseManager.ts";
import type { RecordingChanges } from "#helpers/transcript/recordingChanges.ts";

export interface TranscriptionsNeeds {
	databaseManager: DatabaseManager;
	recordingChanges: RecordingChanges;
}

/** Recordings as rows. Their sound, their groups and their transcription have handlers of their own. */
export const transcriptionsHandlers = ({ databaseManager: store, recordingChanges }: TranscriptionsNeeds) =>
	({
		getTranscriptions: store.getTranscriptions,
		tieTranscriptionToNote: store.tieTranscriptionToNote,
		getTranscriptionById: store.getTranscriptionById,
		hasLocalData: store.hasLocalData,

		saveTranscription: (text, rawText, options) => {
			const saved = store.saveTranscription(text, rawText, options);
			recordingChanges.added(saved.transcription);
			return saved;
		},
		createPendingTranscription: (options) => {
			const saved = store.createPendingTranscription(options);
			// The pending row is already announced as added, so finalizing it later is announced
			// as a change and not as a second addition.
			recordingChanges.added(saved.transcription);
			return saved;
		},
		finalizeTranscription: (id, outcome) => {
			const finalized = store.finalizeTranscription(id, outcome);
			// Goes by the row and not by a success flag: without a row there is nothing to
			// announce, and the store's answer is returned as it is.
			if (finalized.transcription) recordingChanges.changed(finalized.transcription);
			return finalized;
		},

		markTranscriptionsInvalid: (ids, invalid) => {
			const affected = store.markTranscriptionsInvalid(ids, invalid);
			// Once at least one row changed, the full list of ids is announced, not just those
			// affected. With none changed the answer is a success with 0.
			if (affected > 0) recordingChanges.markedInvalid(ids, invalid);
			return { success: true, affected };
		},
		deleteTranscription: (id) => recordingChanges.deleteTranscription(id),
		deleteTranscriptions: (ids) => ({
			success: true,
			deleted: recordingChanges.deleteTranscriptions(ids),
		}),
		clearTranscriptions: () => recordingChanges.clearTranscriptions(),
	}) satisfies Partial<HandlersOf<typeof transcriptions>>;
