import { builtInCatalogue, type CloudModelDefinition } from "#models/builtInCatalogue.ts";
import { hasEnded } from "#utils/speech/speechModel.ts";

const { cloudProviders, enterpriseProviders } = builtInCatalogue;

/** What was built in of a model, whoever or one provider offers it; hosted rows never change how it is spoken to. */
export const getCloudModel = (modelId: string, provider?: string): CloudModelDefinition | undefined =>
	[...cloudProviders, ...enterpriseProviders]
		.filter(({ id }) => !provider || id === provider)
		.flatMap(({ models }) => models)
		.find(({ id }) => id === modelId);

/** What was chosen, or what reads in its place since its provider has switched it off. */
export function lastingModel(provider: string, chosen: string): string {
	const model = getCloudModel(chosen, provider);
	return model?.successor && hasEnded(model) ? lastingModel(provider, model.successor) : chosen;
}

/**
 * How long an answer may be, in tokens. Thoughts count, where a model can't do without, and a limit that isn't reached costs
 * nothing but at Groq.
 */
export function answerLimitOf(provider: string, model: string): number {
	const isFree = ["openai", "gemini"].includes(provider);
	const thinks = provider !== "groq" && getCloudModel(model, provider)?.leastThinking !== undefined;
	return isFree || thinks ? 16_384 : 4096;
}

interface OpenAiApiConfig {
	/** The field of a request that limits its answer. */
	tokenParam: NonNullable<CloudModelDefinition["tokenParam"]>;
	supportsTemperature: boolean;
}
/** What a model accepts in a request of OpenAI's form: as the catalogue says, else by its name. */
export function getOpenAiApiConfig(modelId: string): OpenAiApiConfig {
	const { tokenParam, supportsTemperature = true } = getCloudModel(modelId) ?? {};
	if (tokenParam) return { tokenParam, supportsTemperature };
	if (/^gpt-(3|4o|4-|4$)/.test(modelId)) return { tokenParam: "max_tokens", supportsTemperature: true };
	return { tokenParam: "max_completion_tokens", supportsTemperature: modelId.startsWith("gpt-4.1") };
}
