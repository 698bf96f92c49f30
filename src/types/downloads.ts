export type DownloadJobKind = "speech" | "language" | "diarization" | "embedding" | "accelerator";
export type DownloadJobStatus = "queued" | "downloading" | "completed" | "failed" | "cancelled";

/** A download as every window sees it. */
export interface DownloadJob {
	id: string;
	kind: DownloadJobKind;
	modelId: string | null;
	status: DownloadJobStatus;
	/** Goes down when a download starts over. */
	receivedBytes: number;
	/** null: not known yet. */
	totalBytes: number | null;
	error: string | null;
	/** Epoch milliseconds. */
	startedAt: number;
}

/** Of a speech model; only the window that asked hears of it. */
interface SpeechDownloadProgress {
	type: "progress" | "installing" | "complete" | "error";
	model: string;
	/** 0 to 100. */
	percentage?: number;
	downloaded_bytes?: number;
	total_bytes?: number;
	error?: string;
	code?: string;
}
export type WhisperDownloadProgressData = SpeechDownloadProgress;
export type ParakeetDownloadProgressData = SpeechDownloadProgress;

export interface LLMDownloadProgressEvent {
	modelId: string;
	/** Per cent, 0 while the size is unknown. */
	progress: number;
	downloadedSize: number;
	totalSize: number;
}
export interface CudaDownloadProgress {
	downloadedBytes: number;
	totalBytes: number;
	percentage: number;
}
export interface LlamaVulkanDownloadProgress {
	downloaded: number;
	total: number;
	percentage: number;
}
