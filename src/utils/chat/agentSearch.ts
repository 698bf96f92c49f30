import { isWrittenWithoutBlanks } from "#utils/lib/isWrittenWithoutBlanks.ts";
import { anySpelling } from "#utils/notes/plainSpelling.ts";

/** Words that say nothing about a topic. */
const STOP_WORDS = new Set(
	`a an and are as at be been but by can could did do does for from had has have how i if in into is it its me my no
	not of on or our so than that the their them then there these they this those to was we were what when where which who
	why will with would you your about any all also just more most some such only own same very
	и в во на с со о об по из за к от до для не же ли бы что кто как где когда какой какая какое какие сколько почему это был
	была было были есть я мы ты вы он она они мой моя мне нас нам у
	あの ある いくら いつ いる から こと この これ した して する その それ だれ です どこ ない なに ます まで 何
	的 了 是 在 我 你 他 她 和 有 吗 呢 嗎 什么 什麼 怎么 怎麼 多少 多少钱 多少錢 谁 誰 哪
	ที่ และ ของ เป็น ใน มี ได้ ไหม อะไร เท่า ไร เท่าไร เท่าไหร่ ไหร่ ไหน ใคร คือ นี้ นั้น`.split(/\s+/),
);
/** Particles, which stand as words of their own there. */
const HIRAGANA = /^\p{Script=Hiragana}$/u;
/** Korean ones are written with their word, and another one may stand in the note. */
const KOREAN_PARTICLE =
	/(?<=\p{Script=Hangul}{2})(?:에서는|에서|에게|까지|부터|으로|은|는|이|가|을|를|의|에|로|와|과|도|만)$/u;
/** Russian words end differently in the question and in the note. */
const RUSSIAN_ENDING =
	/(?<=\p{Script=Cyrillic}{3})(?:[аяоеыиую]ми|[ое]го|[ое]му|[аяыи]х|[ое]в|[ыиое]й|[ая]я|[ое]е|[ыи]е|[ую]ю|[оеая]м|и[юяи]|[аяоеыиуюьй])$/iu;
const MAX_QUERY_CHARS = 2000;
const MAX_TERMS = 8;
const MAX_HITS = 5;

export interface AgentSearchQuery {
	/** Lower case. */
	terms: string[];
	/** For the full-text index: any of the terms, each as the beginning of a word. Null: nothing to search for. */
	match: string | null;
}

const words = new Intl.Segmenter(undefined, { granularity: "word" });
/** Where no blanks part words, a dictionary does. */
const wordsIn = (part: string): string[] =>
	isWrittenWithoutBlanks(part)
		? Array.from(words.segment(part), ({ segment }) => segment)
		: [part.replace(KOREAN_PARTICLE, "").replace(RUSSIAN_ENDING, "")];

/** What names and things are written with: capitals, figures, in Japanese more than hiragana. */
const NAME_SIGN = /[\p{Lu}\p{N}\p{Script=Han}\p{Script=Katakana}]/u;
const isTelling = (word: string): boolean =>
	word !== "" && !STOP_WORDS.has(word.toLowerCase()) && !/^[\da-z]$/i.test(word) && !HIRAGANA.test(word);
/** The short words of a sentence tell least, also in languages whose stop words aren't known here. */
const byWeight = (one: string, other: string): number =>
	Number(NAME_SIGN.test(other)) - Number(NAME_SIGN.test(one)) || other.length - one.length;

/** A question as words, in every script. Where there are too many, the first line's stay, and of a line those that tell most. */
export function buildAgentSearchQuery(query: string): AgentSearchQuery {
	const telling = query
		.slice(0, MAX_QUERY_CHARS)
		.split("\n")
		.flatMap((line) => {
			const parts = line.split(/[^\p{L}\p{M}\p{N}]+/u).filter(isTelling);
			return parts.flatMap(wordsIn).filter(isTelling).toSorted(byWeight);
		});
	const terms = [...new Set(telling.map((word) => word.toLowerCase()))].slice(0, MAX_TERMS);
	return { terms, match: terms.length > 0 ? terms.map((term) => `"${term}"*`).join(" OR ") : null };
}

/** How often a text has each term. A word that fills a text doesn't outweigh all others. */
export function countHits(text: string, terms: readonly string[]): number[] {
	return terms.map((term) => {
		const pattern = anySpelling(term);
		let hits = 0;
		while (hits < MAX_HITS && pattern.test(text)) hits++;
		return hits;
	});
}

/** Where the first passage of that length begins that has the most of the terms; 0 where none has any. */
export function findPassage(text: string, terms: readonly string[], length: number): number {
	const hits = terms
		.flatMap((term) => Array.from(text.matchAll(anySpelling(term)), ({ index }) => ({ term, at: index })))
		.sort((one, other) => one.at - other.at);
	const inside = new Map<string, number>();
	let best = { at: 0, count: 0 };
	let end = 0;
	for (const { term, at } of hits) {
		for (let next = hits[end]; next && next.at < at + length; next = hits[++end])
			inside.set(next.term, (inside.get(next.term) ?? 0) + 1);
		if (inside.size > best.count) best = { at, count: inside.size };
		const left = (inside.get(term) ?? 0) - 1;
		if (left > 0) inside.set(term, left);
		else inside.delete(term);
	}
	return best.at;
}

export const EXCERPT_LENGTH = 240;

/** The place that tells most, on one line; `lead` is how much stands before it. */
export function excerptAround(
	text: string,
	terms: readonly string[],
	{ length = EXCERPT_LENGTH, lead = 80 } = {},
): string {
	const line = text.replace(/\s+/g, " ").trim();
	const start = Math.max(0, findPassage(line, terms, length - lead) - lead);
	const end = start + length;
	const part = line.slice(start, end).replace(/^[\uDC00-\uDFFF]|[\uD800-\uDBFF]$/g, ""); // half characters
	return `${start > 0 ? "…" : ""}${part}${end < line.length ? "…" : ""}`;
}
