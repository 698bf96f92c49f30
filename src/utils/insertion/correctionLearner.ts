import { editDistance } from "#utils/lib/editDistance.ts";
import { partWords } from "#utils/lib/partWords.ts";

/** Of the words pasted: where fewer are found again, the field holds another text. */
const LEAST_FOUND = 0.3;
/** Of the words pasted: whoever changes more has rewritten the text. */
const MOST_CHANGED = 0.5;
/** Of a word's letters: beyond it, another word was wanted. */
const MOST_DIFFERENT = 0.65;
/** The same where already the first letter is another one, as in "Friday" for "Monday". */
const MOST_DIFFERENT_START = 0.4;
const SHORTEST_WORD = 3;
/** Comparing texts of many pages would hold everything else up, for one word. */
const MOST_COMPARISONS = 4_000_000;

interface Word {
	/** As it was typed, without the punctuation around it. */
	text: string;
	key: string;
}
const splitWords = (text: string): Word[] =>
	text
		.split(/\s+/)
		.flatMap(partWords)
		.map((piece) => piece.replace(/^[^\p{L}\p{M}\p{N}_]+|[^\p{L}\p{M}\p{N}_]+$/gu, ""))
		.filter(Boolean)
		.map((word) => ({ text: word, key: word.toLowerCase() }));

/** The words of the field that stand where the pasted ones stood. Null when the pasted text is still there as it was. */
function findEdited(pasted: string, words: readonly Word[], field: string): readonly Word[] | null {
	const found = splitWords(field);
	if (field.length <= 1.5 * pasted.length) return found;
	if (field.includes(pasted)) return null;
	let best = { score: LEAST_FOUND * words.length, start: -1 };
	for (let start = 0; start + words.length <= found.length; start++) {
		let score = 0;
		for (let at = 0; at < words.length; at++) if (found[start + at]!.key === words[at]!.key) score++;
		if (score > best.score || (best.start < 0 && score === best.score)) best = { score, start };
	}
	return best.start < 0 ? found : found.slice(best.start, best.start + words.length);
}

/** Words that others have taken the place of: of several in a row, the last one, and the first of the new ones. */
function findSubstitutions(before: readonly Word[], after: readonly Word[]): [was: Word, is: Word][] {
	const width = after.length + 1;
	const common = new Uint32Array((before.length + 1) * width); // the most words that both have in the same order
	for (let row = 1; row <= before.length; row++) {
		for (let column = 1; column < width; column++) {
			const at = row * width + column;
			common[at] =
				before[row - 1]!.key === after[column - 1]!.key
					? common[at - width - 1]! + 1
					: Math.max(common[at - width]!, common[at - 1]!);
		}
	}
	const substitutions: [Word, Word][] = [];
	let [row, column] = [before.length, after.length];
	let added: Word | null = null; // right behind the word that is looked at
	while (row > 0 || column > 0) {
		const [was, is] = [before[row - 1], after[column - 1]];
		const at = row * width + column;
		if (was && is && was.key === is.key) {
			[row, column, added] = [row - 1, column - 1, null];
		} else if (is && (!was || common[at - 1]! >= common[at - width]!)) {
			[column, added] = [column - 1, is];
		} else if (was) {
			if (added) substitutions.unshift([was, added]);
			[row, added] = [row - 1, null];
		}
	}
	return substitutions;
}

/** What was changed of the pasted text. Null: the field holds another one. */
function findChanges(pasted: string, field: string): [was: Word, is: Word][] | null {
	const before = splitWords(pasted);
	const after = findEdited(pasted, before, field);
	if (!after) return [];
	if (before.length * after.length > MOST_COMPARISONS) return null;
	const changes = findSubstitutions(before, after);
	return changes.length > MOST_CHANGED * before.length ? null : changes;
}

/** Doses and dates are others the next time, and models would be told to spell them so. */
const isNumber = (word: string): boolean => !/^\P{N}*\p{L}/u.test(word);
/** "Letters" for "letter" is a change of mind, and half of a word has just been begun. */
function isOtherWord({ key: was }: Word, { key: is }: Word): boolean {
	if (was.startsWith(is) || is.startsWith(was)) return true;
	const difference = editDistance(was, is) / Math.max(was.length, is.length);
	return difference > (was[0] === is[0] ? MOST_DIFFERENT : MOST_DIFFERENT_START);
}

/**
 * The word that the user has put right in a text that was pasted, if the dictionary lacks it. `former` is what the field held
 * the last time: people change one place after the other. Null: something else has come into the field, of which nothing is
 * to be learned.
 */
export function extractCorrections(
	pasted: string,
	field: string,
	dictionary: readonly string[],
	former = pasted,
): string[] | null {
	if (!pasted || !field || former === field) return [];
	const known = new Set((findChanges(pasted, former) ?? []).map(([was, is]) => `${was.key} ${is.key}`));
	const changes = findChanges(pasted, field)?.filter(([was, is]) => !known.has(`${was.key} ${is.key}`));
	if (!changes || changes.length > 1) return null;
	const [change] = changes;
	if (!change) return [];
	const [was, is] = change;
	const isKnown = dictionary.some((word) => word.toLowerCase() === is.key);
	const isLearned =
		!isKnown && is.text.length >= SHORTEST_WORD && !isNumber(is.text) && !isOtherWord(was, is);
	return isLearned ? [is.text] : [];
}
