/*
 * Stands between whoever writes recordings and the three places that must agree: the database
 * rows, the sound files and the open windows. Methods that announce are told of a write that has
 * happened; those that delete do it themselves, in database and sound folder, and then announce
 * it. Expiry and deleting all sound share a last step, which removes dictations that have no sound
 * left and that nobody sees. The class keeps no state of its own beyond the managers it is given.
 */
import { debugLogger } from "#helpers/app/debugLogger.ts";
import type { AudioStorageManager } from "#helpers/store/audioStorageManager.ts";
import type { DatabaseManager } from "#helpers/store/databaseManager.ts";
import type { Broadcasting } from "#helpers/windows/broadcast.ts";
import type { TranscriptionGroup, TranscriptionItem } from "#types/store.ts";
import type { AudioMetadata } from "#types/storeResults.ts";
import { attempt } from "#utils/lib/attempt.ts";
import { clampAudioRetentionDays } from "#utils/store/clampAudioRetentionDays.ts";

interface RecordingChangesNeeds extends Broadcasting {
	databaseManager: Pick<
		DatabaseManager,
		| "getTranscriptionById"
		| "listUnheardRecordings"
		| "updateTranscriptionAudio"
		| "clearAudioFlags"
		| "clearAudioFlagsExcept"
		| "deleteTranscription"
		| "deleteTranscriptions"
		| "clearTranscriptions"
		| "deleteGroup"
		| "findUnseenDictations"
		| "emptyLog"
	>;
	audioStorageManager: Pick<
		AudioStorageManager,
		"cleanupExpiredAudio" | "countExpired" | "deleteAudio" | "deleteAudioOf" | "deleteAllAudio" | "storedIds"
	>;
}

/**
 * What follows a written recording or group of recordings, whoever wrote it: windows hear of it, rows and sound files stay
 * in step. One row is announced after the writer's answer, a list of them before it.
 */
export class RecordingChanges {
	constructor(private readonly hub: RecordingChangesNeeds) {}

	added(recording: TranscriptionItem): void {
		this.hub.broadcastNextTurn("transcription-added", recording);
	}
	changed(recording: TranscriptionItem): void {
		this.hub.broadcastNextTurn("transcription-updated", recording);
	}
	markedInvalid(ids: number[], invalid: boolean): void {
		this.hub.broadcastToWindows("transcriptions-invalid-marked", { ids, invalid });
	}
	assignedToGroup(ids: number[], groupId: number | null): void {
		this.hub.broadcastToWindows("transcriptions-assigned-to-group", { ids, groupId });
	}

	groupAdded(group: TranscriptionGroup): void {
		this.hub.broadcastNextTurn("transcription-group-created", group);
	}
	groupChanged(group: TranscriptionGroup): void {
		this.hub.broadcastNextTurn("transcription-group-updated", group);
	}
	groupClosed(group: TranscriptionGroup): void {
		this.hub.broadcastNextTurn("transcription-group-closed", group);
	}
	/** Its recordings stay. */
	deleteGroup(id: number) {
		const deleted = this.hub.databaseManager.deleteGroup(id);
		// A group that couldn't be deleted isn't announced, so windows go on showing it.
		if (deleted.success) this.hub.broadcastNextTurn("transcription-group-deleted", { id });
		return deleted;
	}

