import { ENTERPRISE_PROVIDERS } from "#config/providers.ts";
import { bridge } from "#renderer/app/bridge.ts";
import { getModelContextLength } from "#renderer/catalogue/modelContextLength.ts";
import type { AgentModelConfig } from "#renderer/reasoning/agentModel.ts";
import { getTextReader } from "#renderer/settings/selectors.ts";
import { getSettings } from "#renderer/settings/settingsStore.ts";
import { isOnDeviceTextAgent, isToolCapableModel } from "#utils/chat/agentModels.ts";
import { DEFAULT_CONTEXT_TOKENS, LOCAL_FALLBACK_CONTEXT_TOKENS } from "#utils/reasoning/contextBudget.ts";
import { readerConfig } from "#utils/reasoning/whoReads.ts";
import type { AgentLoopResult } from "./agentLoop.ts";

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

/** Those that have refused tools since the window was opened. Names tell little of what a server can do. */
const withoutTools = new Set<string>();
const REFUSAL = /\b(?:tools?|function calling)\b/i;
const REASON = /support|requires|not enabled|not permitted|unknown|unrecogni[sz]ed/i;
/** Whether the model would answer if nobody offered it tools. From then on nobody does. */
export function refusesTools(model: AgentModelRoute, { text, messages, error }: AgentLoopResult): boolean {
	const reason = error?.message ?? "";
	if (!("config" in model) || !model.supportsTools || text || messages.length > 0) return false;
	if (!REFUSAL.test(reason) || !REASON.test(reason)) return false;
	withoutTools.add(JSON.stringify(model.config));
	return true;
}

/** Where the chat's model runs, by the settings of this moment. */
export async function resolveAgentModelRoute(): Promise<AgentModelRoute> {
	const reader = getTextReader();
	const { provider, model } = reader;
	if (provider === "orvasi") {
		const reach = { supportsTools: true, contextTokens: DEFAULT_CONTEXT_TOKENS };
		return { route: "cloud", ...reach, isOnDevice: false };
	}
	if (ENTERPRISE_PROVIDERS.includes(provider)) return { route: "unsupported", reason: "enterprise" };
	if (!model) return { route: "unsupported", reason: "no_model" };

	const { textAgentDisableThinking: disableThinking } = getSettings();
	const direct = (route: AgentModelConfig["route"], contextTokens: number): AgentModelRoute => {
		const config = { ...readerConfig(reader), route, model, disableThinking };
		const isCapable = route === "provider" || isToolCapableModel(model);
		const supportsTools = isCapable && !withoutTools.has(JSON.stringify(config));
		return { route: "direct", supportsTools, contextTokens, isOnDevice: isOnDeviceTextAgent(reader), config };
	};
	const declared = getModelContextLength(model);
	if (provider !== "local")
		return direct(provider === "lan" ? "lan" : "provider", declared ?? DEFAULT_CONTEXT_TOKENS);
	const running = await bridge.getLocalModelContextWindow(model).catch(() => null);
	return direct("local", running?.contextTokens ?? declared ?? LOCAL_FALLBACK_CONTEXT_TOKENS);
}
