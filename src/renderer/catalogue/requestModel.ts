import type { AppBridge } from "#bridge/appBridge.ts";
import type { Outcome } from "#types/result.ts";
import { settle } from "#utils/lib/settle.ts";

export type ModelType = "whisper" | "llm" | "parakeet";
export type ModelRequests = Pick<
	AppBridge,
	"downloadWhisperModel" | "downloadParakeetModel" | "modelDownload" | "cancelDownloadJob"
>;
type Answer = Outcome & { code?: string };

/** Under which all windows see the download. */
export const downloadJobId = (type: ModelType, modelId: string): string => `${type}:${modelId}`;

/** Asks for a model's file; answers when it is there, or why it isn't. What is on its way already is waited for. */
export function requestModel(main: ModelRequests, type: ModelType, modelId: string): Promise<Answer> {
	const member = {
		whisper: "downloadWhisperModel",
		parakeet: "downloadParakeetModel",
		llm: "modelDownload",
	} as const;
	return settle<Answer>(main[member[type]](modelId));
}
