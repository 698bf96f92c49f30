import { findProvider, isProvider, type LanguageWire } from "#config/providers.ts";
import { modelRegistry } from "#renderer/catalogue/modelRegistry.ts";
import { getSettings } from "#renderer/settings/settingsStore.ts";
import type { ReasoningConfig } from "#types/reasoning.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { type PromptKind, resolvePrompt } from "#utils/reasoning/prompts.ts";
import { answerIn } from "#utils/reasoning/reasoningText.ts";
import { askDirectly } from "./askDirectly.ts";
import { askAccount, askAnthropic, askEnterprise, askLocal } from "./bridgeStrategies.ts";
import { logReasoning, type ReasoningCall, type ReasoningStrategy } from "./reasoningCall.ts";

const REASONING_STRATEGIES: Record<LanguageWire, ReasoningStrategy> = {
	openai: askDirectly,
	chat: askDirectly,
	gemini: askDirectly,
	anthropic: askAnthropic,
	local: askLocal,
	enterprise: askEnterprise,
	account: askAccount,
};

/** The user's prompt of a kind, with what the settings add to it. */
export function getSystemPrompt(kind: PromptKind, agentName: string | null): string {
	const { customPrompts, customDictionary, preferredLanguage, uiLanguage } = getSettings();
	const language = preferredLanguage || "auto";
	const customPrompt = customPrompts[kind];
	return resolvePrompt(kind, { customPrompt, agentName, language, uiLanguage, customDictionary });
}

/**
 * One text to a language model, and its answer. Without a system prompt of the caller's, the text is tidied up. It goes
 * to the provider that is named here; when that fails, to nobody else.
 */
async function processText(
	text: string,
	modelId = "",
	agentName: string | null = null,
	config: ReasoningConfig = {},
	signal?: AbortSignal,
): Promise<string> {
	const model = modelId.trim();
	const provider = config.provider || modelRegistry.getModelProvider(model);
	if (!model && provider !== "orvasi" && provider !== "lan") throw new Error("No reasoning model selected");
	const wire = findProvider(provider)?.text?.wire;
	if (!isProvider(provider) || !wire) throw new Error(`Unsupported reasoning provider: ${provider}`);

	const about = { provider, model };
	logReasoning("PROVIDER_SELECTION", { ...about, textLength: text.length });
	const systemPrompt = getSystemPrompt("cleanup", agentName);
	const asked: ReasoningConfig = config.systemPrompt
		? config
		: { ...config, systemPrompt, purpose: "cleanup" };
	const call: ReasoningCall = { text, model, agentName, provider, config: asked, signal };
	const startedAt = performance.now();
	try {
		const answer = answerIn(await orAborted(REASONING_STRATEGIES[wire](call), signal));
		const ms = Math.round(performance.now() - startedAt);
		logReasoning("PROVIDER_SUCCESS", { ...about, ms, length: answer.length });
		return answer;
	} catch (error) {
		logReasoning("PROVIDER_ERROR", { ...about, error: errorMessage(error) });
		throw error;
	}
}

/** Whoever calls a question off waits for nobody, not even for those that can't be interrupted. */
export const orAborted = <T>(work: Promise<T>, signal?: AbortSignal): Promise<T> =>
	signal
		? Promise.race([
				work,
				new Promise<never>((_resolve, reject) => {
					signal.addEventListener("abort", () => reject(signal.reason), { once: true });
				}),
			])
		: work;

export const reasoningService = { processText };
