import { isWrittenWithoutBlanks } from "#utils/lib/isWrittenWithoutBlanks.ts";

/** Where a text has these words, -1 where it hasn't. "No" isn't said in "I know". */
export function findWords(text: string, words: string, from = 0): number {
	const isCut = (place: number) => {
		const edge = text.slice(Math.max(0, place - 1), place + 1);
		return /^[\p{L}\p{M}\p{N}]{2}$/u.test(edge) && !isWrittenWithoutBlanks(edge);
	};
	let start = text.indexOf(words, from);
	while (start >= 0 && (isCut(start) || isCut(start + words.length))) start = text.indexOf(words, start + 1);
	return start;
}
