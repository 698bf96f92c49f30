import { findProvider, PROVIDERS } from "#config/providers.ts";
import { builtInCatalogue, type TranscriptionModelDefinition } from "#models/builtInCatalogue.ts";

const modelsOf = (provider: string): TranscriptionModelDefinition[] =>
	builtInCatalogue.transcriptionProviders.find(({ id }) => id === provider)?.models ?? [];

/** Whether its provider has switched it off. */
export const hasEnded = ({ endsOn }: { endsOn?: string }, now = new Date()): boolean =>
	endsOn !== undefined && endsOn <= now.toISOString().slice(0, 10);

/**
 * The chosen model, if the provider has it: it may be left from another one. A model that has ended gives way to the
 * default, and that to the catalogue's first one that is left.
 */
export function speechModel(provider: string, chosen = "", now = new Date()): string {
	const { fits, defaultModel } = findProvider(provider)?.speech ?? {
		...PROVIDERS.openai.speech,
		fits: undefined,
	};
	const [ended, left] = [[], []] as [string[], string[]];
	for (const model of modelsOf(provider)) (hasEnded(model, now) ? ended : left).push(model.id);
	const wanted = [fits?.test(chosen.trim()) ? chosen.trim() : defaultModel, defaultModel, ...left];
	return wanted.find((id) => !ended.includes(id)) ?? defaultModel;
}

/** What was chosen, or what hears in its place since it has ended. */
export const lastingModel = (provider: string, chosen: string): string =>
	modelsOf(provider).some((model) => model.id === chosen && hasEnded(model)) ? speechModel(provider) : chosen;

const findOpenAi = (model: string) => modelsOf("openai").find(({ id }) => id === model);
/** Whether it also hears while somebody speaks. */
export const isLiveModel = (model: string): boolean => findOpenAi(model)?.streaming === true;
/** What OpenAI calls the chosen one in a session for live sound. */
export function liveModel(chosen: string | undefined): string {
	const model = speechModel("openai", chosen);
	return findOpenAi(model)?.liveId ?? model;
}

/** In tokens. Whoever speaks for longer isn't written down to the end. */
export const longestAnswer = (model: string): number =>
	model.startsWith("gpt-4o") ? 2000 : Number.POSITIVE_INFINITY;
