import { anySpelling } from "#utils/notes/plainSpelling.ts";
import { isSegmentForm } from "#utils/transcript/storedTranscript.ts";

/** More have no bit of their own in a number. */
export const MAX_WORDS = 30;

/**
 * For SQL: which of the words a text has, one a line, in any spelling: 1 for the first, 2 for the second, 4 for the third,
 * and so on, added up; 0 for none. LIKE knows the capitals of English letters alone.
 */
export function createSays(): (text: unknown, words: unknown) => number {
	let current: { words: unknown; patterns: RegExp[] } | undefined;
	return (text, words) => {
		if (typeof text !== "string") return 0;
		if (current?.words !== words) current = { words, patterns: String(words).split("\n").map(anySpelling) };
		const isTranscript = isSegmentForm(text);
		return current!.patterns.reduce((found, pattern, place) => {
			const bit = 1 << Math.min(place, MAX_WORDS - 1);
			return isSaid(text, pattern, isTranscript) ? found | bit : found;
		}, 0);
	};
}

function isSaid(text: string, pattern: RegExp, isTranscript: boolean): boolean {
	pattern.lastIndex = 0;
	for (let match = pattern.exec(text); match; match = pattern.exec(text)) {
		if (!isTranscript || isSpoken(text, match.index, pattern.lastIndex)) return true;
	}
	return false;
}

const isLetter = (sign: string | undefined): boolean => sign !== undefined && /\w/.test(sign);
/** Lines of a transcript are stored with names such as "speaker" around them, which nobody has said. */
function isSpoken(text: string, start: number, end: number): boolean {
	while (isLetter(text[start - 1])) start--;
	while (isLetter(text[end])) end++;
	return text[start - 1] !== '"' || text[end] !== '"' || text.endsWith('"text":', start - 1);
}
