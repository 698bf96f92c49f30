import { textOf } from "#utils/chat/loose.ts";
import { recordOf } from "#utils/reasoning/providerWire.ts";

/** What a service doesn't take, as its makers publish it. Whoever stands in for one refuses the same. */
interface LanguageRule {
	/** Of its address. */
	at: RegExp;
	models?: RegExp;
	/** Of the request, with dots. */
	field: string;
	/** What it may be; without them the field isn't taken at all. */
	values?: string;
	/** What it may not be. */
	not?: string;
	says: string;
	status?: number;
}

const unknown = (field: string) => `Unsupported parameter: '${field}' is not supported with this model.`;
const gone = (at: RegExp, models: RegExp, day: string): LanguageRule => {
	const hasEnded = new Date().toISOString().slice(0, 10) >= day;
	return { at: hasEnded ? at : /^$/, models, field: "model", says: "The model does not exist", status: 404 };
};

const [OPENAI, ANTHROPIC, GEMINI, GROQ, ROUTER] = [
	/openai\.com/,
	/anthropic\.com/,
	/googleapis\.com/,
	/groq\.com/,
	/openrouter\.ai/,
];
const OPENAI_CHAT = /openai\.com.*\/chat\/completions/;
const RULES: readonly LanguageRule[] = [
	// openai 7.79.0: `ResponseCreateParams`, `Reasoning` (December 2026), and the guide to reasoning models
	{ at: OPENAI, models: /^gpt-[5-9]/, field: "temperature", says: unknown("temperature") },
	{ at: OPENAI, models: /^gpt-4/, field: "reasoning", says: unknown("reasoning.effort") },
	{ at: OPENAI, field: "reasoning.effort", values: "none low medium high xhigh", says: "Unsupported value" },
	{ at: OPENAI, field: "chat_template_kwargs", says: "Unrecognized request argument: chat_template_kwargs" },
	{ at: OPENAI_CHAT, models: /^gpt-[5-9]/, field: "max_tokens", says: unknown("max_tokens") },
	{ at: OPENAI_CHAT, models: /^gpt-6/, field: "tools", says: "Function tools need /v1/responses" },
	// The comment of its `ChatModel`
	gone(OPENAI, /^gpt-4\.1-nano/, "2026-10-23"),
	gone(OPENAI, /^gpt-5-(mini|nano)/, "2026-12-11"),
	gone(OPENAI, /^gpt-4\.1/, "2027-01-14"),

	// @anthropic-ai/sdk 1.25.0: `ThinkingConfigParam`, `OutputConfig` (December 2026); @ai-sdk/anthropic 3.0.125
	{ at: ANTHROPIC, models: /opus-4-[78]|-5-5/, field: "temperature", says: "temperature: not supported" },
	{
		at: ANTHROPIC,
		models: /haiku-5-5/,
		field: "thinking.type",
		not: "between_tools enabled",
		says: "thinking",
	},
	{ at: ANTHROPIC, models: /sonnet-5-5/, field: "thinking.type", not: "disabled enabled", says: "thinking" },
	{ at: ANTHROPIC, models: /opus-5-5/, field: "thinking.type", values: "adaptive", says: "thinking" },
	{ at: ANTHROPIC, models: /-4-/, field: "thinking.type", not: "between_tools", says: "thinking" },
	{ at: ANTHROPIC, models: /-5-5/, field: "tool_choice.type", not: "any tool", says: "tool_choice" },
	// Its list of deprecated models, and the changes of 1.15.0
	gone(ANTHROPIC, /sonnet-4-5/, "2026-11-30"),
	gone(ANTHROPIC, /opus-4-5/, "2027-01-22"),

	// Google's guides to thinking and to Gemini 3.8 (December 2026), and reports of what is refused
	{
		at: GEMINI,
		models: /gemini-3\.1-pro|gemini-3\.[5-9]|gemma-4/,
		field: "generationConfig.thinkingConfig.thinkingBudget",
		not: "0",
		says: "Budget 0 is invalid. This model only works in thinking mode.",
	},
	{
		at: GEMINI,
		models: /gemini-2/,
		field: "generationConfig.thinkingConfig.thinkingLevel",
		says: "Thinking level is not supported for this model.",
	},
	{
		at: GEMINI,
		models: /3\.1-pro|3\.8-flash/,
		field: "generationConfig.thinkingConfig.thinkingLevel",
		not: "minimal",
		says: "Thinking level MINIMAL is not supported for this model.",
	},
	{
		at: GEMINI,
		models: /gemini-3\.[6-9]/,
		field: "generationConfig.temperature",
		says: "temperature is not supported",
	},

	// groq-sdk 1.6.0: `ChatCompletionCreateParams.reasoning_effort` (August 2026), and its page of deprecations
	{ at: GROQ, field: "chat_template_kwargs", says: "property 'chat_template_kwargs' is unsupported" },
	{ at: GROQ, field: "reasoning", says: "property 'reasoning' is unsupported" },
	{
		at: GROQ,
		models: /gpt-oss/,
		field: "reasoning_effort",
		values: "low medium high",
		says: "`reasoning_effort` must be one of `low`, `medium`, or `high`",
	},
	{
		at: GROQ,
		models: /compound|llama/,
		field: "reasoning_effort",
		says: "`reasoning_effort` is not supported with this model",
	},
	gone(GROQ, /kimi/, "2026-04-15"),
	gone(GROQ, /qwen3-32b|llama-4-scout/, "2026-07-17"),
	gone(GROQ, /llama-3/, "2026-08-16"),

	// @openrouter/sdk 1.3.19: `ModelReasoning.mandatory` (September 2026). Which models that is true of may change any day.
	{
		at: ROUTER,
		models: /^~/,
		field: "reasoning.effort",
		not: "none",
		says: "Reasoning is mandatory for this endpoint and cannot be disabled.",
	},
	gone(ROUTER, /claude-(sonnet|opus)-4$/, "2026-06-15"),
	gone(ROUTER, /gemini-2\.5-flash/, "2026-12-01"),
	gone(ROUTER, /gpt-5-mini/, "2026-12-11"),
	gone(ROUTER, /gpt-4\.1/, "2027-01-14"),
];

const isRefused = ({ values, not }: LanguageRule, value: unknown): boolean => {
	const given = String(value).toLowerCase();
	if (not) return not.split(" ").includes(given);
	return !values?.split(" ").includes(given);
};

/** What the service at this address says to a request; null when it takes it. */
export function languageRefusal(
	address: string,
	body: Record<string, unknown>,
): { status: number; message: string } | null {
	const model = textOf(body.model) || (/\/models\/([^:]+)/.exec(address)?.[1] ?? "");
	for (const rule of RULES) {
		if (!rule.at.test(address) || (rule.models && !rule.models.test(model))) continue;
		const value = rule.field.split(".").reduce<unknown>((part, name) => recordOf(part)[name], {
			model,
			...body,
		});
		if (value !== undefined && isRefused(rule, value))
			return { status: rule.status ?? 400, message: rule.says };
	}
	return null;
}

/**
 * How much of a question Ollama reads, in tokens: what doesn't fit loses its beginning, down to half of the window, and
 * nobody is told (its `completionPromptForRequest`, August 2026). English has some four letters in a token.
 */
export function readByOllama(sent: string, window = 4096): { heard: string; tokens: number } {
	const tokens = Math.ceil(sent.length / 4);
	return tokens < window
		? { heard: sent, tokens }
		: { heard: sent.slice(-window * 2), tokens: window / 2 + 3 };
}
