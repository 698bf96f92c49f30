import type { ModelDownload } from "#types/speechReadiness.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { DownloadStopped } from "./speechDownload.ts";
import type { WhisperManager } from "./whisperManager.ts";

export const FIRST_MODEL = "base";

/** After `npm start` from a fresh clone the speech model comes by itself. */
export class FirstModel {
	/** Why it doesn't come. */
	trouble: ModelDownload | null = null;

	constructor(private readonly whisper: Pick<WhisperManager, "listWhisperModels" | "downloadWhisperModel">) {}

	async fetch(): Promise<void> {
		const { models } = await this.whisper.listWhisperModels();
		if (models.some(({ downloaded }) => downloaded)) return; // whoever has another one has chosen it
		const onOffline = () => {
			this.trouble = { state: "offline" };
		};
		const onProgress = () => {
			this.trouble = null;
		};
		try {
			await this.whisper.downloadWhisperModel(FIRST_MODEL, onProgress, { onOffline });
		} catch (error) {
			const isStopped = error instanceof DownloadStopped; // by the user, who can go on with it
			this.trouble = isStopped ? null : { state: "failed", problem: errorMessage(error) };
		}
	}
}
