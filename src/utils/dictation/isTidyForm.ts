import { isWrittenWithoutBlanks } from "#utils/lib/isWrittenWithoutBlanks.ts";

/** So many of its first letters nobody says by chance. */
const PROMPT_START = 80;
/** Shorter words may grow or shrink by any measure: "uh five thirty" is "5:30". */
const SHORT_CHARS = 80;
const MOST_GROWTH = 3;
/** Fewer words may become others: a sign, a name, an abbreviation. */
const FEWEST_WORDS = 4;

const segmenter = new Intl.Segmenter(undefined, { granularity: "word" });
export const wordsOf = (text: string): Set<string> =>
	new Set(
		Array.from(segmenter.segment(text.toLowerCase()))
			.filter(({ isWordLike }) => isWordLike)
			.map(({ segment }) => segment),
	);

/**
 * Whether an answer can be what was said, tidied up. Small models answer it, refuse it, or repeat what they were told. A
 * prompt of the user's own may ask for anything: another language, or a whole letter.
 */
export function isTidyForm(
	said: string,
	answer: string,
	{ prompt, isOwnPrompt }: { prompt: string; isOwnPrompt: boolean },
): boolean {
	if (answer.includes(prompt.slice(0, PROMPT_START))) return false;
	if (isOwnPrompt) return true;
	if (answer.length > MOST_GROWTH * Math.max(said.length, SHORT_CHARS / MOST_GROWTH)) return false;
	if (said.length > SHORT_CHARS && answer.length * MOST_GROWTH < said.length) return false;
	// One script of Chinese may be wanted for the other.
	if (isWrittenWithoutBlanks(said) && isWrittenWithoutBlanks(answer)) return true;
	const [known, words] = [wordsOf(said), [...wordsOf(answer)]];
	if (words.length < FEWEST_WORDS && !isWrittenWithoutBlanks(answer))
		return (known.size < FEWEST_WORDS && beginAlike(words, [...known])) || isShortForm(said, answer);
	return words.filter((word) => known.has(word)).length * 3 >= words.length;
}

/** "Et cetera" may be "etc.", but "thank you" isn't "You're welcome!" */
const beginAlike = (words: string[], said: string[]) =>
	words.every((word) => said.some((other) => other[0] === word[0]));

/** Figures, addresses and what was spelled: "half past five" may be "5:30", but a question isn't "Yes." */
function isShortForm(said: string, answer: string): boolean {
	const parts = answer.match(/[\p{L}\p{M}]+(?:['’][\p{L}\p{M}]+)*|\d/gu) ?? [];
	/** As a word, or spelled. */
	const isSaid = (part: string) =>
		new RegExp(`(?<![\\p{L}\\p{M}])${Array.from(part).join(" ?")}(?![\\p{L}\\p{M}])`, "iu").test(said);
	return parts.some((part) => /\d/.test(part) || isSaid(part));
}
