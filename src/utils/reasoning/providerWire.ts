import { getOpenAiApiConfig } from "#utils/catalogue/cloudModels.ts";
import { breakModelMarks } from "./modelMarks.ts";

/** What language models' servers are sent, and what is read from their answers, whoever they are. */
export interface ChatMessage {
	role: "system" | "user";
	content: string;
}
export interface ModelAnswer {
	text: string;
	/** It has reached its limit: the end is missing. */
	isCut: boolean;
}
/** OpenAI has new names for its new models, wherever these run. All others know the older ones, some nothing else. */
export const chatOptionsOf = (provider: string, model: string): ReturnType<typeof getOpenAiApiConfig> =>
	provider === "openai" || (provider === "custom" && /^(?:gpt-|chatgpt|o\d)/.test(model))
		? getOpenAiApiConfig(model)
		: { tokenParam: "max_tokens", supportsTemperature: true };

/** Nobody may take half an answer for a whole one. */
export const markEnd = ({ text, isCut }: ModelAnswer): string => (isCut && text ? `${text} …` : text);

export const messagesOf = (systemPrompt: string, text: string): ChatMessage[] => [
	{ role: "system", content: systemPrompt },
	{ role: "user", content: breakModelMarks(text) },
];

type Loose = Record<string, unknown>;
const recordOf = (value: unknown): Loose => (value instanceof Object ? (value as Loose) : {});
const recordsIn = (value: unknown): Loose[] => (Array.isArray(value) ? value.map(recordOf) : []);
const textOf = (value: unknown): string => (typeof value === "string" ? value.trim() : "");
const firstText = (values: unknown[]): string => values.map(textOf).find(Boolean) ?? "";

/** What a model has said in the newer form of OpenAI's servers. */
export const outputTexts = (reply: unknown): string[] =>
	recordsIn(recordOf(reply).output)
		.filter(({ type }) => type === "message")
		.flatMap(({ content }) => recordsIn(content))
		.flatMap(({ type, text }) => (type === "output_text" && typeof text === "string" ? text : []));

/** Of either form in which servers of OpenAI's kind answer; null when the reply is no answer at all. */
export function readOpenAiAnswer(reply: unknown): ModelAnswer | null {
	const { output, output_text, choices, status } = recordOf(reply);
	if (!Array.isArray(output) && !Array.isArray(choices) && typeof output_text !== "string") return null;
	const chosen = recordsIn(choices).flatMap(({ message, delta, text }) => {
		const { content } = recordOf(message ?? delta);
		return [content, ...recordsIn(content).map((part) => part.text), text];
	});
	return {
		text: firstText([...outputTexts(reply), output_text, ...chosen]),
		isCut: status === "incomplete" || recordsIn(choices)[0]?.finish_reason === "length",
	};
}

interface GeminiRequest {
	systemPrompt: string;
	text: string;
	temperature: number;
	maxTokens: number;
	disableThinking?: boolean;
}
export const geminiBody = (request: GeminiRequest): object => ({
	contents: [{ parts: [{ text: `${request.systemPrompt}\n\n${request.text}` }] }],
	generationConfig: {
		temperature: request.temperature,
		maxOutputTokens: request.maxTokens,
		thinkingConfig: { ...(request.disableThinking && { thinkingBudget: 0 }), includeThoughts: false },
	},
});

const firstCandidate = (reply: unknown): Loose => recordsIn(recordOf(reply).candidates)[0] ?? {};
/** What Gemini has said, without its thoughts. */
export const geminiTexts = (reply: unknown): string[] =>
	recordsIn(recordOf(firstCandidate(reply).content).parts).flatMap(({ thought, text }) =>
		!thought && typeof text === "string" ? text : [],
	);

export function readGeminiAnswer(reply: unknown): ModelAnswer {
	const { finishReason } = firstCandidate(reply);
	return {
		text: geminiTexts(reply).map(textOf).filter(Boolean).join("\n\n"),
		isCut: finishReason === "MAX_TOKENS",
	};
}

/** Why there is no answer, as the server says it; empty when it says nothing. */
export function readErrorText(reply: unknown): string {
	const { error, message } = recordOf(reply);
	const { message: reason, code } = recordOf(error);
	return firstText([error, reason, code, message]);
}
