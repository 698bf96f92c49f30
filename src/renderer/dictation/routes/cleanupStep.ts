import { logger } from "#renderer/app/logger.ts";
import { getChosenAgentName } from "#renderer/dictation/agentName.ts";
import { findOwnServer } from "#renderer/reasoning/findRoute.ts";
import { getSystemPrompt, reasoningService } from "#renderer/reasoning/reasoningService.ts";
import { selectResolvedLLMConfig } from "#renderer/settings/roles.ts";
import { selectIsCloudCleanupMode } from "#renderer/settings/selectors.ts";
import type { SettingsValues } from "#renderer/settings/settingsState.ts";
import type { InferenceScope } from "#types/inference.ts";
import type { ReasoningConfig } from "#types/reasoning.ts";
import { detectAgentName } from "#utils/dictation/detectAgentName.ts";
import { errorCode } from "#utils/lib/errorMessage.ts";
import { estimateTokens } from "#utils/reasoning/contextBudget.ts";
import { truncateRunawayText } from "#utils/transcript/runawaySegment.ts";
import { collapseTranscriptRepetition } from "#utils/transcript/transcriptRepetition.ts";

/** A longer dictation is delivered as it was heard: cut to fit, its end would be missing. */
const MAX_CLEANUP_INPUT_TOKENS = 4000;

type ReasoningRoute =
	| { kind: "skip" }
	/** "agent": the words are an instruction, and the answer takes their place. */
	| { kind: "agent" | "cleanup"; model: string; config: ReasoningConfig };

interface Choice {
	model: string;
	provider: string;
	isSelfHosted: boolean;
	/** Who may name its server, the first one first. */
	scopes: InferenceScope[];
}

/** Whoever names the model names its provider, too: a local model's name, and the words with it, would else go elsewhere. */
function findCleanupChoice(settings: SettingsValues): Choice {
	if (selectIsCloudCleanupMode(settings)) {
		return { model: "", provider: "orvasi", isSelfHosted: false, scopes: [] };
	}
	const isOwn = settings.cleanupModel.trim() !== "" || settings.cleanupMode === "self-hosted";
	const { model, provider, mode } = selectResolvedLLMConfig(
		settings,
		isOwn ? "dictationCleanup" : "textAgent",
	);
	const scopes: InferenceScope[] = isOwn ? ["dictationCleanup", "textAgent"] : ["textAgent"];
	return { model: model.trim(), provider, isSelfHosted: mode === "self-hosted", scopes };
}

/** A server of one's own may know its model itself. */
const hasModel = (choice: Choice): boolean => choice.model !== "" || Boolean(configOf(choice).lanUrl);

/** The agent works with the model that cleans up, and has one of its own only where that has none. */
function findAgentChoice(settings: SettingsValues, cleanup: Choice): Choice {
	const own = {
		model: settings.dictationAgentModel.trim(),
		provider: settings.dictationAgentProvider.trim(),
		isSelfHosted: settings.dictationAgentMode === "self-hosted",
		scopes: ["dictationAgent"] as InferenceScope[],
	};
	if (!cleanup.model && (own.model || !hasModel(cleanup))) return own;
	const isSelfHosted = cleanup.isSelfHosted || (own.isSelfHosted && settings.dictationAgentRemoteUrl !== "");
	return { ...cleanup, isSelfHosted, scopes: [...own.scopes, ...cleanup.scopes] };
}

function configOf({ provider, isSelfHosted, scopes }: Choice): ReasoningConfig {
	if (isSelfHosted || provider === "lan") {
		const { address = "", key } = findOwnServer("remoteUrl", scopes) ?? {};
		return { provider: "lan", lanUrl: address, customApiKey: key };
	}
	if (provider !== "custom") return { provider };
	const { address = "", key } = findOwnServer("cloudBaseUrl", scopes) ?? {};
	return { provider, baseUrl: address, customApiKey: key };
}

/** What becomes of the words: an instruction when they name the agent, else a text to tidy up, if anybody can. */
export function resolveReasoningRoute(
	text: string,
	settings: SettingsValues,
	agentName: string | null,
): ReasoningRoute {
	const { useCleanupModel, useDictationAgent, dictationAgentModel } = settings;
	const cleanup = findCleanupChoice(settings);
	const agent = findAgentChoice(settings, cleanup);
	const isAgentOn = useDictationAgent && (useCleanupModel || dictationAgentModel.trim() !== "");
	if (isAgentOn && hasModel(agent) && agentName && detectAgentName(text, agentName)) {
		const disableThinking = settings.dictationAgentDisableThinking;
		const systemPrompt = getSystemPrompt("dictationAgent", agentName);
		return {
			kind: "agent",
			model: agent.model,
			config: { ...configOf(agent), disableThinking, systemPrompt },
		};
	}
	const canCleanUp = hasModel(cleanup) || cleanup.provider === "orvasi"; // the cloud chooses one
	if (!useCleanupModel || !canCleanUp) return { kind: "skip" };
	const disableThinking = settings.cleanupDisableThinking;
	return { kind: "cleanup", model: cleanup.model, config: { ...configOf(cleanup), disableThinking } };
}

/** Language models fall into loops as speech engines do. What is nothing else is no answer. */
function guardCleanupRepetition(answer: string, words: string, cutsLoops: boolean): string {
	const collapsed = collapseTranscriptRepetition(answer).text;
	const guarded = cutsLoops
		? collapseTranscriptRepetition(truncateRunawayText(collapsed).text).text
		: collapsed;
	if (guarded.trim()) return guarded;
	logger.warn("Cleanup model returned no text — keeping the raw transcript", {}, "transcription");
	return words;
}

/** Has the maker's cloud tidy up what it has just recognised. */
export type AskCloud = (text: string) => Promise<string>;

/** Between the recogniser and the place where the text goes. Fails when the model does; whoever calls has the words. */
export async function cleanUpTranscription(
	transcript: string,
	source: string,
	settings: SettingsValues,
	askCloud?: AskCloud,
): Promise<string> {
	const text = transcript.trim();
	if (!text) return "";
	const estimatedTokens = estimateTokens(text);
	if (estimatedTokens > MAX_CLEANUP_INPUT_TOKENS) {
		const details = { source, textLength: text.length, estimatedTokens };
		logger.warn("Transcript too large for cleanup — returning raw text", details, "transcription");
		return text;
	}
	const agentName = getChosenAgentName();
	const route = resolveReasoningRoute(text, settings, agentName);
	if (route.kind === "skip") return text;
	const { kind, model, config } = route;
	logger.debug("SENDING_TO_REASONING", { source, kind, model, provider: config.provider }, "reasoning");
	const isForCloud = askCloud && kind === "cleanup" && config.provider === "orvasi";
	const asked = isForCloud ? askCloud(text) : reasoningService.processText(text, model, agentName, config);
	const answer = await asked.catch((error: unknown) => {
		if (kind === "agent" || errorCode(error) !== "LLAMASERVER_NOT_FOUND") throw error;
		return text; // the engine is still being built, as the status bar says
	});
	return guardCleanupRepetition(answer, text, settings.removeTranscriptionLoops);
}
