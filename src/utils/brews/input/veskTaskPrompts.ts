import {
	BASE_SYSTEM_PROMPT,
	DICTIONARY_SUFFIX,
	MEETING_SYSTEM_PROMPT,
	OUTPUT_CONTRACT,
	REDUCE_SYSTEM_PROMPT,
} from "#config/brewPrompts.ts";

export interface PromptParts {
	/** The transcript says who spoke. */
	isMeetingNote: boolean;
	transcriptBlock?: string;
	/** The VeskTask's own. */
	actionPrompt?: string | null;
	customDictionary?: readonly string[];
	/** In the language of the interface; in English without it. */
	applyDictionary?: (prompt: string, words?: readonly string[]) => string;
}

/** What a model is told before it reads a note. Names matter in what was said, so only that gets the dictionary. */
export function buildVeskTaskSystemPrompt(parts: PromptParts): string {
	const { isMeetingNote, transcriptBlock, actionPrompt } = parts;
	const { customDictionary, applyDictionary = appendDictionarySuffix } = parts;
	const rules = isMeetingNote ? MEETING_SYSTEM_PROMPT : BASE_SYSTEM_PROMPT;
	const words = transcriptBlock ? customDictionary : undefined;
	return applyDictionary(rules + (actionPrompt ?? ""), words) + OUTPUT_CONTRACT;
}

/** For joining partial summaries, which were already written with the dictionary. */
export const buildReduceSystemPrompt = (actionPrompt?: string | null): string =>
	REDUCE_SYSTEM_PROMPT + (actionPrompt ?? "") + OUTPUT_CONTRACT;

const appendDictionarySuffix = (prompt: string, words: readonly string[] = []): string =>
	words.length === 0 ? prompt : prompt + DICTIONARY_SUFFIX + words.join(", ");
