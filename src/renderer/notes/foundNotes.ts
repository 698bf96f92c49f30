import type { ListedNote } from "#types/store.ts";
import { joinFound } from "#utils/notes/joinFound.ts";
import { findsTyped, typedWords } from "#utils/notes/typedWords.ts";

/** A backslash only keeps a sign from being a format. */
const withPlainSigns = (text: string): string => text.replaceAll("\\", "");
/** The store looks for the parts of others: of "10:30" for both numbers, of "C++" for all that begins with a C. */
const isOnlyLetters = (word: string): boolean => /^[\p{L}\p{M}\p{N}]+$/u.test(word);

interface Search {
	query: string;
	found: readonly ListedNote[] | null;
	isBehind: boolean;
}
/**
 * Of the notes that are here those that have the typed words, at once; with them and behind them what the store has found,
 * which knows older summaries, too. Until its answer is there, the former one only tells where to look.
 */
export function foundNotes(listed: readonly ListedNote[], { query, found, isBehind }: Search): ListedNote[] {
	const isWanted = findsTyped(withPlainSigns(query));
	const hasWords = ({ title, content, enhanced_content }: ListedNote) =>
		isWanted(withPlainSigns(`${title}\n${content}\n${enhanced_content ?? ""}`));
	const isStoreSure = !isBehind && typedWords(query).every(isOnlyLetters);
	const sure = new Set(isStoreSure ? found?.map(({ id }) => id) : []);
	return joinFound(listed, found ?? []).filter((note) => sure.has(note.id) || hasWords(note));
}
