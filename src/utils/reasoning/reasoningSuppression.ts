import type { ReasoningConfig } from "#types/reasoning.ts";
import { getCloudModel } from "#utils/catalogue/cloudModels.ts";

/** The three ways in which servers are asked not to think. A wrong one is ignored, and the model thinks anyway. */
type ReasoningDialect = "openrouter" | "ollama" | "openai";
interface DialectOptions {
	/** "openai-compatible": the server in the user's network isn't one of Ollama's kind. */
	remoteReasoningType?: string | null;
}

const templateSwitch = { chat_template_kwargs: { enable_thinking: false } };
const FIELDS: Record<ReasoningDialect, object> = {
	// "exclude" keeps thoughts out of the answer where a model thinks in spite of "none".
	openrouter: { reasoning: { effort: "none", exclude: true } },
	ollama: { think: false, ...templateSwitch },
	openai: { reasoning_effort: "none", ...templateSwitch },
};
const SUPPRESSION_KEYS = new Set(Object.values(FIELDS).flatMap((fields) => Object.keys(fields)));

export function resolveReasoningDialect(
	provider: string | null | undefined,
	{ remoteReasoningType }: DialectOptions = {},
): ReasoningDialect {
	const id = String(provider ?? "").toLowerCase();
	if (id === "openrouter") return "openrouter";
	const isOllama = id === "local" || (id === "lan" && remoteReasoningType !== "openai-compatible");
	return isOllama ? "ollama" : "openai";
}

/** Asks the model not to think. Answers the fields that the body got for it. */
export function suppressReasoning(
	body: object,
	provider: string | null | undefined,
	options?: DialectOptions,
): string[] {
	const fields = FIELDS[resolveReasoningDialect(provider, options)];
	Object.assign(body, fields);
	return Object.keys(fields);
}

/** For a server that refuses a request because of these fields. */
export const withoutReasoningSuppression = (body: object): object =>
	Object.fromEntries(Object.entries(body).filter(([key]) => !SUPPRESSION_KEYS.has(key)));

/** A model that no catalogue describes may think. */
export const shouldSuppressForModel = (model: { supportsThinking?: boolean } | null | undefined): boolean =>
	model?.supportsThinking !== false;

/** Whether the user wants that, or the provider's model is known to need it. */
export const isAskedNotToThink = (
	provider: string,
	{ model, disableThinking }: Pick<ReasoningConfig, "disableThinking"> & { model: string },
): boolean => {
	const known = getCloudModel(model, provider);
	if (known?.disableThinking) return true;
	if (!disableThinking) return false;
	// Groq refuses a request with this wish where a model doesn't think.
	return provider === "groq"
		? known?.supportsThinking === true
		: shouldSuppressForModel(getCloudModel(model));
};
