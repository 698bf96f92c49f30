import { logger } from "#renderer/app/logger.ts";
import { getChosenAgentName } from "#renderer/dictation/agentName.ts";
import { getSystemPrompt, orAborted, reasoningService } from "#renderer/reasoning/reasoningService.ts";
import { withReader } from "#renderer/reasoning/untilReaderIsLeft.ts";
import { selectTextReader } from "#renderer/settings/selectors.ts";
import type { SettingsValues } from "#renderer/settings/settingsState.ts";
import type { ReasoningConfig } from "#types/reasoning.ts";
import { detectAgentName } from "#utils/dictation/detectAgentName.ts";
import { isTidyForm } from "#utils/dictation/isTidyForm.ts";
import { type RecordingError, untidiedError } from "#utils/dictation/recordingErrors.ts";
import { withoutRemarks } from "#utils/dictation/withoutRemarks.ts";
import { errorCode, errorMessage } from "#utils/lib/errorMessage.ts";
import { estimateTokens } from "#utils/reasoning/contextBudget.ts";
import { ServerFailure } from "#utils/reasoning/serverFailure.ts";
import { canRead, readerConfig } from "#utils/reasoning/whoReads.ts";
import { withoutFence } from "#utils/reasoning/withoutFence.ts";
import { truncateRunawayText } from "#utils/transcript/runawaySegment.ts";
import {
	collapseMarkdownRepetition,
	collapseTranscriptRepetition,
} from "#utils/transcript/transcriptRepetition.ts";

/** A longer dictation is delivered as it was heard: cut to fit, its end would be missing. */
const MAX_CLEANUP_INPUT_TOKENS = 4000;
const CLEANUP_LIMIT_MS = 30_000;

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

/** Has the maker's cloud tidy up what it has just recognised. */
export type AskCloud = (text: string) => Promise<string>;

/** The words as they go to their place. */
export interface TidyWords {
	text: string;
	/** The agent's, in place of what was said. */
	isAnswer?: true;
	/** Why they are as they were heard. */
	untidied?: RecordingError;
}

/**
 * Between the recogniser and the place where the text goes. Whatever a model does here, the words arrive; only a question
 * to the agent can fail. When `calledOff` is aborted, nobody waits for the model any longer.
 */
export const cleanUpTranscription = (
	transcript: string,
	source: string,
	settings: () => SettingsValues,
	askCloud?: AskCloud,
	calledOff = new AbortController().signal,
): Promise<TidyWords> =>
	withReader((left) => cleanUp(transcript, source, settings(), { left, calledOff }, askCloud));

async function cleanUp(
	transcript: string,
	source: string,
	settings: SettingsValues,
	{ left, calledOff }: Record<"left" | "calledOff", AbortSignal>,
	askCloud?: AskCloud,
): Promise<TidyWords> {
	const text = transcript.trim();
	const agentName = getChosenAgentName();
	const route = resolveReasoningRoute(text, settings, agentName);
	if (!text || route.kind === "skip") return { text };
	const { kind, model, config } = route;
	const keep = (reason: Parameters<typeof untidiedError>[0]): TidyWords => {
		logger.warn("Words stay as they were heard", { source, ...reason }, "transcription");
		return { text, untidied: untidiedError(reason) };
	};
	if (estimateTokens(text) > MAX_CLEANUP_INPUT_TOKENS)
		return keep({ messageKey: "dictation.tidying.tooLong" });
	logger.debug("SENDING_TO_REASONING", { source, kind, model, provider: config.provider }, "reasoning");
	const isForCloud = askCloud && kind === "cleanup" && config.provider === "orvasi";
	const ask = (signal: AbortSignal) =>
		isForCloud ? askCloud(text) : reasoningService.processText(text, model, agentName, config, signal);
	if (kind === "agent") {
		const asked = await ask(AbortSignal.any([left, calledOff]));
		const answer = withoutFence(collapseMarkdownRepetition(asked).text).trim();
		if (!answer || answer === text) throw new Error("The model gave no answer.");
		return { text: answer, isAnswer: true };
	}
	try {
		const tidied = await withinLimit((late) => ask(AbortSignal.any([late, left])), calledOff);
		const isOwnPrompt = Boolean(settings.customPrompts.cleanup);
		const whole = withoutLoops(tidied, settings.removeTranscriptionLoops);
		const answer = isOwnPrompt ? whole : withoutRemarks(whole, text);
		if (!answer.trim()) return { text }; // nothing but "uh" is nothing when it is tidied up
		const prompt = getSystemPrompt("cleanup", agentName);
		if (isTidyForm(text, answer, { prompt, isOwnPrompt })) return { text: answer };
		return keep({ messageKey: "dictation.tidying.unlike" });
	} catch (error) {
		if (calledOff.aborted) return { text };
		left.throwIfAborted();
		const { status } = error instanceof ServerFailure ? error : {};
		return keep({ code: errorCode(error), status, rawMessage: errorMessage(error) });
	}
}

/** Language models fall into loops as speech engines do. */
function withoutLoops(answer: string, cutsRunaway: boolean): string {
	const { text } = collapseTranscriptRepetition(answer);
	return cutsRunaway ? collapseTranscriptRepetition(truncateRunawayText(text).text).text : text;
}

/** Nobody waits longer for better words, and the next ones don't stand in line behind them. */
async function withinLimit(
	ask: (signal: AbortSignal) => Promise<string>,
	calledOff: AbortSignal,
): Promise<string> {
	calledOff.throwIfAborted();
	const late = new AbortController();
	const tooLate = () => late.abort(new ServerFailure("The model took too long", 408));
	const limit = setTimeout(tooLate, CLEANUP_LIMIT_MS);
	const signal = AbortSignal.any([late.signal, calledOff]);
	return orAborted(ask(signal), signal).finally(() => clearTimeout(limit));
}
