import type { keys } from "#bridge/contract/keys.ts";
import type { reasoning } from "#bridge/contract/reasoning.ts";
import type { HandlersOf } from "#bridge/define.ts";
import { ENTERPRISE_PROVIDERS } from "#config/providers.ts";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import { validateEnterpriseEndpoint } from "#helpers/reasoning/enterpriseEndpoint.ts";
import { mapEnterpriseError } from "#helpers/reasoning/enterpriseErrors.ts";
import { askEnterprise } from "#helpers/reasoning/enterpriseProviders.ts";
import { wholeAnswer } from "#helpers/reasoning/wholeAnswer.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";

const TIMEOUT_MS = 60_000;
const MAX_TOKENS = 4096;

/** Models in a company's own cloud. */
export const enterpriseHandlers = (_hub: object) =>
	({
		processEnterpriseReasoning: async (text, model, _agentName, config) => {
			const { provider = "", apiKey, systemPrompt = "", supportsTemperature, temperature } = config;
			try {
				if (!ENTERPRISE_PROVIDERS.includes(provider))
					throw new Error(`Unsupported enterprise provider: ${provider}`);
				if (!model) throw new Error("No model specified for enterprise reasoning");
				validateEnterpriseEndpoint(config.azureEndpoint);
				const answer = await askEnterprise({
					provider,
					model,
					apiKey,
					config,
					text,
					system: systemPrompt,
					maxTokens: config.maxTokens || MAX_TOKENS,
					temperature: supportsTemperature === false ? undefined : (temperature ?? 0.3),
					timeoutMs: config.timeoutMs || TIMEOUT_MS,
				});
				return { success: true, text: wholeAnswer(answer, text, config) };
			} catch (error) {
				debugLogger.error("Enterprise reasoning error:", errorMessage(error), "reasoning");
				const { message, retryable } = mapEnterpriseError(provider, error, config);
				return { success: false, error: message, retryable };
			}
		},
		testEnterpriseConnection: async (provider, config) => {
			try {
				validateEnterpriseEndpoint(config.azureEndpoint);
				const choice = { provider, config, model: config.model || "test", apiKey: config.apiKey };
				await askEnterprise({
					...choice,
					text: "Say hello in one word.",
					maxTokens: 10,
					timeoutMs: TIMEOUT_MS,
				});
				return { success: true };
			} catch (error) {
				const { message, ...advice } = mapEnterpriseError(provider, error, config);
				return { success: false, error: message, ...advice };
			}
		},
	}) satisfies Partial<HandlersOf<typeof reasoning> & HandlersOf<typeof keys>>;
