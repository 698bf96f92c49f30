import { isWrittenWithoutBlanks } from "#utils/lib/isWrittenWithoutBlanks.ts";

const CLOSING = /^[\p{Pe}\p{Pf}.,;:!?…%]/u;
/**
 * "„" always opens, "“" only behind a blank: in German it closes. So do the signs before a question, a name or a price, but
 * not the one behind "100 €".
 */
const OPENING = /\p{Ps}$|(?:^|\s)["'\p{Pi}¿¡@#/]$|(?:^|[^\d\s]\s+)\p{Sc}$/u;

/** Words stand together there, but sentences are parted by a blank. */
const PARTS_SENTENCES = /[\p{scx=Thai}\p{scx=Lao}]/u;

/** The text as it is written behind another one: "…tomorrow morning" and "the train leaves" must not stick together. */
export function partTexts(before: string, text: string): string {
	const [end = "", start = ""] = [Array.from(before).at(-1), Array.from(text).at(0)];
	const isParted = /^\s*$/.test(end) || /^\s*$/.test(start) || CLOSING.test(start) || OPENING.test(before);
	const isJoined = isWrittenWithoutBlanks(end + start) && !PARTS_SENTENCES.test(end + start);
	return isParted || isJoined ? text : ` ${text}`;
}
