import type { AudioStorageManager } from "./audioStorageManager.ts";
import type { DatabaseManager } from "./databaseManager.ts";

const EVERY_MS = 6 * 60 * 60 * 1000;

/** Deletes expired recordings now and from time to time. Answers how to stop. */
export function startAudioCleanup(
	audioStorageManager: Pick<AudioStorageManager, "cleanupExpiredAudio">,
	databaseManager: Pick<DatabaseManager, "audioRetentionDays" | "clearAudioFlags">,
): () => void {
	const sweep = () =>
		audioStorageManager.cleanupExpiredAudio(databaseManager.audioRetentionDays, databaseManager);
	sweep();
	const timer = setInterval(sweep, EVERY_MS);
	return () => clearInterval(timer);
}
