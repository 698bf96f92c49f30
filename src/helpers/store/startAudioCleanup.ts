import type { RecordingChanges } from "#helpers/transcript/recordingChanges.ts";
import type { DatabaseManager } from "./databaseManager.ts";

const EVERY_MS = 6 * 60 * 60 * 1000;
/** By then a computer that starts with a wrong clock has fetched the time: nothing brings back what is deleted. */
const FIRST_MS = 10 * 60 * 1000;

/**
 * Deletes expired recordings from time to time. Answers how to stop, which deletes them as well: many use the application
 * for a few minutes only.
 */
export function startAudioCleanup(
	recordingChanges: Pick<RecordingChanges, "deleteExpiredAudio">,
	databaseManager: Pick<DatabaseManager, "audioRetentionDays">,
): () => void {
	const sweep = () => recordingChanges.deleteExpiredAudio(databaseManager.audioRetentionDays);
	const first = setTimeout(sweep, FIRST_MS);
	const timer = setInterval(sweep, EVERY_MS);
	return () => {
		clearTimeout(first);
		clearInterval(timer);
		sweep();
	};
}
