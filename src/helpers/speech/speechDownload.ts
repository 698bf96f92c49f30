import type { DownloadRegistry, DownloadWork } from "#helpers/catalogue/downloadRegistry.ts";
import { type Asset, fetchAsset } from "#helpers/catalogue/downloads/fetchAsset.ts";
import type { ParakeetModelInfo, WhisperModelInfo } from "#models/builtInCatalogue.ts";
import type { WhisperDownloadProgressData } from "#types/downloads.ts";
import type { CancelDownloadResult, SpeechModelResult } from "#types/engines.ts";

/** To the window that asked. */
export type TellProgress = (progress: WhisperDownloadProgressData) => void;
type Engine = "whisper" | "parakeet";

export class DownloadStopped extends Error {}

/** The downloads of one engine's models. Several run side by side; the same one twice is one. */
export class SpeechDownloads {
	constructor(
		private readonly engine: Engine,
		private readonly registry: DownloadRegistry,
	) {}

	async run(
		model: string,
		work: DownloadWork<SpeechModelResult>,
		tell: TellProgress = () => {},
	): Promise<SpeechModelResult> {
		const job = { id: `${this.engine}:${model}`, kind: "speech", modelId: model } as const;
		const guarded: typeof work = (report, signal) =>
			work(report, signal).catch((error: unknown) => {
				throw signal.aborted ? new DownloadStopped("Download interrupted by user") : error;
			});
		const result = await this.registry.runDownload(job, guarded, (received, total) => {
			const percentage = total > 0 ? Math.round((received / total) * 100) : 0;
			tell({ type: "progress", model, downloaded_bytes: received, total_bytes: total, percentage });
		});
		tell({ type: "complete", model, percentage: 100 });
		return result;
	}

	/** The one that was started last. What has arrived stays for the next time. */
	cancel(): CancelDownloadResult {
		const newest = this.registry
			.list()
			.findLast(({ id }) => id.startsWith(`${this.engine}:`) && this.registry.isRunning(id));
		return newest && this.registry.cancel(newest.id)
			? { success: true, message: "Download cancelled" }
			: { success: false, error: "No active download to cancel" };
	}
	/** Before all models are removed: one that is on its way would still come. */
	cancelAll(): Promise<void> {
		return this.registry.cancelAll(`${this.engine}:`);
	}
}

export const sizeOf = ({ expectedSizeBytes, sizeMb }: WhisperModelInfo | ParakeetModelInfo): number =>
	expectedSizeBytes ?? sizeMb * 1_000_000;

export const fetchSpeechAsset = (
	model: WhisperModelInfo | ParakeetModelInfo,
	target: Pick<Asset, "path" | "spaceFactor" | "purpose" | "sha1" | "isSizeUnpacked">,
	...task: Parameters<DownloadWork<unknown>>
): Promise<string> => {
	const { downloadUrl: url, sha256 } = model;
	return fetchAsset({ ...target, url, sha256, sizeBytes: sizeOf(model) }, ...task);
};
