import { ENTERPRISE_PROVIDERS } from "#config/providers.ts";

/** For models that no catalogue names any more, by parts of their ids. The first line that matches wins. */
const PROVIDER_BY_NAME: readonly [provider: string, ids: RegExp][] = [
	["anthropic", /claude/],
	["gemini", /^(?!.*gemma).*gemini/],
	["openai", /^(?!.*gpt-oss).*gpt-[45]/],
	["openrouter", /openrouter\//],
	[
		"groq",
		/qwen\/|openai\/|llama-3\.1-8b-instant|llama-3\.3-|meta-llama\/llama-4-|groq\/compound|moonshotai\/kimi-k2-/,
	],
	["local", /qwen|llama|mistral|gpt-oss-20b-mxfp4/],
];

/**
 * Who serves a model. A model of nobody known stays on this computer if the user's choice is to stay there.
 * @param chosen the provider that the user has chosen
 * @param listed the one under which the catalogue has the model
 */
export function providerOfModel(modelId: string, chosen: string, listed?: string): string {
	if (chosen === "custom" || ENTERPRISE_PROVIDERS.includes(chosen)) return chosen;
	const byName = () => PROVIDER_BY_NAME.find(([, ids]) => ids.test(modelId))?.[0];
	return listed ?? byName() ?? (chosen === "local" ? "local" : "openai");
}
