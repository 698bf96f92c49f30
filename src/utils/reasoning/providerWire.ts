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
	/** It has reached its limit: the end is missing. */
	isCut: boolean;
	/** So much of the question has been read, where the server tells. */
	readTokens?: number;
}
export const messagesOf = (systemPrompt: string, text: string): ChatMessage[] => [
	{ role: "system", content: systemPrompt },
	{ role: "user", content: breakModelMarks(text) },
];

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
