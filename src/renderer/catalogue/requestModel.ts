import type { AppBridge } from "#bridge/appBridge.ts";
import type { Outcome } from "#types/result.ts";
import { settle } from "#utils/lib/settle.ts";
import type { DownloadJobs } from "./downloadJobs.ts";

export type ModelType = "whisper" | "llm" | "parakeet";
export type ModelRequests = Pick<
	AppBridge,
	"downloadWhisperModel" | "downloadParakeetModel" | "modelDownload" | "cancelDownloadJob"
>;
type Answer = Outcome & { code?: string };

/** Under which all windows see the download. */
export const downloadJobId = (type: ModelType, modelId: string): string => `${type}:${modelId}`;

/** Asks for a model's file; answers when it is there, or why it isn't. One that is on its way already is waited for. */
export async function requestModel(
	main: ModelRequests,
	downloads: DownloadJobs,
	type: ModelType,
	modelId: string,
): Promise<Answer> {
	if (type === "whisper") return settle<Answer>(main.downloadWhisperModel(modelId));
	if (type === "parakeet") return settle<Answer>(main.downloadParakeetModel(modelId));
	const answer = await settle<Answer>(main.modelDownload(modelId));
	if (answer.code !== "DOWNLOAD_IN_PROGRESS") return answer;
	await downloads.whenEnded(downloadJobId(type, modelId));
	return requestModel(main, downloads, type, modelId);
}
