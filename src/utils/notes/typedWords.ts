import { anySpelling } from "./plainSpelling.ts";

/** Between words, and behind them: whoever dictates into a search gets a full stop even behind a single one. */
const BETWEEN_WORDS = /[\s"“”„«»()]+|[,;:.!?…]+(?=\s|$)|[、。！？]+/u;

/** What people type into a search, word by word. */
export const typedWords = (query: string): string[] => {
	const words = query.split(BETWEEN_WORDS).filter(Boolean);
	return words.length > 0 ? words : [query.trim()].filter(Boolean);
};

/** Tells which texts have all of the words, in any order and spelling; all texts do while nothing is typed. */
export function findsTyped(query: string): (text: string) => boolean {
	const words = typedWords(query).map(anySpelling);
	return (text) => words.every((word) => text.search(word) >= 0);
}
