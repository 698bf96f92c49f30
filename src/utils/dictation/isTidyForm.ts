import { chineseScriptOf } from "#utils/lib/chineseScripts.ts";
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
	if (isWrittenWithoutBlanks(said) && isWrittenWithoutBlanks(answer)) return hasSameSigns(said, answer);
	const [known, words] = [wordsOf(said), [...wordsOf(answer)]];
	if (words.length < FEWEST_WORDS && !isWrittenWithoutBlanks(answer))
		return (known.size < FEWEST_WORDS && beginAlike(words, [...known])) || isShortForm(said, answer);
	return words.filter((word) => known.has(word)).length * 3 >= words.length;
}

const KANA = /[\p{sc=Hiragana}\p{sc=Katakana}]/u;
/** Letters without numbers, which may be written in figures. */
const signsOf = (text: string): string[] =>
	text.replace(/[一二三四五六七八九十百千万萬零〇两兩]/g, "").match(/[\p{L}\p{M}]/gu) ?? [];
const scriptOf = (signs: string[]) => signs.map(chineseScriptOf).find((script) => script !== null);
/**
 * Where no blanks part words, two signs in a row stand for one: half of them must have been said. One script of Chinese may
 * be wanted for the other; a sign that only one of them has then counts as any such sign.
 */
function hasSameSigns(said: string, answer: string): boolean {
	const [known, signs] = [signsOf(said), signsOf(answer)];
	const isOtherScript = !KANA.test(said) && scriptOf(known) !== scriptOf(signs);
	const length = signs.length < FEWEST_WORDS ? 1 : 2;
	const partsOf = (all: string[]) => {
		const alike = isOtherScript ? all.map((sign) => (chineseScriptOf(sign) ? "" : sign)) : all;
		return alike.slice(length - 1).map((_, at) => alike.slice(at, at + length).join(" "));
	};
	const heard = new Set(partsOf(known));
	const parts = partsOf(signs);
	return parts.filter((part) => heard.has(part)).length * 2 >= parts.length;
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
