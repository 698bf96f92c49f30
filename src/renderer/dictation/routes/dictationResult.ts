import type { TidyWords } from "#renderer/dictation/routes/cleanupStep.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import {
	type LoopTruncationNotice,
	NO_SPEECH_CODE,
	type RepetitionNotice,
} from "#utils/speech/normalizeSttResult.ts";

/** What a recognition route made of a recording. Its text is empty when nothing was said. */
export interface DictationResult extends TidyWords {
	/** As it was recognised, before any cleanup. */
	rawText: string;
	/** The route that answered: "local", "local-parakeet", "openai-fallback" … */
	source: string;
	/** The one that was asked, if the route names one. */
	model?: string;
	timings?: { transcriptionProcessingDurationMs: number; reasoningProcessingDurationMs?: number };
	repetitionCollapsed?: RepetitionNotice;
	loopTruncated?: LoopTruncationNotice;
	/** Why words are missing in the text. The recording has them. */
	lossReason?: string;
	/** The id under which the account's cloud keeps it. */
	clientTranscriptionId?: string;
}

interface FailureDetails {
	code?: string;
	/** Of a server's answer. */
	status?: number;
	messageKey?: string;
	/** What the user can do about it, in words. */
	advice?: string;
	/** Recognition worked: the words were for the agent, who has no answer. */
	stage?: "agent";
	rawText?: string;
}
/** Why a route has no result. */
export class DictationFailure extends Error {
	constructor(
		message: string,
		readonly details: FailureDetails = {},
	) {
		super(message);
	}
}

/** Engines say it in their own words. */
export const isNoSpeechError = (error: unknown): boolean =>
	(error instanceof DictationFailure && error.details.code === NO_SPEECH_CODE) ||
	/no (?:speech|audio) detected|no text transcribed/i.test(errorMessage(error));
