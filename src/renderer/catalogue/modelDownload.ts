export type ModelType = "whisper" | "llm" | "parakeet";

export interface DownloadProgress {
	/** 0 to 100. */
	percentage: number;
	downloadedBytes: number;
	/** 0: unknown. */
	totalBytes: number;
	/** Megabytes a second. */
	speed?: number;
	/** Seconds. */
	eta?: number;
}
