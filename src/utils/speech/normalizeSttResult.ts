import { analyzeSegmentRepetition, truncateRunawayText } from "#utils/transcript/runawaySegment.ts";
import { collapseTranscriptRepetition } from "#utils/transcript/transcriptRepetition.ts";
import { isLikelySttRefusalOrCommentary, isTranscriptionAnnotationOnly } from "./sttRefusal.ts";

export const NO_SPEECH_CODE = "NO_SPEECH_DETECTED";
export const NO_SPEECH_MESSAGE = "No speech detected";

/** Repeated text was removed; nothing that was said is missing. */
export interface RepetitionNotice {
	unit: string;
	repeats: number;
	removedChars: number;
}
/** The engine got caught in a loop: what was said after it is missing. */
export interface LoopTruncationNotice {
	removedChars: number;
	uniqueRatio: number;
}
export type SttNormalizedResult =
	| {
			success: true;
			text: string;
			repetitionCollapsed?: RepetitionNotice;
			loopTruncated?: LoopTruncationNotice;
			/** With `loopTruncated`: the text before the cut, for the record. */
			uncutText?: string;
	  }
	| { success: false; code?: string; message: string };

export interface SttNormalizeOptions {
	/** The user's choice; on when absent. */
	truncateRunaway?: boolean;
	/** For engines that may chat instead of transcribing. Others would lose every dictated apology. */
	detectRefusal?: boolean;
}
/** An engine's answer as it came. */
interface SttProviderResult {
	success?: boolean;
	text?: string;
	message?: string;
	error?: string;
	code?: string;
}

const noSpeech = { success: false, code: NO_SPEECH_CODE, message: NO_SPEECH_MESSAGE } as const;

/** What every recognised text goes through before it is used: repairs first, then the question whether it is speech. */
export function normalizeSttResult(text: unknown, options: SttNormalizeOptions = {}): SttNormalizedResult {
	const {
		text: whole,
		collapsed,
		...notice
	} = collapseTranscriptRepetition(typeof text === "string" ? text.trim() : "");
	const cut = options.truncateRunaway === false ? null : cutLoop(whole);
	const final = (cut?.text ?? whole).trim();
	// After the repairs: a refusal in a loop is too long to be recognised as one.
	const isRefusal = options.detectRefusal === true && isLikelySttRefusalOrCommentary(final);
	if (!final || isRefusal || isTranscriptionAnnotationOnly(final)) return noSpeech;
	return {
		success: true,
		text: final,
		...(collapsed && { repetitionCollapsed: notice }),
		...(cut && { loopTruncated: cut.notice, uncutText: whole.trim() }),
	};
}

function cutLoop(whole: string): { text: string; notice: LoopTruncationNotice } | null {
	const { runaway, uniqueRatio } = analyzeSegmentRepetition(whole);
	if (!runaway) return null;
	// What is kept may still hold the beginning of the loop.
	const { text } = collapseTranscriptRepetition(truncateRunawayText(whole).text);
	return { text, notice: { removedChars: Math.max(0, whole.length - text.length), uniqueRatio } };
}

export function normalizeProviderSttResult(
	result: SttProviderResult | null | undefined,
	options: SttNormalizeOptions = {},
): SttNormalizedResult {
	if (!result) return noSpeech;
	if (result.success !== false) return normalizeSttResult(result.text, options);
	const message = result.message || result.error || "";
	if (result.code === NO_SPEECH_CODE || /no (?:speech|audio) detected/i.test(message)) return noSpeech;
	return {
		success: false,
		...(result.code !== undefined && { code: result.code }),
		message: message || "Transcription failed",
	};
}
