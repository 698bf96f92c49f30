import { Fragment, type Mark, type Node } from "@tiptap/pm/model";
import { MarkdownSerializer, MarkdownSerializerState } from "prosemirror-markdown";
import { formatBrewChipMarkdown } from "#utils/brews/brewChipMarkdown.ts";
import { HIGHLIGHT_DELIMITER } from "#utils/notes/findHighlightRun.ts";
import { findAddresses } from "#utils/notes/markdown/findAddresses.ts";
import { isCounted, isDay } from "#utils/notes/markdown/isDay.ts";
import { isEmptyLine } from "./readingOf.ts";

/** What is escaped: what would begin a block, and these signs. An address has none, unless nothing else helps. */
export interface Escapes {
	atStart: boolean;
	signs: string;
	addresses: "plain" | "inBrackets" | "escaped";
	/** For other readers of Markdown, who would count "26. März" anew. */
	isForOthers?: boolean;
}
const SIGNS = "\\`*_~[]=<&!:";
export const EVERY_SIGN: Escapes = { atStart: true, signs: SIGNS, addresses: "escaped" };
export const ALL_BUT_ADDRESSES: Escapes = { atStart: true, signs: SIGNS, addresses: "plain" };
export const ESCAPES: readonly Escapes[] = [
	{ atStart: false, signs: "", addresses: "plain" },
	{ atStart: true, signs: "", addresses: "plain" },
	ALL_BUT_ADDRESSES,
	{ atStart: true, signs: SIGNS, addresses: "inBrackets" },
	EVERY_SIGN,
];

/** What the library's state has and its types leave out. */
interface Hidden {
	out: string;
	inTightList: boolean;
	flushClose(lines?: number): void;
}
const State = MarkdownSerializerState as unknown as new (
	nodes: MarkdownSerializer["nodes"],
	marks: MarkdownSerializer["marks"],
	options: MarkdownSerializerState["options"],
) => MarkdownSerializerState & Hidden;

