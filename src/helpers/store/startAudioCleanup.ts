import type { RecordingChanges } from "#helpers/transcript/recordingChanges.ts";
import type { DatabaseManager } from "./databaseManager.ts";

const EVERY_MS = 6 * 60 * 60 * 1000;

/** Deletes expired recordings now and from time to time. Answers how to stop. */
export function startAudioCleanup(
	recordingChanges: Pick<RecordingChanges, "deleteExpiredAudio">,
	databaseManager: Pick<DatabaseManager, "audioRetentionDays">,
): () => void {
	const sweep = () => recordingChanges.deleteExpiredAudio(databaseManager.audioRetentionDays);
	sweep();
	const timer = setInterval(sweep, EVERY_MS);
	return () => clearInterval(timer);
}
