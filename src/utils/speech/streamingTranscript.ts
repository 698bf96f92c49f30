import { countDistinctTokens } from "#utils/transcript/transcriptRepetition.ts";

interface StreamingSources {
	/** What the window heard while the session ran. */
	accumulated?: string;
	/** What the provider answered when it was stopped. */
	stopText?: string;
	/** The last words that weren't final yet. */
	partial?: string;
}
interface StreamingTranscript {
	text: string;
	source: "provider" | "accumulated" | "partial" | "none";
}

/**
 * The provider's answer includes words that are still on their way to the window, but one that timed out or loops
 * holds less: more different words win, then the longer text.
 */
export function resolveStreamingTranscript(sources: StreamingSources): StreamingTranscript {
	const accumulated = sources.accumulated?.trim() ?? "";
	const stopText = sources.stopText?.trim() ?? "";
	const partial = sources.partial?.trim() ?? "";
	if (stopText || accumulated) {
		const lead =
			countDistinctTokens(stopText) - countDistinctTokens(accumulated) ||
			stopText.length - accumulated.length;
		return lead >= 0 ? { text: stopText, source: "provider" } : { text: accumulated, source: "accumulated" };
	}
	return partial ? { text: partial, source: "partial" } : { text: "", source: "none" };
}
