import { ENTERPRISE_PROVIDERS } from "#config/providers.ts";
import { bridge } from "#renderer/app/bridge.ts";
import { getModelContextLength } from "#renderer/catalogue/modelContextLength.ts";
import type { AgentModelConfig } from "#renderer/reasoning/agentModel.ts";
import { selectResolvedLLMConfig } from "#renderer/settings/roles.ts";
import { selectIsCloudTextAgentMode } from "#renderer/settings/selectors.ts";
import { getSettings } from "#renderer/settings/settingsStore.ts";
import { DIRECT_PROVIDERS, isOnDeviceTextAgent, isToolCapableModel } from "#utils/chat/agentModels.ts";
import { DEFAULT_CONTEXT_TOKENS, LOCAL_FALLBACK_CONTEXT_TOKENS } from "#utils/reasoning/contextBudget.ts";

interface Reach {
	supportsTools: boolean;
	contextTokens: number;
	/** The notes stay with the user: what leaves in spite of that is asked for. */
	isOnDevice: boolean;
}
export type AgentModelRoute =
	| ({ route: "cloud" } & Reach)
	| ({ route: "direct"; config: AgentModelConfig } & Reach)
	| { route: "unsupported"; reason: "enterprise" | "no_model" };

/** Where the chat's model runs, by the settings of this moment. */
export async function resolveAgentModelRoute(): Promise<AgentModelRoute> {
	const settings = getSettings();
	const role = selectResolvedLLMConfig(settings, "textAgent");
	const { mode, provider, model, disableThinking, customApiKey } = role;
	const isCloud = selectIsCloudTextAgentMode(settings);
	if (isCloud) {
		const reach = { supportsTools: true, contextTokens: DEFAULT_CONTEXT_TOKENS, isOnDevice: false };
		return { route: "cloud", ...reach };
	}
	if (mode === "enterprise" || ENTERPRISE_PROVIDERS.includes(provider)) {
		return { route: "unsupported", reason: "enterprise" };
	}
	if (!model) return { route: "unsupported", reason: "no_model" };

	const isOnDevice = isOnDeviceTextAgent({ isCloud, mode, provider, model });
	const direct = (config: Partial<AgentModelConfig>, contextTokens: number): AgentModelRoute => ({
		route: "direct",
		supportsTools: config.route === undefined || isToolCapableModel(model),
		contextTokens,
		isOnDevice,
		config: { route: "provider", provider, model, disableThinking, ...config },
	});
	const declared = getModelContextLength(model);
	if (mode === "self-hosted" && role.remoteUrl) {
		const config = { route: "lan" as const, provider: "local", lanUrl: role.remoteUrl, customApiKey };
		return direct(config, declared ?? DEFAULT_CONTEXT_TOKENS);
	}
	if (mode === "local" || !DIRECT_PROVIDERS.includes(provider)) {
		const running = await bridge.getLocalModelContextWindow(model).catch(() => null);
		const config = { route: "local" as const, provider: provider || "local" };
		return direct(config, running?.contextTokens ?? declared ?? LOCAL_FALLBACK_CONTEXT_TOKENS);
	}
	const config = { baseUrl: role.cloudBaseUrl, customApiKey };
	return direct(config, declared ?? DEFAULT_CONTEXT_TOKENS);
}
