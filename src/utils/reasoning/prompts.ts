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

/** When the chat agent should use which of its tools. */
const TOOL_INSTRUCTIONS: Record<string, string> = {
	search_notes:
		"Use search_notes to look through the user's past meetings, discussions and notes before you answer from memory.",
	get_note:
		"Use get_note to read a whole note by its id: the current note's id if the context gives it, else one that search_notes has found.",
	create_note:
		"Use create_note when the user asks you to create, write or compose a note. If it goes into a folder, call list_folders first and take a folder whose name fits the topic, even if the user named none; be tolerant of case, plurals and typos, and make a new folder only when nothing fits.",
	update_note:
		"Use update_note to change a note's title, content or folder; find its id as for get_note. To move it, call list_folders first and take a folder that fits.",
	list_folders:
		"Call list_folders before create_note or update_note whenever a note goes into a folder, so that no near-duplicates arise.",
	web_search: "Use web_search for current events, uncertain facts and whatever needs up-to-date information.",
	copy_to_clipboard: "Use copy_to_clipboard when the user asks you to copy something.",
	get_calendar_events: "Use get_calendar_events to look at the schedule, upcoming meetings and events.",
};

/** The chat agent's prompt with its tools, and with notes that may help it. */
export function getAgentSystemPrompt(
	tools: readonly string[] = [],
	noteContext = "",
	customPrompt?: string,
): string {
	const instructions = tools.flatMap((name) =>
		Object.hasOwn(TOOL_INSTRUCTIONS, name) ? [TOOL_INSTRUCTIONS[name]] : [],
	);
	const parts = [resolvePrompt("chatAgent", { customPrompt })];
	if (instructions.length > 0) parts.push(`You have access to tools. ${instructions.join(" ")}`);
	if (noteContext) {
		parts.push(
			"Below are notes from the user's library that may be relevant. Reference them naturally if they help answer the question.",
			noteContext,
		);
	}
	return parts.join("\n\n");
}

/** The words that a speech service should listen for. */
export const getWordBoost = (customDictionary: readonly string[] = []): string[] =>
	customDictionary.filter((word) => word.trim());
