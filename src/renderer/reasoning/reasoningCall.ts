import type { ProviderId } from "#config/providers.ts";
import { logger } from "#renderer/app/logger.ts";
import type { ReasoningConfig } from "#types/reasoning.ts";
import { getCloudModel } from "#utils/catalogue/cloudModels.ts";
import type { ModelAnswer } from "#utils/reasoning/providerWire.ts";
import { shouldSuppressForModel, suppressReasoning } from "#utils/reasoning/reasoningSuppression.ts";
import { retrying } from "#utils/reasoning/serverFailure.ts";

/** One question to a language model. */
export interface ReasoningCall {
	text: string;
	/** Empty where the server chooses. */
	model: string;
	agentName: string | null;
	provider: ProviderId;
	config: ReasoningConfig;
	/** The caller's own, or the one for tidying up. */
	systemPrompt: string;
	/** The answer takes the place of what was said. */
	isCleanup: boolean;
	/** Calls the question off. */
	signal?: AbortSignal;
}
export type ReasoningStrategy = (call: ReasoningCall) => Promise<string>;

export const logReasoning = (stage: string, details: object): void =>
	logger.debug(stage, details, "reasoning");

/** Whoever dictated for long must not lose the end to a model's limit. */
export function isUnusable({ isCut }: ModelAnswer, { isCleanup, model }: ReasoningCall): boolean {
	if (isCut && isCleanup) logger.warn("A cleanup was cut at its limit", { model }, "reasoning");
	return isCut && isCleanup;
}

/** How a question is asked again. Nobody sits and waits for a summary, and of all callers only summaries say so. */
export const retryingFor = ({ config, signal }: ReasoningCall) =>
	retrying(config.echoInputOnEmpty === false, signal);

/** Asks the model not to think, if the user wants that or the model is known to need it. */
export function suppressThinking(
	plainBody: object,
	{ model, provider, config }: ReasoningCall,
	localModel?: { supportsThinking?: boolean },
): { body: object; plainBody?: object } {
	const known = getCloudModel(model);
	const isAlwaysOff = provider === "groq" && known?.disableThinking === true;
	const isWanted = config.disableThinking === true && shouldSuppressForModel(known ?? localModel);
	if (!isAlwaysOff && !isWanted) return { body: plainBody };
	const body = { ...plainBody };
	suppressReasoning(body, provider, { remoteReasoningType: localStorage.getItem("remoteReasoningType") });
	return { body, plainBody };
}
