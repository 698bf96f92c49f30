import type { SpeechSetup } from "#types/speechReadiness.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { DownloadStopped } from "./speechDownload.ts";
import type { WhisperManager } from "./whisperManager.ts";

export const FIRST_MODEL = "base";

/** After `npm start` from a fresh clone the speech model comes by itself. */
export class FirstModel {
	/** "ready": nobody fetches it. */
	state: Omit<SpeechSetup, "engine"> = { model: "ready", received: 0, total: 0 };

	constructor(private readonly whisper: Pick<WhisperManager, "listWhisperModels" | "downloadWhisperModel">) {}

	async fetch(): Promise<void> {
		const { models } = await this.whisper.listWhisperModels();
		if (models.some(({ downloaded }) => downloaded)) return; // whoever has another one has chosen it
		this.state = { ...this.state, model: "fetching" };
		const follow: Parameters<WhisperManager["downloadWhisperModel"]>[1] = (progress) => {
			if (progress.type !== "progress") return;
			const { downloaded_bytes: received = 0, total_bytes: total = 0 } = progress;
			this.state = { model: "fetching", received, total };
		};
		const onOffline = () => {
			this.state = { ...this.state, model: "offline" };
		};
		try {
			await this.whisper.downloadWhisperModel(FIRST_MODEL, follow, { onOffline });
			this.state = { ...this.state, model: "ready" };
		} catch (error) {
			const isStopped = error instanceof DownloadStopped; // by the user, who can go on with it
			const problem = isStopped ? undefined : errorMessage(error);
			this.state = { ...this.state, model: isStopped ? "ready" : "failed", problem };
		}
	}
}
