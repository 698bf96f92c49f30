import { isSegmentForm } from "#utils/transcript/storedTranscript.ts";

/** More have no bit of their own in a number. */
export const MAX_WORDS = 30;

/**
 * For SQL: which of the words a text has, one a line, in capitals or not: 1 for the first, 2 for the second, 4 for the third,
 * and so on, added up; 0 for none. LIKE would go through each text once for each word, and knows the capitals of English
 * letters alone.
 */
export function createSays(): (text: unknown, words: unknown) => number {
	let current: ({ words: unknown } & ReturnType<typeof readWords>) | undefined;
	return (text, words) => {
		if (typeof text !== "string") return 0;
		if (current?.words !== words) current = { words, ...readWords(String(words)) };
		const { any, bits, all } = current!;
		const isTranscript = isSegmentForm(text);
		let found = 0;
		for (const { 0: word, index } of text.matchAll(any)) {
			const bit = bits.get(word.toLowerCase()) ?? 1;
			if (found & bit || (isTranscript && !isSpoken(text, index, index + word.length))) continue;
			found |= bit;
			if (found === all) break;
		}
		return found;
	};
}

function readWords(list: string) {
	const words = list.split("\n");
	const patterns = words
		.toSorted((one, other) => other.length - one.length) // "plan" would hide "planet"
		.map((word) => word.replace(/[\\^$.*+?()[\]{}|]/g, "\\$&"));
	const bits = new Map(words.map((word, place) => [word.toLowerCase(), 1 << Math.min(place, MAX_WORDS - 1)]));
	const all = [...bits.values()].reduce((sum, bit) => sum | bit, 0);
	return { any: new RegExp(patterns.join("|"), "giu"), bits, all };
}

const isLetter = (sign: string | undefined): boolean => sign !== undefined && /\w/.test(sign);
/** Lines of a transcript are stored with names such as "speaker" around them, which nobody has said. */
function isSpoken(text: string, start: number, end: number): boolean {
	while (isLetter(text[start - 1])) start--;
	while (isLetter(text[end])) end++;
	return text[start - 1] !== '"' || text[end] !== '"' || text.endsWith('"text":', start - 1);
}
