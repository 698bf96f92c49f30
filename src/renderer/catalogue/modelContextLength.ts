import { builtInCatalogue } from "#models/builtInCatalogue.ts";
import { getCloudModel } from "#utils/catalogue/cloudModels.ts";
import { cloudTierWindow, contextLengthOf, syncedWindows } from "#utils/catalogue/contextLength.ts";
import { LOCAL_FALLBACK_CONTEXT_TOKENS } from "#utils/reasoning/contextBudget.ts";

let synced = syncedWindows([]);

/** The rows replace all earlier ones: a correction that the server withdraws no longer counts. */
export const hydrateCloudContextLengths = (rows: Parameters<typeof syncedWindows>[0]): void => {
	synced = syncedWindows(rows);
};

const localModels = builtInCatalogue.localProviders.flatMap(({ models }) => models);
const declaredWindow = (modelId: string): number | undefined => {
	const model = localModels.find(({ id }) => id === modelId);
	return model && (model.contextLength || LOCAL_FALLBACK_CONTEXT_TOKENS);
};

/**
 * How many tokens a model takes; null when nobody knows. For a local model that is what it declares: what it is run with
 * on this computer, only the main process can say.
 */
export const getModelContextLength = (modelId: string): number | null =>
	contextLengthOf(modelId, [
		(id) => synced.get(id),
		declaredWindow,
		(id) => getCloudModel(id)?.contextLength,
		cloudTierWindow,
	]);
