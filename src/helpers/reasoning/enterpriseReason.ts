/*
 * Puts one question to a company's cloud model and returns either the text or a readable error.
 * Provider, model and endpoint are checked before askEnterprise sends anything. Whatever is thrown
 * on the way, by these checks or by the request, is logged and goes through mapEnterpriseError, so
 * callers look at success and need no catch of their own.
 */
import { ENTERPRISE_PROVIDERS } from "#config/providers.ts";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import type { EnterpriseReasoningConfig } from "#types/reasoning.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { wholeAnswer } from "#utils/reasoning/providerWire.ts";
import { validateEnterpriseEndpoint } from "./enterpriseEndpoint.ts";
import { mapEnterpriseError } from "./enterpriseErrors.ts";
import { askEnterprise } from "./enterpriseProviders.ts";

export const ENTERPRISE_TIMEOUT_MS = 60_000;
const MAX_TOKENS = 4096;

/** One question to a model in a company's own cloud; a failure comes with advice. */
export async function enterpriseReason(
	text: string,
	model: string,
	config: EnterpriseReasoningConfig,
	signal?: AbortSignal,
): Promise<{ success: true; text: string } | { success: false; error: string; retryable?: boolean }> {
	const { provider = "", apiKey, systemPrompt = "", supportsTemperature, temperature } = config;
	try {
		if (!ENTERPRISE_PROVIDERS.includes(provider))
			throw new Error(`Unsupported enterprise provider: ${provider}`);
		if (!model) throw new Error("No model specified for enterprise reasoning");
		// Checked for every provider, not just Azure; a missing or empty endpoint passes.
		validateEnterpriseEndpoint(config.azureEndpoint);
		// A temperature of 0 is kept, and only an explicit false for supportsTemperature leaves it
		// out. A zero for maxTokens or timeoutMs counts as not set and gives 4096 or 60 000.
		const answer = await askEnterprise({
			provider,
			model,
			apiKey,
			config,
			text,
			system: systemPrompt,
			maxTokens: config.maxTokens || MAX_TOKENS,
			temperature: supportsTemperature === false ? undefined : (temperature ?? 0.3),
			timeoutMs: config.timeoutMs || ENTERPRISE_TIMEOUT_MS,
			signal,
		});
		// Stands inside the try, so an error from wholeAnswer also becomes a failed result.
		return { success: true, text: wholeAnswer(answer, text, config.purpose) };
	} catch (error) {
		debugLogger.error("Enterprise reasoning error:", errorMessage(error), "reasoning");
		// Only message and retryable are passed on; action and copyCommand stay behind.
		const { message, retryable } = mapEnterpriseError(provider, error, config);
		return { success: false, error: message, retryable };
	}
}
