import { logger } from "#renderer/app/logger.ts";
import { getChosenAgentName } from "#renderer/dictation/agentName.ts";
import { getSystemPrompt, reasoningService } from "#renderer/reasoning/reasoningService.ts";
import { selectTextReader } from "#renderer/settings/selectors.ts";
import type { SettingsValues } from "#renderer/settings/settingsState.ts";
import type { ReasoningConfig } from "#types/reasoning.ts";
import { detectAgentName } from "#utils/dictation/detectAgentName.ts";
import { errorCode } from "#utils/lib/errorMessage.ts";
import { estimateTokens } from "#utils/reasoning/contextBudget.ts";
import { canRead, readerConfig } from "#utils/reasoning/whoReads.ts";
import { truncateRunawayText } from "#utils/transcript/runawaySegment.ts";
import { collapseTranscriptRepetition } from "#utils/transcript/transcriptRepetition.ts";

/** A longer dictation is delivered as it was heard: cut to fit, its end would be missing. */
const MAX_CLEANUP_INPUT_TOKENS = 4000;

type ReasoningRoute =
	| { kind: "skip" }
	/** "agent": the words are an instruction, and the answer takes their place. */
	| { kind: "agent" | "cleanup"; model: string; config: ReasoningConfig };

/** What becomes of the words: an instruction when they name the agent, else a text to tidy up, if anybody can. */
export function resolveReasoningRoute(
	text: string,
	settings: SettingsValues,
	agentName: string | null,
): ReasoningRoute {
	const { useCleanupModel, useDictationAgent, textAgentDisableThinking: disableThinking } = settings;
	const reader = selectTextReader(settings);
	if (!useCleanupModel || !canRead(reader)) return { kind: "skip" };
	const { model } = reader;
	const config = { ...readerConfig(reader), disableThinking };
	if (!useDictationAgent || !agentName || !detectAgentName(text, agentName)) {
		return { kind: "cleanup", model, config };
	}
	return {
		kind: "agent",
		model,
		config: { ...config, systemPrompt: getSystemPrompt("dictationAgent", agentName) },
	};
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
