import { useEffect, useEffectEvent } from "react";
import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { useToast } from "#renderer/ui/toasts/ToastProvider.tsx";
import { describeDownloadError } from "#utils/catalogue/describeDownloadError.ts";
import type { DownloadProgress } from "#utils/catalogue/downloadProgress.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { createModelDownload } from "./modelDownload.ts";
import type { ModelType } from "./requestModel.ts";
import { downloadJobs, useDownloadJobs } from "./useDownloadJobs.ts";

/** One for the whole window, so that a download is still known to a screen that has gone and come back. */
const kinds = {
	whisper: createModelDownload(bridge, downloadJobs, "whisper"),
	parakeet: createModelDownload(bridge, downloadJobs, "parakeet"),
	llm: createModelDownload(bridge, downloadJobs, "llm"),
};
/** Sent within a window that has removed all models. */
export const MODELS_CLEARED = "orvasi-models-cleared";

interface ModelDownloadOptions {
	modelType: ModelType;
	/** A download of this kind has ended, well or not: what is on disk may have changed. */
	onDownloadComplete?: () => unknown;
	onModelsCleared?: () => unknown;
}
const hooks = "hooks.modelDownload";

/** Downloads and deletes the models of one kind, and knows how far their downloads are, whoever began them. */
export function useModelDownload({ modelType, ...callbacks }: ModelDownloadOptions) {
	const { t } = useTranslation();
	const { toast } = useToast();
	const model = kinds[modelType];
	const { requested, ended, cancelling, failure } = useStore(model.store);
	const running = useDownloadJobs().filter(({ id }) => id.startsWith(`${modelType}:`));

	const tellEnded = useEffectEvent(() => callbacks.onDownloadComplete?.());
	const tellCleared = useEffectEvent(() => callbacks.onModelsCleared?.());
	useEffect(() => model.onEnded(() => tellEnded()), [model]);
	useEffect(() => {
		const listen = () => void tellCleared();
		window.addEventListener(MODELS_CLEARED, listen);
		return () => window.removeEventListener(MODELS_CLEARED, listen);
	}, []);

	const downloadingModel = requested ?? running[0]?.modelId ?? null;
	const job = running.find(({ modelId }) => modelId === downloadingModel);
	const { receivedBytes = 0, totalBytes } = job ?? {};
	const downloadProgress: DownloadProgress = {
		percentage: totalBytes ? (receivedBytes / totalBytes) * 100 : 0,
		downloadedBytes: receivedBytes,
		totalBytes: totalBytes ?? 0,
	};
	const errorText =
		failure &&
		(failure.of === "deletion"
			? t(`${hooks}.deleteFailed.description`, { error: failure.error })
			: describeDownloadError(t, failure.error, failure.code));

	const say = (text: "downloadInProgress" | "downloadCancelled") =>
		toast({ title: t(`${hooks}.${text}.title`), description: t(`${hooks}.${text}.description`) });
	return {
		downloadingModel,
		downloadProgress,
		/** Of the last one that failed; `errorOf` tells which. */
		downloadError: errorText,
		errorOf: (modelId: string) => (failure?.modelId === modelId && errorText) || undefined,
		isDownloading: downloadingModel !== null,
		isDownloadingModel: (modelId: string): boolean =>
			modelId === requested || ended.includes(modelId) || running.some((other) => other.modelId === modelId),
		/** The file has arrived and is being unpacked. */
		isInstalling: modelType === "parakeet" && Boolean(totalBytes && receivedBytes >= totalBytes),
		isCancelling: cancelling !== null,

		/** @param begin called unless it is refused; what it answers is called when the model is there, even if the screen has gone */
		downloadModel: async (modelId: string, begin?: () => () => void): Promise<void> => {
			if (requested) say("downloadInProgress");
			else await model.download(modelId, begin?.());
		},
		/** Answers whether it is gone. */
		deleteModel: async (modelId: string, onDone?: () => unknown): Promise<boolean> => {
			const { success, freed_mb: sizeMb } = await model.remove(modelId);
			if (success) {
				const text = sizeMb === undefined ? "description" : "descriptionWithSpace";
				toast({
					title: t(`${hooks}.modelDeleted.title`),
					description: t(`${hooks}.modelDeleted.${text}`, { sizeMb }),
				});
			}
			await onDone?.();
			return success;
		},
		cancelDownload: async (modelId = downloadingModel): Promise<void> => {
			if (!modelId || cancelling) return;
			try {
				await model.cancel(modelId);
				say("downloadCancelled");
			} catch (error) {
				logger.error("Failed to cancel download", { error: errorMessage(error) }, "models");
			}
		},
	};
}
