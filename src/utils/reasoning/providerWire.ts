import type { Purpose } from "#types/reasoning.ts";
import { breakModelMarks } from "./modelMarks.ts";
import { stripReasoningText } from "./reasoningText.ts";

/** What the servers of language models have in common, whoever they are. */
export interface ChatMessage {
	role: "system" | "user";
	content: string;
}
export interface ModelAnswer {
	text: string;
	/** The end is missing. */
	isCut: boolean;
	/** So much of the question has been read, where the server tells. */
	readTokens?: number;
}
export const messagesOf = (systemPrompt: string, text: string): ChatMessage[] => [
	{ role: "system", content: systemPrompt },
	{ role: "user", content: breakModelMarks(text) },
];

/** What services call the end of a whole answer, the limit of its length, and what those at home call a broken one. */
const WHOLE = /^(?:stop|completed|end_turn|stop_sequence)$/i;
const LIMIT = /^(?:length|incomplete|max_(?:output_)?tokens)$/i;
const BROKEN = /^(?:error|failed|content_filter)$/i;
/**
 * Why an answer has ended says whether it is whole: so is one that names no reason. Services find new reasons to break one
 * off, while servers of one's own have words of their own for its end.
 */
export function isCutBy(reason: unknown, text: string, isOwn = false): boolean {
	if (typeof reason !== "string") return false;
	if (LIMIT.test(reason)) return true;
	// Without a word there is no half of an answer
	return text.trim() !== "" && (isOwn ? BROKEN.test(reason) : !WHOLE.test(reason));
}

/**
 * Nobody may take half an answer for a whole one. A tidied text that was cut would lose the end of what was said, so the
 * words stay as they are.
 */
export function wholeAnswer({ text, isCut }: ModelAnswer, input: string, purpose?: Purpose): string {
	if (isCut && purpose === "cleanup") return input;
	// Thoughts are known by what follows them, so they go before the mark is there.
	const said = isCut && stripReasoningText(text);
	return said ? `${said} …` : text;
}

type Loose = Record<string, unknown>;
export const recordOf = (value: unknown): Loose => (value instanceof Object ? (value as Loose) : {});
export const recordsIn = (value: unknown): Loose[] => (Array.isArray(value) ? value.map(recordOf) : []);
export const firstText = (values: unknown[]): string =>
	values.map((value) => (typeof value === "string" ? value.trim() : "")).find(Boolean) ?? "";

/** Why there is no answer, as the server says it; empty when it says nothing. */
export function readErrorText(reply: unknown): string {
	const { error, message } = recordOf(reply);
	const { message: reason, code } = recordOf(error);
	return firstText([error, reason, code, message]);
}
