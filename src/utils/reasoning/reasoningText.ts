import { ServerFailure } from "./serverFailure.ts";

/**
 * Many models get the opening tag with their prompt, so that only the closing one is left in the answer. That may follow
 * without a blank; a text about tags has one there, or a sign that ends something.
 */
const LONE_END =
	/^(?:(?!<think)[\s\S])*?<\/think(?:ing)?>(?:[ \t]*(?=\n|$)|(?=[\p{L}\p{N}#¿¡“„«「]|[-*+>] |[*_]{1,3}[\p{L}\p{N}]))/iu;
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

/** Signs that end a message, where a server doesn't know them, with what the model then says as somebody else. */
const LEFT_END =
	/(?:<\|(?:im_end|eot_id|end_of_text|endoftext|end|return)\|>|<(?:end_of_turn|eos)>|(?<!<s>[^<]*)<\/s>)\s*(?:$|<(?:\||start_of_turn>)[\s\S]*$)/;
const OTHER_THOUGHTS = /^(?:<(thought|reasoning)>[\s\S]*?<\/\1>|\[THINK\][\s\S]*?\[\/THINK\])\s*/i;
const ANSWER_TAG = /^<(answer|response|output)>([\s\S]*?)(?:<\/\1>)?$/i;
/** What a model wants to have said, without thoughts and what its training has put around it. */
export const answerIn = (reply: string): string =>
	stripReasoningText(reply)
		.replace(LEFT_END, "")
		.replace(OTHER_THOUGHTS, "")
		.trim()
		.replace(ANSWER_TAG, "$2")
		.trim();

/** It has answered, and said nothing: asked again, it would cost as much. */
const NO_CONTENT = 204;
/** The answer becomes the user's text: thoughts are taken out, and nothing else is none. */
export function readCompletion(content: string, name: string, isCut = false): string {
	const text = answerIn(content);
	if (text) return text;
	const nothing = isCut
		? "reached token limit before generating response. Try a shorter input or increase max tokens."
		: "returned empty response";
	const thoughts =
		"spent the whole reply on reasoning and returned no notes. Turn off thinking for this model in Settings, or choose a model that does not reason.";
	throw new ServerFailure(
		`${name} ${stripReasoning(content).removedReasoning ? thoughts : nothing}`,
		NO_CONTENT,
	);
}
