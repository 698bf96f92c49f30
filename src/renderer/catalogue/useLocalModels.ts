/*
 * Gives a component the language models on disk, with loading, error and progress state of its
 * own. The list is read on mount and again after a download or deletion that succeeds, while
 * progress events arrive separately and are kept by model id.
 */
import { useCallback, useEffect, useState } from "react";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import type { LLMDownloadProgressEvent } from "#types/downloads.ts";
import type { Outcome } from "#types/result.ts";
import type { ModelWithStatus } from "#utils/catalogue/catalogueRecords.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { settle } from "#utils/lib/settle.ts";

/** The language models of this computer. */
export function useLocalModels() {
	const [models, setModels] = useState<ModelWithStatus[]>([]);
	const [isLoading, setIsLoading] = useState(true);
	const [error, setError] = useState<string | null>(null);
	const [progress, setProgress] = useState<Record<string, LLMDownloadProgressEvent>>({});

	const load = useCallback(
		() =>
			bridge
				.modelGetAll()
				.then(setModels, (failure: unknown) => {
					// Handled here, so the promise of load still resolves and the models listed
					// earlier stay.
					logger.error("Failed to load models", { error: errorMessage(failure) }, "models");
					setError("Failed to load models");
				})
				.finally(() => setIsLoading(false)),
		[],
	);
	useEffect(() => {
		void load();
		// What the bridge returns serves as the effect's cleanup. Entries are replaced but not
		// removed, so the last news of a finished download stays readable.
		return bridge.onModelDownloadProgress((_event, news) =>
			setProgress((known) => ({ ...known, [news.modelId]: news })),
		);
	}, [load]);

	const modelsByProvider: Record<string, ModelWithStatus[]> = {};
	// "abc-7b" goes under "abc", an id without a hyphen forms its own group, and one that begins
	// with a hyphen goes under "other".
	for (const model of models) (modelsByProvider[model.id.split("-")[0] || "other"] ??= []).push(model);

	const change = async (work: Promise<Outcome>, failure: string) => {
		const answer = await settle(work);
		if (answer.success) {
			setIsLoading(true);
			setError(null);
			// The caller waits for the new list too. If only that reading fails, the change still
			// counts as done and just the error text is set.
			return load();
		}
		const text = `${failure}: ${answer.error}`;
		setError(text);
		throw new Error(text);
	};
	return {
		models,
		/** By the first part of their ids. */
		modelsByProvider,
		isLoading,
		error,
		downloadModel: (modelId: string) => change(bridge.modelDownload(modelId), "Failed to download model"),
		deleteModel: (modelId: string) => change(bridge.modelDelete(modelId), "Failed to delete model"),
		getModelProgress: (modelId: string) => progress[modelId],
		isRuntimeAvailable: () => bridge.modelCheckRuntime().catch(() => false as const),
	};
}
