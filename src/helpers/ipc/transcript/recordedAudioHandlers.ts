/*
 * Answers requests about the sound of recordings by joining three services. The audio store reads
 * and writes the files, the database gives a recording's timestamp and keeps the retention period,
 * and recordingChanges deletes sound and is told when some was stored. A save looks up the
 * timestamp, writes, and then announces, so a write that did not succeed announces nothing.
 */
import type { keys } from "#bridge/contract/keys.ts";
import type { transcriptions } from "#bridge/contract/transcriptions.ts";
import type { HandlersOf } from "#bridge/define.ts";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import type { AudioStorageManager } from "#helpers/store/audioStorageManager.ts";
import type { DatabaseManager } from "#helpers/store/databaseManager.ts";
import type { RecordingChanges } from "#helpers/transcript/recordingChanges.ts";
import type { ShellSystem } from "#types/shell.ts";
import type { AudioMetadata } from "#types/storeResults.ts";
import { attempt } from "#utils/lib/attempt.ts";

export interface RecordedAudioNeeds {
	databaseManager: DatabaseManager;
	audioStorageManager: AudioStorageManager;
	recordingChanges: RecordingChanges;
	system: Pick<ShellSystem, "reveal">;
}

/** The sound of recordings, and how long it is kept. */
export const recordedAudioHandlers = (hub: RecordedAudioNeeds) => {
	const { databaseManager: store, audioStorageManager: audio, recordingChanges } = hub;

	// Undefined for an id without a row; the save goes ahead all the same and passes that on.
	const timeOf = (id: number) => store.getTranscriptionById(id)?.timestamp;
	// Hands the save's result back unchanged, so both ways of saving can wrap their call in it.
	const announce = <T extends { success: boolean }>(
		saved: T,
		id: number,
		metadata: AudioMetadata | undefined,
	): T => {
		if (saved.success) recordingChanges.audioStored(id, metadata);
		return saved;
	};

	return {
		saveTranscriptionAudio: (id, bytes, metadata) =>
			announce(audio.saveAudio(id, bytes, timeOf(id)), id, metadata),
		saveTranscriptionAudioFromPath: async (id, sourcePath, metadata) =>
			announce(await audio.saveAudioFromFile(id, sourcePath, timeOf(id)), id, metadata),

		getAudioPath: (id) => audio.getAudioPath(id),
		getAudioBuffer: (id) => audio.getAudioBuffer(id),
		// No buffer means a bare failure. A buffer whose type is unknown is answered as
		// audio/webm.
		getAudioPlayback: (id) => {
			const buffer = audio.getAudioBuffer(id);
			return buffer
				? { success: true, mime: audio.getAudioMime(id) ?? "audio/webm", buffer }
				: { success: false };
		},
		showAudioInFolder: async (id) => {
			const path = audio.getAudioPath(id);
			// A recording without a path is answered before attempt, so it does not count as a
			// failed reveal.
			if (!path) return { success: false };
			return attempt(
				debugLogger,
				{ failure: "Failed to show a recording", scope: "audio-storage" },
				async () => {
					await hub.system.reveal(path);
					return { success: true };
				},
			);
		},
		getAudioStorageUsage: () => audio.getStorageUsage(),

		deleteTranscriptionAudio: (id) => recordingChanges.deleteAudio(id),
		countExpiredAudio: (days) => recordingChanges.countExpiredAudio(days),
		deleteAllAudio: () => recordingChanges.deleteAllAudio(),
		syncAudioRetention: (days) =>
			attempt(debugLogger, { failure: "Failed to sync audio retention", scope: "audio-storage" }, () => {
				// Has to be read before the setter runs, or the comparison below would have no
				// former value.
				const before = store.audioRetentionDays;
				const retentionDays = store.setAudioRetentionDays(days);
				// Compares the period the store returned, which need not be the one asked for.
				// Going from 30 to 7 deletes with 7; going from 7 to 30, or staying at 7, deletes
				// nothing here.
				if (retentionDays < before) recordingChanges.deleteExpiredAudio(retentionDays); // windows also tell it at each start
				return { success: true as const, retentionDays };
			}),
	} satisfies Partial<HandlersOf<typeof transcriptions> & HandlersOf<typeof keys>>;
};
