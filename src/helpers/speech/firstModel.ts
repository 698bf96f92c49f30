import type { DatabaseManager } from "#helpers/store/databaseManager.ts";
import type { ModelDownload } from "#types/speechReadiness.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { whoHears } from "#utils/speech/whoHears.ts";
import { DownloadStopped } from "./speechDownload.ts";
import type { WhisperManager } from "./whisperManager.ts";

export const FIRST_MODEL = "base";

/** In the store once there has been a speech model: whoever has removed it since wants none. */
const HAS_COME = "first_speech_model_came";

export interface FirstModelNeeds {
	whisperManager: Pick<WhisperManager, "listWhisperModels" | "downloadWhisperModel">;
	databaseManager: Pick<DatabaseManager, "getAppMeta" | "setAppMeta" | "getKeptSettings">;
}
/** After `npm start` from a fresh clone the speech model comes by itself. */
export class FirstModel {
	/** Why it doesn't come. */
	trouble: ModelDownload | null = null;

	constructor(private readonly needs: FirstModelNeeds) {}

	async fetch(): Promise<void> {
		const { whisperManager, databaseManager } = this.needs;
		const { models } = await whisperManager.listWhisperModels();
		if (models.some(({ downloaded }) => downloaded)) return databaseManager.setAppMeta(HAS_COME, 1);
		const { route, model } = whoHears(databaseManager.getKeptSettings());
		if (route !== "whisper" || model !== FIRST_MODEL || databaseManager.getAppMeta(HAS_COME)) return;
		const onOffline = () => {
			this.trouble = { state: "offline" };
		};
		const onProgress = () => {
			this.trouble = null;
		};
		try {
			await whisperManager.downloadWhisperModel(FIRST_MODEL, onProgress, { onOffline });
			databaseManager.setAppMeta(HAS_COME, 1);
		} catch (error) {
			const isStopped = error instanceof DownloadStopped; // by the user, who can go on with it
			this.trouble = isStopped ? null : { state: "failed", problem: errorMessage(error) };
		}
	}
}
