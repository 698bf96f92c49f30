import { insertAgentName, PROMPTS_BY_LOCALE, type PromptBundle } from "#locales/prompts.ts";
import { getLanguageInstruction } from "#locales/transcriptionLanguages.ts";
import { normalizeUiLanguage } from "#locales/uiLanguages.ts";

export type PromptKind = "cleanup" | "dictationAgent" | "chatAgent";

const CHAT_AGENT_PROMPT =
	"You are a helpful voice assistant who answers concisely and in a conversational tone. Keep answers brief unless the user asks for detail. The user's words are transcribed speech, so be ready for informal phrasing.";
const TEXT_OF: Record<PromptKind, keyof PromptBundle | null> = {
	cleanup: "cleanupPrompt",
	dictationAgent: "fullPrompt",
	chatAgent: null,
};

export interface ResolvePromptOptions {
	/** The user's own text in place of the built-in one. */
	customPrompt?: string;
	agentName?: string | null;
	uiLanguage?: string;
	/** Of the speech: "auto", "de", "en-US". */
	language?: string;
	customDictionary?: readonly string[];
}

export function getDefaultPromptText(kind: PromptKind, uiLanguage?: string): string {
	const key = TEXT_OF[kind];
	return key ? PROMPTS_BY_LOCALE[normalizeUiLanguage(uiLanguage)][key] : CHAT_AGENT_PROMPT;
}

/** The words that the model should spell as the user does. */
export function appendDictionarySuffix(
	prompt: string,
	words: readonly string[] = [],
	uiLanguage?: string,
): string {
	if (words.length === 0) return prompt;
	return prompt + PROMPTS_BY_LOCALE[normalizeUiLanguage(uiLanguage)].dictionarySuffix + words.join(", ");
}

/** What a model is told before it reads what was said. The user's own prompt gets the same additions. */
export function resolvePrompt(kind: PromptKind, options: ResolvePromptOptions = {}): string {
	const { customPrompt, agentName, uiLanguage, language, customDictionary } = options;
	const template = customPrompt || getDefaultPromptText(kind, uiLanguage);
	const prompt = insertAgentName(template, agentName?.trim() || "Assistant");
	const instruction = getLanguageInstruction(language);
	const whole = instruction ? `${prompt}\n\n${instruction}` : prompt;
	return appendDictionarySuffix(whole, customDictionary, uiLanguage);
}
