import { isWrittenWithoutBlanks } from "#utils/lib/isWrittenWithoutBlanks.ts";

const CLOSING = /^[\p{Pe}\p{Pf}.,;:!?…%]/u;
/**
 * "„" always opens, "“" only behind a blank: in German it closes. So do the signs before a question, a name or a price, but
 * not the one behind "100 €".
 */
const OPENING = /\p{Ps}$|(?:^|\s)["'\p{Pi}¿¡@#/]$|(?:^|[^\d\s]\s+)\p{Sc}$/u;

/** Words stand together there, but sentences are parted by a blank. */
const PARTS_SENTENCES = /[\p{scx=Thai}\p{scx=Lao}]/u;

/** It has room enough. */
const WIDE_MARK = /[\u3000-\u303f\uff00-\uff0f\uff1a-\uff1f]/;

/** Beside words without blanks: a sentence of another language, and not only a name. */
function isForeignSentence(text: string, edge: 0 | -1): boolean {
	const words = text.trim().split(/\s+/);
	const nearest = words.at(edge) ?? "";
	return !isWrittenWithoutBlanks(nearest) && (words.length > 1 || /[.!?]$/.test(nearest));
}

/** The text as it is written behind another one: "…tomorrow morning" and "the train leaves" must not stick together. */
export function partTexts(before: string, text: string): string {
	const [end = "", start = ""] = [Array.from(before).at(-1), Array.from(text).at(0)];
	const isParted = /^\s*$/.test(end) || /^\s*$/.test(start) || CLOSING.test(start) || OPENING.test(before);
	const isOneScript = !isForeignSentence(before, -1) && !isForeignSentence(text, 0);
	const isJoined =
		isWrittenWithoutBlanks(end + start) &&
		!PARTS_SENTENCES.test(end + start) &&
		(isOneScript || WIDE_MARK.test(end + start));
	return isParted || isJoined ? text : ` ${text}`;
}
