import type { DownloadJob } from "#types/downloads.ts";

/** Every download of models and engines that runs. None can be started yet. */
export class DownloadRegistry {
	list(): DownloadJob[] {
		return [];
	}
}
