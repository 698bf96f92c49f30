import type { ProviderId } from "#config/providers.ts";
import { logger } from "#renderer/app/logger.ts";
import type { ReasoningConfig } from "#types/reasoning.ts";

/** One question to a language model. */
export interface ReasoningCall {
	text: string;
	/** Empty where the server chooses. */
	model: string;
	agentName: string | null;
	provider: ProviderId;
	/** The caller's. Without a system prompt there, it has the one for tidying up, and that purpose. */
	config: ReasoningConfig;
	/** Calls the question off. */
	signal?: AbortSignal;
}
export type ReasoningStrategy = (call: ReasoningCall) => Promise<string>;

export const logReasoning = (stage: string, details: object): void =>
	logger.debug(stage, details, "reasoning");
