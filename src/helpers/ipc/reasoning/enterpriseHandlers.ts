/*
 * Tries out a connection to an enterprise model by asking it one tiny real question. Whatever
 * throws on the way, from the check of the endpoint to the answer, comes back as a mapped error
 * and not as a rejection.
 */
import type { keys } from "#bridge/contract/keys.ts";
import type { HandlersOf } from "#bridge/define.ts";
import { validateEnterpriseEndpoint } from "#helpers/reasoning/enterpriseEndpoint.ts";
import { mapEnterpriseError } from "#helpers/reasoning/enterpriseErrors.ts";
import { askEnterprise } from "#helpers/reasoning/enterpriseProviders.ts";
import { ENTERPRISE_TIMEOUT_MS } from "#helpers/reasoning/enterpriseReason.ts";

/** Models in a company's own cloud. */
export const enterpriseHandlers = (_hub: object) =>
	({
		testEnterpriseConnection: async (provider, config) => {
			try {
				validateEnterpriseEndpoint(config.azureEndpoint);
				// Without a model in the config the request goes out with the name "test".
				const choice = { provider, config, model: config.model || "test", apiKey: config.apiKey };
				// The answer itself is dropped: that the call came back without an error is the
				// whole proof.
				await askEnterprise({
					...choice,
					text: "Say hello in one word.",
					maxTokens: 10,
					timeoutMs: ENTERPRISE_TIMEOUT_MS,
				});
				return { success: true };
			} catch (error) {
				// The message is renamed to error, and the other mapped fields go along beside it.
				const { message, ...advice } = mapEnterpriseError(provider, error, config);
				return { success: false, error: message, ...advice };
			}
		},
	}) satisfies Partial<HandlersOf<typeof keys>>;
