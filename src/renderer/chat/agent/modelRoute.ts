import { ENTERPRISE_PROVIDERS } from "#config/providers.ts";
import { bridge } from "#renderer/app/bridge.ts";
import { getModelContextLength } from "#renderer/catalogue/modelContextLength.ts";
import type { AgentModelConfig } from "#renderer/reasoning/agentModel.ts";
import { getTextReader } from "#renderer/settings/selectors.ts";
import { getSettings } from "#renderer/settings/settingsStore.ts";
import { isOnDeviceTextAgent, isToolCapableModel } from "#utils/chat/agentModels.ts";
import { DEFAULT_CONTEXT_TOKENS, LOCAL_FALLBACK_CONTEXT_TOKENS } from "#utils/reasoning/contextBudget.ts";
import { readerConfig } from "#utils/reasoning/whoReads.ts";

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
	const reader = getTextReader();
	const { provider, model } = reader;
	if (provider === "orvasi") {
		const reach = { supportsTools: true, contextTokens: DEFAULT_CONTEXT_TOKENS, isOnDevice: false };
		return { route: "cloud", ...reach };
	}
	if (ENTERPRISE_PROVIDERS.includes(provider)) return { route: "unsupported", reason: "enterprise" };
	if (!model) return { route: "unsupported", reason: "no_model" };

	const { textAgentDisableThinking: disableThinking } = getSettings();
	const direct = (route: AgentModelConfig["route"], contextTokens: number): AgentModelRoute => ({
		route: "direct",
		supportsTools: route === "provider" || isToolCapableModel(model),
		contextTokens,
		isOnDevice: isOnDeviceTextAgent(reader),
		config: { ...readerConfig(reader), route, model, disableThinking },
	});
	const declared = getModelContextLength(model);
	if (provider !== "local")
		return direct(provider === "lan" ? "lan" : "provider", declared ?? DEFAULT_CONTEXT_TOKENS);
	const running = await bridge.getLocalModelContextWindow(model).catch(() => null);
	return direct("local", running?.contextTokens ?? declared ?? LOCAL_FALLBACK_CONTEXT_TOKENS);
}