	/** What the metadata doesn't say is cleared: it described other sound. */
	audioStored(id: number, metadata?: AudioMetadata): void {
		const { databaseManager: store } = this.hub;
		// A duration of 0 or an empty name is stored as null, just like one that is missing.
		store.updateTranscriptionAudio(id, {
			hasAudio: true,
			audioDurationMs: metadata?.durationMs || null,
			provider: metadata?.provider || null,
			model: metadata?.model || null,
		});
		// Read again after the update, so windows get the row with its new flag; a row that has
		// gone meanwhile is not announced.
		const recording = store.getTranscriptionById(id);
		if (recording) this.hub.broadcastToWindows("transcription-updated", recording);
	}
	deleteAudio(id: number): { success: boolean } {
		const deleted = this.hub.audioStorageManager.deleteAudio(id);
		// The flag falls once the file is gone. If that fails, the row still says that it has
		// sound.
		if (deleted.success) this.hub.databaseManager.updateTranscriptionAudio(id, { hasAudio: false });
		return deleted;
	}
	deleteExpiredAudio(days: number): void {
		const { databaseManager: store, audioStorageManager: audio } = this.hub;
		// The storage picks the files that have expired and comes back through these two
		// callbacks: one names the recordings still waiting for their words, the other clears the
		// flags of those that lost their sound. Wrapping the second lets windows hear of each such
		// row.
		audio.cleanupExpiredAudio(days, {
			listUnheardRecordings: () => store.listUnheardRecordings(),
			clearAudioFlags: (ids) => {
				const cleared = store.clearAudioFlags(ids);
				for (const id of ids ?? []) {
					const silent = store.getTranscriptionById(Number(id));
					if (silent) this.changed(silent);
				}
				return cleared;
			},
		});
		// Comes after the files are gone, since it looks at which sound is still stored.
		this._deleteUnseen(clampAudioRetentionDays(days));
	}
	/** Nobody could delete them by hand. Whatever still waits for its words does so. */
	private _deleteUnseen(days?: number): void {
		const { databaseManager: store, audioStorageManager: audio } = this.hub;
		attempt(debugLogger, { failure: "Failed to delete old dictations", scope: "audio-storage" }, () => {
			// A dictation stays if its sound is on the disk or its words are still to come.
			// Without days, as after deleting all sound, no age is handed over.
			const kept = [...audio.storedIds(), ...store.listUnheardRecordings()];
			if (this.deleteTranscriptions(store.findUnseenDictations(kept, days)) > 0) store.emptyLog();
		});
	}
	countExpiredAudio(days: number): number {
		return this.hub.audioStorageManager.countExpired(days, this.hub.databaseManager);
	}
	deleteAllAudio(): { deleted: number } {
		const { databaseManager: store, audioStorageManager: audio } = this.hub;
		const result = audio.deleteAllAudio();
		const label = { failure: "Failed to clear audio flags after delete-all", scope: "audio-storage" };
		attempt(debugLogger, label, () => {
			// The folder is looked at after the deletion: a recording whose file is still there
			// keeps its flag.
			for (const silent of store.clearAudioFlagsExcept(audio.storedIds())) this.changed(silent);
		});
		this._deleteUnseen();
		return result;
	}

	/** The row goes first: sound without a row expires, a row without its sound would be a loss. */
	deleteTranscription(id: number): { success: boolean; id: number } {
		const deleted = this.hub.databaseManager.deleteTranscription(id);
		this.hub.audioStorageManager.deleteAudio(id);
		if (deleted.success) this.hub.broadcastNextTurn("transcription-deleted", { id });
		return deleted;
	}
	/** Answers how many were there. */
	deleteTranscriptions(ids: number[]): number {
		const deleted = this.hub.databaseManager.deleteTranscriptions(ids);
		if (deleted > 0) {
			// All ids that were asked for are handed on, even if fewer rows were there: of [1, 2,
			// 3] with 2 long gone, the answer is 2 and windows hear all three. If no row was
			// deleted, neither files nor windows are touched.
			this.hub.audioStorageManager.deleteAudioOf(ids);
			this.hub.broadcastToWindows("transcriptions-deleted", { ids });
		}
		return deleted;
	}
	clearTranscriptions(): { success: boolean; cleared: number } {
		const { cleared, success } = this.hub.databaseManager.clearTranscriptions();
		this.hub.audioStorageManager.deleteAllAudio();
		this.hub.broadcastNextTurn("transcriptions-cleared", { cleared });
		return { cleared, success };
	}
}
