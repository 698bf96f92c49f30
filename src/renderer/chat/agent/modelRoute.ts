import { ENTERPRISE_PROVIDERS } from "#config/providers.ts";
import { bridge } from "#renderer/app/bridge.ts";
import { getModelContextLength } from "#renderer/catalogue/modelContextLength.ts";
import type { AgentModelConfig } from "#renderer/reasoning/agentModel.ts";
import { getTextReader } from "#renderer/settings/selectors.ts";
import { getSettings } from "#renderer/settings/settingsStore.ts";
import { isOfferedTools, isOnDeviceTextAgent } from "#utils/chat/agentModels.ts";
import {
	DEFAULT_CONTEXT_TOKENS,
	LOCAL_FALLBACK_CONTEXT_TOKENS,
	windowNamedIn,
} from "#utils/reasoning/contextBudget.ts";
import { canRead, readerConfig } from "#utils/reasoning/whoReads.ts";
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

/** What models turned out not to take since the window was opened. Names tell little of what a server can do. */
const limits = new Map<string, { refusesTools?: boolean; contextTokens?: number }>();
const keyOf = (model: AgentModelRoute) => JSON.stringify("config" in model ? model.config : model.route);

const REFUSAL = /\b(?:tools?|function calling)\b/i;
const REASON = /support|requires|not enabled|not permitted|unknown|unrecogni[sz]ed/i;
/** Whether the model would answer if it was offered no tools, or asked something shorter. From then on it is. */
export function wantsLess(model: AgentModelRoute, { text, messages, error }: AgentLoopResult): boolean {
	if (model.route === "unsupported" || messages.length > 0 || !error) return false;
	const key = keyOf(model);
	const contextTokens = windowNamedIn(error.message ?? "");
	if (contextTokens > 0 && contextTokens < model.contextTokens) {
		limits.set(key, { ...limits.get(key), contextTokens });
		return true;
	}
	const reason = error.message ?? "";
	if (!model.supportsTools || text || !REFUSAL.test(reason) || !REASON.test(reason)) return false;
	limits.set(key, { ...limits.get(key), refusesTools: true });
	return true;
}
function withinLimits<Model extends AgentModelRoute & Reach>(model: Model): Model {
	const { refusesTools = false, contextTokens = model.contextTokens } = limits.get(keyOf(model)) ?? {};
	const supportsTools = model.supportsTools && !refusesTools;
	return { ...model, supportsTools, contextTokens: Math.min(model.contextTokens, contextTokens) };
}

/** Where the chat's model runs, by the settings of this moment. */
export async function resolveAgentModelRoute(): Promise<AgentModelRoute> {
	const reader = getTextReader();
	const { provider, model } = reader;
	if (provider === "orvasi") {
		const reach = { supportsTools: true, contextTokens: DEFAULT_CONTEXT_TOKENS };
		return withinLimits({ route: "cloud", ...reach, isOnDevice: false });
	}
	if (ENTERPRISE_PROVIDERS.includes(provider)) return { route: "unsupported", reason: "enterprise" };
	if (!model && !canRead(reader)) return { route: "unsupported", reason: "no_model" };

	const { textAgentDisableThinking: disableThinking } = getSettings();
	const direct = (route: AgentModelConfig["route"], contextTokens: number): AgentModelRoute =>
		withinLimits({
			route: "direct",
			supportsTools: isOfferedTools(reader),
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
