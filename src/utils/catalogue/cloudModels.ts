import { builtInCatalogue, type CloudModelDefinition } from "#models/builtInCatalogue.ts";

const { cloudProviders, enterpriseProviders } = builtInCatalogue;

/** What was built in of a model, whoever or one provider offers it; hosted rows never change how it is spoken to. */
export const getCloudModel = (modelId: string, provider?: string): CloudModelDefinition | undefined =>
	[...cloudProviders, ...enterpriseProviders]
		.filter(({ id }) => !provider || id === provider)
		.flatMap(({ models }) => models)
		.find(({ id }) => id === modelId);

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
