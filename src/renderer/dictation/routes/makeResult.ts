/*
 * Takes a recording's words from recognition to the finished result, whatever route supplies them.
 * The route passes a `hear` function; its text is normalised, handed to the cleanup and agent
 * step, and joined with the timings and any signs of loss. Each stage fails in its own way: errors
 * of `hear` pass through untouched, text that can't be used gets the no-speech code, and a failed
 * agent step is marked with the stage "agent". Routes read that mark through isAgentFailure to
 * decide whether another engine may be asked.
 */
import { i18n } from "#renderer/app/i18n.ts";
import type { SettingsValues } from "#renderer/settings/settingsState.ts";
import type { HeardSpeech } from "#types/speech.ts";
import { errorCode, errorMessage } from "#utils/lib/errorMessage.ts";
import { ServerFailure } from "#utils/reasoning/serverFailure.ts";
import { NO_SPEECH_CODE, normalizeSttResult } from "#utils/speech/normalizeSttResult.ts";
import type { AskCloud, TidyWords } from "./cleanupStep.ts";
import { DictationFailure, type DictationResult } from "./dictationResult.ts";

export interface ResultNeeds {
	settings: () => SettingsValues;
	/** The cleanup and agent step. */
	processTranscription(text: string, source: string, askCloud?: AskCloud): Promise<TidyWords>;
}

/** What every route does with a recogniser's text: it is repaired, then tidied up. */
export async function makeResult(
	source: string,
	hear: () => Promise<HeardSpeech>,
	needs: ResultNeeds,
	askCloud?: AskCloud,
): Promise<DictationResult> {
	const startedAt = performance.now();
	const { text: heard, incomplete } = await hear();
	const recognisedAt = performance.now();
	// The settings are read after recognition, so a change made while the engine worked still
	// counts.
	const result = normalizeSttResult(heard, { truncateRunaway: needs.settings().removeTranscriptionLoops });
	if (!result.success) throw new DictationFailure(result.message, { code: NO_SPEECH_CODE });
	const { text: rawText, uncutText, repetitionCollapsed, loopTruncated } = result;
	const answering = needs.processTranscription(rawText, source, askCloud);
	const words = await answering.catch((error: unknown) => {
		const { status } = error instanceof ServerFailure ? error : {};
		// The raw text travels with the failure, so the words already heard aren't lost with the
		// agent's answer.
		const details = { code: errorCode(error), status, stage: "agent", rawText } as const;
		throw new DictationFailure(errorMessage(error), details);
	});
	// With marks at 100, 850.4 and 1200 ms, recognition counts as 750 ms and the agent step as 350
	// ms.
	const timings = {
		transcriptionProcessingDurationMs: Math.round(recognisedAt - startedAt),
		reasoningProcessingDurationMs: Math.round(performance.now() - recognisedAt),
	};
	// `words` comes first, so the keys after it win. The optional keys are absent, not false, when
	// they don't apply.
	return {
		...words,
		rawText: uncutText ?? rawText,
		source,
		timings,
		...(incomplete && { lossReason: i18n.t("speech.partsMissing") }),
		...(repetitionCollapsed && { repetitionCollapsed }),
		...(loopTruncated && { loopTruncated }),
	};
}

/** The recogniser did its work, and the words are worth more than a second opinion. */
export const isAgentFailure = (error: unknown): boolean =>
	error instanceof DictationFailure && error.details.stage === "agent";
