import { builtInCatalogue } from "#models/builtInCatalogue.ts";

/** What one place knows of a model's window, if anything. */
export type ContextSource = (modelId: string) => number | null | undefined;

/** How many tokens a model takes: the first source that knows. Nobody guesses: too high a number ends in a refused request. */
export function contextLengthOf(modelId: string, sources: readonly ContextSource[]): number | null {
	if (!modelId) return null;
	for (const lookUp of sources) {
		const tokens = lookUp(modelId);
		if (tokens) return tokens;
	}
	return null;
}

interface ScopeRow {
	model_id?: string | null;
	context_length?: number | null;
}
/** What the hosted rows say. A row without a model speaks of its provider and not of a window. */
export const syncedWindows = (rows: readonly ScopeRow[]): ReadonlyMap<string, number> =>
	new Map(
		rows.flatMap(({ model_id, context_length }): [string, number][] => {
			const id = model_id?.trim();
			return id && context_length && context_length > 0 ? [[id, context_length]] : [];
		}),
	);

const firstIn =
	(groups: readonly { models: { id: string; contextLength?: number }[] }[]): ContextSource =>
	(modelId) => {
		for (const { models } of groups) {
			const tokens = models.find(({ id }) => id === modelId)?.contextLength;
			if (tokens) return tokens;
		}
		return null;
	};
/** Models that no hosted row changes. */
export const enterpriseWindow = firstIn(builtInCatalogue.enterpriseProviders);
export const cloudTierWindow = firstIn(builtInCatalogue.orvasiCloudModels.tiers);
