/** Many models get the opening tag with their prompt, so that only the closing one is left in the answer. */
const LONE_END = /^(?:(?!<think)[\s\S])*?<\/think(?:ing)?>[ \t]*(?=\n|$)/i;
/** Whole thoughts. Tags within a line are text about tags, so an opener counts at the start of a line only. */
const BLOCKS = /(^|\n)(?:[ \t]*<(think|thinking)\b[^>]*>[\s\S]*?<\/\2>)+[ \t]*/gi;
/** Thoughts that were cut off. */
const OPEN_BLOCK = /(^|\n)[ \t]*<(?:think|thinking)\b[^>]*>[\s\S]*$/i;

/** A message of the format that marks its channels: thoughts, calls of tools, and the answer as "final". */
const CHANNEL_MESSAGE = /<\|(?:start|channel)\|>([\s\S]*?)<\|message\|>([\s\S]*?)(<\|(?:end|return)\|>|$)/gi;
const OPEN_ANALYSIS = /(?:<\|start\|>\w*)?<\|channel\|>\s*analysis\b[\s\S]*$/i;
const takeAnswer = (message: string, header: string, body: string, end: string): string => {
	if (/\bfinal\b/i.test(header)) return body;
	return end ? "" : message;
};

/** For an answer that still grows. */
export const withoutLoneThoughts = (text: string): string => text.replace(LONE_END, "");

export interface StrippedReasoning {
	text: string;
	/** With an empty text: the model has spent its whole reply on thoughts. */
	removedReasoning: boolean;
}

/**
 * Takes out what a model has thought, where its server leaves that in the answer. Matches narrowly: the result becomes
 * the user's text.
 */
export function stripReasoning(value: unknown): StrippedReasoning {
	const original = typeof value === "string" ? value.trim() : "";
	const text = original
		.replace(LONE_END, "")
		.replace(BLOCKS, "$1")
		.replace(CHANNEL_MESSAGE, takeAnswer)
		.replace(OPEN_BLOCK, "$1")
		.replace(OPEN_ANALYSIS, "")
		.trim();
	return { text, removedReasoning: text !== original };
}

export const stripReasoningText = (value: unknown): string => stripReasoning(value).text;
