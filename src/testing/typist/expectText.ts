import MarkdownIt from "markdown-it";
import { registerHighlightRule } from "#utils/notes/markdown/rules.ts";
import { type Step, TABLE } from "./planWork.ts";

/** The text on the screen, with "▪" for what holds none, and the marked stretch of it. */
export interface Shown {
	text: string;
	from: number;
	to: number;
	/** What stands in which lists and quotes, and the formats of its words. */
	blocks: { place: string; words: { letter: string; marks: string }[][] }[];
}
export interface Difference {
	kind: string;
	wanted?: unknown;
	now?: unknown;
	stored?: string;
}

/** As somebody writes on who has only looked at something. */
export const WORDS_AFTER_LOOK = " so";

const letters = (text: string) => text.replace(/\s+/g, "");
const words = (text: string) => text.replaceAll("▪", " ▪ ").replace(/\s+/g, " ").trim();

/** Signs may only go where they are a format in Markdown, too. */
function withoutFormats(text: string): string {
	const lines = text.split("\n").map((line) => {
		let rest = line
			.replace(/^\s*(?:(?:#{1,3}|[-+*]|\d+[.)]|>|\[[ x]?\])\s+)*/, "")
			.replace(/^(?:---|\*\*\*|___)$/, "▪")
			.replace(/^(?:```|~~~)\w*\s?/, "");
		for (let before = ""; before !== rest; ) {
			before = rest;
			rest = rest
				.replaceAll("`", "")
				.replace(/(\*\*|~~|==|\*)(?![\s*~=])((?:(?!\1).)*?[^\s*~=])\1/, "$2")
				.replace(/(?<![\p{L}\p{N}_])(__?)(?![\s_])([^_]*[^\s_])\1(?![\p{L}\p{N}_])/u, "$2");
		}
		return rest;
	});
	return lines.join("\n");
}
const textOfPage = (html: string) =>
	html.startsWith("<table")
		? TABLE
		: html
				.replace(/<\/(?:td|p|div|li|h2)>|<br>/g, " ")
				.replace(/<[^>]+>/g, "")
				.replaceAll("&nbsp;", " ")
				.trim();

/** Another reader than the editor's own: exports, scripts and models see the text like this. */
const reader = new MarkdownIt({ breaks: true, linkify: true }).disable(["table", "image", "reference"]);
registerHighlightRule(reader);
export const textOfStored = (markdown: string): string =>
	reader
		.parse(markdown.replace(/^\[brew:.*\]$/gm, "▪"), {})
		.flatMap(({ type, content, children }) => {
			const parts = children?.map((child) => (child.type.endsWith("break") ? "\n" : child.content));
			return type === "hr" ? "▪" : (parts ?? [content]).join("").replace(/^\[[ x]\] /, "") || [];
		})
		.join("\n");
/** For comparing what is stored with what is shown. */
export const bare = (text: string): string =>
	letters(text.replace(/\[brew:[^\]]*\]/g, "▪")).replace(/=|\[x?\]/gi, "");

/** With every end that they may have: code can touch them. */
function addressesIn(text: string): [number, number][] {
	return Array.from(text.matchAll(/(?:https?:\/\/|www\.)\S*/g)).flatMap(({ index, 0: word }) =>
		Array.from(word, (_letter, at): [number, number] => [index, index + at + 1]),
	);
}

/** The texts that may stand there after a step; null when it can be any. */
export function expectTexts(
	[kind, value]: Step,
	{ text, from, to }: Shown,
	copied: string | null,
	earlier: string[],
): string[] | null {
	const [head, marked, tail] = [text.slice(0, from), text.slice(from, to), text.slice(to)];
	const put = (added: string) => [
		head + added + tail,
		`${head}\n${added}\n${tail}`, // between two chips it gets a line of its own
		...(marked.includes("▪") ? [`${head}${marked}\n${added}\n${tail}`] : []), // no letter takes a chip's place
	];
	switch (kind) {
		case "type":
			return put(value);
		case "look":
			return put(WORDS_AFTER_LOOK);
		case "paste":
			return [value, `${value} `, withoutFormats(value), textOfPage(value)]
				.flatMap(put)
				.concat(/^https:\S+$/.test(value) ? text : []);
		case "link": // on an address it changes that
			return [
				text,
				...put(value),
				...addressesIn(text).map(([start, end]) => text.slice(0, start) + value + text.slice(end)),
			];
		case "append":
			return [`${text}\n${textOfStored(value)}`];
		case "press":
			return value === "Divider" ? [...put("▪"), `${text.slice(0, to)}▪${tail}`] : [text];
		case "click":
		case "title":
		case "leave":
		case "pause":
			return [text];
		case "key":
			break;
	}
	if (value.endsWith("Return")) return [...put("\n"), `${text.slice(0, to)}\n${tail}`]; // a chip stays
	if (value === "ctrl+x") return [head + tail];
	if (value === "ctrl+v") return copied === null ? null : [copied, `${copied} `].flatMap(put);
	if (value === "ctrl+z ctrl+y") return earlier;
	if (/ctrl\+(?:z|y|BackSpace)/.test(value)) return null;
	if (value === "Tab") return [text, ...put("\t")];
	if (!/BackSpace|Delete/.test(value)) return [text];
	if (from < to) return [head + tail];
	const after = text.slice(from);
	if (value === "Delete") return [text, head + after.replace(/^\n*▪|^[^]/u, "")];
	return [text, head.replace(/▪\n*$|[^]$/u, "") + after];
}

export function compare(what: string, wanted: readonly string[], now: string): Difference | null {
	const readings = (text: string, change: (text: string) => string) =>
		[text.replaceAll("`", ""), withoutFormats(text)].map(change);
	const fits = (change: (text: string) => string) =>
		wanted.some((text) => readings(text, change).some((one) => readings(now, change).includes(one)));
	if (fits(words)) return null;
	return { kind: `${what}: ${fits(letters) ? "blanks" : "LETTERS"}`, wanted: wanted[0], now };
}

type Word = Shown["blocks"][0]["words"][0];
const isSign = ({ letter }: Word[0]) => !/[\p{L}\p{N}]/u.test(letter);
/** Signs between words may lose theirs. */
const formatsOf = (word: Word | undefined) =>
	word?.filter((one) => !isSign(one)).map(({ marks }) => marks) ?? [];
/** Markdown can't format a part of a word that begins or ends with a sign, is code, or has several formats. */
const canDiffer = (word: Word) =>
	word.some(({ marks }) => marks !== word[0]?.marks) &&
	word.some((one) => isSign(one) || /code|,/.test(one.marks));
export function compareFormats(before: Shown, after: Shown): Difference | null {
	const last = Math.max(before.blocks.length, after.blocks.length);
	for (let at = 0; at < last; at++) {
		const [wanted, now] = [before.blocks[at], after.blocks[at]];
		const other = wanted?.words.findIndex(
			(word, index) => !canDiffer(word) && formatsOf(word).join() !== formatsOf(now?.words[index]).join(),
		);
		if (other === -1 && wanted?.place === now?.place) continue;
		const [one, two] = [wanted, now].map((block) => {
			const word = block?.words[Math.max(0, other ?? 0)];
			return `${block?.place}: ${word?.map(({ letter }) => letter).join("")} ${formatsOf(word).join("|")}`;
		});
		return { kind: "opened again: format", wanted: one, now: two };
	}
	return null;
}