class Writing extends State {
	constructor(readonly escapes: Escapes) {
		super(nodes as MarkdownSerializer["nodes"], marks, { hardBreakNodeName: "hardBreak" });
	}
	/** What has begun, with nothing but blanks since then. */
	start: "block" | "line" | null = null;
	override text(text: string, escape?: boolean): void {
		const { length } = this.out;
		super.text(text, escape);
		// The library takes the "!" before a link for the end of a sentence, but hardly anybody writes "![plan](plan.png)" for one.
		if (text === "[" && this.out.length === length + 2 && this.out.endsWith("\\!["))
			this.out = `${this.out.slice(0, -3)}![`;
		if (text.trim()) this.start = null;
	}
	override renderInline(parent: Node, fromBlockStart?: boolean): void {
		super.renderInline(withLongMarksOutside(parent), fromBlockStart);
	}
	override esc(text: string): string {
		const escaped = escapeSigns(text, this.escapes);
		if (!this.start) return escaped;
		const line = escaped.replace(/^[ \t]+/, "");
		const blanks = escaped.slice(0, escaped.length - line.length);
		// Markdown leaves out the first blanks of a text, and makes code of more than three, but not behind this one.
		const indent =
			this.start === "line" ? blanks : blanks.startsWith(" ") ? blanks.replace(" ", "\u00a0") : "";
		const { atStart, isForOthers } = this.escapes;
		const isNumber = this.start === "block" ? /^\d/.test(line) : isDay(line);
		return indent + (atStart || (isForOthers && isNumber) ? escapeLineStart(line) : line);
	}
}
/** "***Note**: see below*": what ends first stands inside. A highlight ends with the next "==", and code holds nothing. */
function withLongMarksOutside(block: Node): Node {
	let open: { mark: Mark; end: number }[] = []; // counted from the last word
	const lastOf = ({ type }: Mark, at: number) =>
		type.name === "highlight" ? -1 : type.name === "code" ? Number.POSITIVE_INFINITY : at;
	const children = block.children.toReversed().map((child, at) => {
		open = child.marks.map(
			(mark) => open.find((one) => one.mark.eq(mark)) ?? { mark, end: lastOf(mark, at) },
		);
		return child.mark(open.toSorted((one, other) => one.end - other.end).map(({ mark }) => mark));
	});
	return block.copy(Fragment.from(children.reverse()));
}
export function escapeSigns(text: string, { signs, addresses }: Escapes): string {
	const escape = (part: string) =>
		part.replace(/[\\`*_~[\]<&!]|=(?==|$)|(?<==|^)=|:(?=\/\/)/g, (sign) =>
			signs.includes(sign) ? `\\${sign}` : sign,
		);
	if (!signs || addresses === "escaped") return escape(text);
	let end = 0;
	let escaped = "";
	for (const { from, to } of findAddresses(text)) {
		const address = text.slice(from, to);
		const hasBrackets = addresses === "inBrackets" && !address.startsWith("www.");
		escaped += escape(text.slice(end, from)) + (hasBrackets ? `<${address}>` : address);
		end = to;
	}
	return escaped + escape(text.slice(end));
}
export const escapeLineStart = (line: string): string =>
	line
		.replace(/^([-+*]|#{1,6})(?=\s|$)/, "\\$1")
		.replace(/^>/, "\\$&")
		.replace(/^(\d+)([.)])(?=\s|$)/, "$1\\$2")
		.replace(/^(?:=+|-+|[-*_](?:\s*[-*_]){2,}|```|~~~)(?=\s*$|`|~)/, "\\$&");

const nodes: Record<string, (state: Writing, node: Node, parent: Node, index: number) => void> = {
	paragraph(state, node) {
		state.start = "block";
		state.renderInline(node);
		state.closeBlock(node);
	},
	heading(state, node) {
		const { level, depth } = node.attrs;
		state.write(`${"#".repeat(level === 3 && depth ? depth : level)} `);
		state.renderInline(node, false);
		// "#" at the end would belong to the mark
		if (/#\s*$/.test(node.textContent)) state.out = state.out.replace(/(\s)(#+)\s*$/, "$1\\$2");
		state.closeBlock(node);
	},
	blockquote(state, node) {
		state.wrapBlock("> ", null, node, () => state.renderContent(node));
	},
	codeBlock(state, node) {
		const language: string = node.attrs.language ?? "";
		const sign = language.includes("`") ? "~" : "`";
		const fence = sign.repeat(Math.max(3, ...runsOf(sign, node.textContent).map((run) => run + 1)));
		state.write(`${fence}${language}\n`);
		state.text(node.textContent, false);
		state.write("\n");
		state.write(fence);
		state.closeBlock(node);
	},
	horizontalRule(state, node, parent) {
		state.write(parent.type.name.endsWith("Item") ? "___" : "---"); // "- ---" is a divider itself
		state.closeBlock(node);
	},
	bulletList(state, node, parent, index) {
		const mark = markOf(node, parent, index);
		writeList(state, node, () => `${mark} `, 2);
	},
	taskList(state, node, parent, index) {
		const mark = markOf(node, parent, index);
		writeList(state, node, (item) => `${mark} [${node.child(item).attrs.checked ? "x" : " "}] `, 2);
	},
	orderedList(state, node, parent, index) {
		const mark = markOf(node, parent, index);
		writeList(state, node, (item) => `${(node.attrs.start ?? 1) + item}${mark} `);
	},
	brewChip(state, node) {
		state.write(formatBrewChipMarkdown(node.attrs));
		state.closeBlock(node);
	},
	hardBreak(state, _node, parent, index) {
		if (parent.type.name === "heading") return state.write(" ");
		const hasWords = (at: number) => Boolean(parent.maybeChild(at)?.text?.trim());
		const hasWordsFrom = (at: number, step: 1 | -1): boolean => {
			while (parent.maybeChild(at) && !hasWords(at)) at += step;
			return hasWords(at);
		};
		const isInside = hasWordsFrom(index - 1, -1) && hasWordsFrom(index + 1, 1);
		// At the edge of a paragraph a break can't be written, and an empty line would end the paragraph.
		if (!isInside) return;
		let last = index - 1;
		while (parent.maybeChild(last)?.isText && !hasWords(last)) last--; // the blank behind a format
		state.write(hasWords(last) ? "\n" : "\\\n");
		state.start = "line";
	},
	text(state, node) {
		const { length } = state.out;
		state.text(node.text ?? "");
		if (node.marks.some(({ type }) => type.name === "cellBar"))
			state.out = state.out.slice(0, length) + state.out.slice(length).replaceAll("|", "\\|");
	},
};

export const OTHER_MARK: Record<string, string> = { "-": "*", "*": "-", "+": "-", ".": ")", ")": "." };
/** Two equal lists in a row would be one, if their items began alike. */
function markOf(list: Node, parent: Node, index: number): string {
	const isNumbered = list.type.name === "orderedList";
	// A list inside one that became another kind has become it, too, and still has its former mark.
	const known: string = list.attrs.marker || "-";
	const own = /[.)]/.test(known) === isNumbered ? known : isNumbered ? "." : "-";
	const mark = isNumbered && (beginsItem(parent, index) || hasDays(list)) ? ")" : own;
	const before = index > 0 ? parent.child(index - 1) : null;
	return before?.type === list.type && markOf(before, parent, index - 1) === mark
		? (OTHER_MARK[mark] ?? mark)
		: mark;
}
/** "- 5. Finger" are an item's words. */
const beginsItem = (parent: Node, index: number): boolean =>
	parent.type.name === "listItem" && parent.children.slice(0, index).every(isEmptyLine);
/** "4. Mai" and "5. Mai", where months are counted. */
function hasDays({ attrs, children }: Node): boolean {
	const lines = children.map((item, index) => {
		const words = item.children.find((block) => !isEmptyLine(block))?.textContent ?? "";
		return `${attrs.start + index}. ${/^\p{L}.*/u.exec(words)?.[0]}`;
	});
	return lines.some((line, at) => isDay(line) && !isCounted(line, lines[at - 1], lines[at + 1]));
}
/** `indent` is as wide as the mark, unless a box belongs to it. */
function writeList(state: Writing, list: Node, mark: (index: number) => string, indent?: number): void {
	const isTight = list.attrs.tight !== false;
	// An empty item directly under a line would make a heading of it, and only "1." may follow text without an empty line.
	const canFollow = list.firstChild?.textContent.trim() && (list.attrs.start ?? 1) === 1;
	if (state.inTightList && canFollow) state.flushClose(1);
	list.forEach((item, _offset, index) => {
		if (index > 0 && isTight) state.flushClose(1);
		const outer = state.inTightList;
		state.inTightList = isTight;
		const label = mark(index);
		// An item that begins with another block has an empty paragraph before it; reading puts it back. More would end the list.
		const words = item.children.findIndex((block) => !isEmptyLine(block));
		const first = item.type.name === "taskItem" ? 0 : Math.max(0, words);
		state.wrapBlock(" ".repeat(indent ?? label.length), label, list, () => {
			for (let at = first; at < item.childCount; at++) state.render(item.child(at), item, at);
		});
		state.inTightList = outer;
	});
}

const runsOf = (sign: "`" | "~", text: string): number[] =>
	(text.match(sign === "`" ? /`+/g : /~+/g) ?? []).map((run) => run.length);
/** Code is fenced by a run of ticks that doesn't occur in it. */
function codeFence(text: string): { ticks: string; pad: string } {
	const runs = new Set(runsOf("`", text));
	let length = 1;
	while (runs.has(length)) length++;
	return { ticks: "`".repeat(length), pad: /^`|`$|^ .*[^ ].* $/.test(text) ? " " : "" };
}

const emphasis = (sign: string) => ({
	open: sign,
	close: sign,
	mixable: true,
	expelEnclosingWhitespace: true,
});
const marks: MarkdownSerializer["marks"] = {
	bold: emphasis("**"),
	italic: emphasis("*"),
	strike: emphasis("~~"),
	highlight: emphasis(HIGHLIGHT_DELIMITER),
	cellBar: { open: "", close: "", mixable: true },
	link: {
		mixable: true,
		open: "[",
		close(_state, { attrs: { href, title } }) {
			const plain = href.replace(/&(?=#?\w+;)|\\(?=[!-/:-@[-`{-~])/g, "\\$&");
			const address = /[\s()<>]/.test(href) ? `<${plain.replace(/[<>]/g, "\\$&")}>` : plain;
			return `](${address}${title ? ` "${title.replace(/["\\]/g, "\\$&")}"` : ""})`;
		},
	},
	code: {
		escape: false,
		open(_state, _mark, parent, index) {
			const { ticks, pad } = codeFence(parent.child(index).text ?? "");
			return ticks + pad;
		},
		close(_state, _mark, parent, index) {
			const { ticks, pad } = codeFence(parent.child(index - 1).text ?? "");
			return pad + ticks;
		},
	},
};

export function writeMarkdown(doc: Node, escapes: Escapes): string {
	const state = new Writing(escapes);
	state.renderContent(doc);
	return state.out;
}
