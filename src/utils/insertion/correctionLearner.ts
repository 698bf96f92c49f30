import { editDistance } from "#utils/lib/editDistance.ts";
import { partWords } from "#utils/lib/partWords.ts";

/** Of the words pasted: where fewer are found again, the field holds another text. */
const LEAST_FOUND = 0.3;
/** Of the words pasted: whoever changes more has rewritten the text. */
const MOST_CHANGED = 0.5;
/** Of a word's letters: beyond it, another word was wanted. */
const MOST_DIFFERENT = 0.65;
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

/** The words that the user has put right in a text that was just pasted, and that the dictionary lacks. */
export function extractCorrections(
	pasted: string,
	field: string,
	dictionary: readonly string[] | null | undefined,
): string[] {
	if (!pasted || !field || pasted === field) return [];
	const before = splitWords(pasted);
	const after = findEdited(pasted, before, field);
	if (!after || before.length * after.length > MOST_COMPARISONS) return [];
	const substitutions = findSubstitutions(before, after);
	if (substitutions.length > MOST_CHANGED * before.length) return [];
	const known = new Set((Array.isArray(dictionary) ? dictionary : []).map((word) => word.toLowerCase()));
	const isLearned = ([was, is]: [Word, Word]): boolean => {
		if (known.has(is.key) || is.text.length < SHORTEST_WORD) return false;
		const difference = editDistance(was.key, is.key) / Math.max(was.key.length, is.key.length);
		if (difference > MOST_DIFFERENT) return false;
		known.add(is.key);
		return true;
	};
	return substitutions.filter(isLearned).map(([, is]) => is.text);
}
