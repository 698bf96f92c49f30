import { Fragment, type Node, type ResolvedPos, type Schema, Slice } from "@tiptap/pm/model";
import { AllSelection } from "@tiptap/pm/state";
import type { EditorProps } from "@tiptap/pm/view";
import { partTexts } from "#utils/insertion/partTexts.ts";
import { withoutEscapes } from "#utils/notes/markdown/withoutEscapes.ts";
import { NoteText } from "./markdown/noteText.ts";
import { literal } from "./markdown/splitBlocks.ts";
import { escapeLineStart } from "./markdown/writeMarkdown.ts";
import { markedBlocks, withDays } from "./markedBlocks.ts";
import { beginsItem, itemAt, makeRoomForDay } from "./numbers.ts";
import { readPastedPage } from "./pastedPage.ts";

type Clipboard =
	| "clipboardTextParser"
	| "clipboardTextSerializer"
	| "handleDOMEvents"
	| "handlePaste"
	| "transformCopied"
	| "transformPasted"
	| "transformPastedHTML";

/** Of what is being pasted. */
let plainText = "";
let isSaid = false;

/** As if they came from the clipboard, which stays as it is. Answers whether the editor took them. */
export function pasteWords(dom: HTMLElement, words: string, how = { isSaid: false }): boolean {
	const plain = new DataTransfer();
	plain.setData("text/plain", words);
	isSaid = how.isSaid;
	const isTaken = !dom.dispatchEvent(new ClipboardEvent("paste", { clipboardData: plain, cancelable: true }));
	isSaid = false;
	return isTaken;
}

/** Plain text is read as Markdown, and what is copied leaves as such. */
export const markdownClipboard: Pick<EditorProps, Clipboard> = {
	handleDOMEvents: {
		paste(_view, { clipboardData }) {
			plainText = clipboardData?.getData("text/plain") ?? "";
		},
	},
	transformPastedHTML: (html) => readPastedPage(html, plainText),
	transformPasted: ({ content, openStart, openEnd }, { state: { selection } }) => {
		const { $from, $to } = selection;
		const { parent } = $from;
		const [first, ...others] = content.content;
		if (parent.childCount > 0 && (standsAlone(first) || isList(first, $from))) openStart = 0;
		const isBeforeWords = $to.parentOffset < $to.parent.content.size;
		if (isBeforeWords && standsAlone(others.at(-1) ?? first)) openEnd = 0; // the caret stays with them
		const isInTitle = openStart > 0 && parent.type.name === "heading"; // which is one line
		const joining = partParagraphs(Fragment.from(first), isInTitle);
		return new Slice(joining.append(partParagraphs(Fragment.from(others), false)), openStart, openEnd);
	},
	/** The kit makes a block of whatever comes from a program for code, also of a word or a note. */
	handlePaste: (view, { clipboardData }, { content }) => {
		const origin = clipboardData?.getData("vscode-editor-data");
		const text = clipboardData?.getData("text/plain") ?? "";
		plainText = ""; // what is dragged next has nothing to do with it
		makeRoomForDay(view, content);
		if (!origin || (text.trim().includes("\n") && !/"mode":"(?:markdown|plaintext)"/.test(origin)))
			return false;
		return pasteWords(view.dom, text);
	},
	clipboardTextParser: (plain, place, isLiteral, { state }) => {
		const { schema } = place.doc.type;
		const doc = isLiteral
			? asLines(schema, plain)
			: new NoteText(schema, { isPlain: true }).read(asWords(plain, place), {
					firstNumber: itemAt(place)?.number ?? 0,
				});
		const [line, ...more] = doc.children;
		// It joins the line and the formats that it is pasted into, with the blank before it, which Markdown leaves out.
		const blanks = isLiteral ? "" : (/^[ \t]+(?=\S)/.exec(plain)?.[0] ?? "");
		const { $from, $to } = state.selection;
		const isDropped = place.pos !== $from.pos; // where the pointer is, not the caret
		const end = isLiteral || !sticksToNext(plain, isDropped ? place : $to) ? [] : [schema.text(" ")];
		if (line?.type.name !== "paragraph" || more.length > 0) {
			const isJoining = place.parentOffset > 0 && !isList(line, place);
			const start = blanks && isJoining ? [schema.text(blanks)] : [];
			return new Slice(withBlanks(withBlanks(doc.content, start, 0), end, -1), 0, 0);
		}
		const words = blanks ? line.content.addToStart(schema.text(blanks)) : line.content;
		const formatted = [...words.content, ...end].map((word) =>
			word.mark(word.marks.reduce((marks, mark) => mark.addToSet(marks), state.storedMarks ?? place.marks())),
		);
		return new Slice(Fragment.from(line.copy(Fragment.from(formatted))), 1, 1);
	},
	transformCopied: (slice, { state: { selection } }) =>
		withDays(selection instanceof AllSelection ? withOpenEnds(slice) : slice, selection.$from),
	clipboardTextSerializer: (slice, { state }) => {
		const { schema, selection } = state;
		const { content, openStart } = slice;
		const isWhole = openStart === 0 || selection instanceof AllSelection;
		const isLine = !isWhole || content.firstChild?.type.name === "paragraph";
		const line = isLine ? onlyTextblock(content.content) : null;
		// Other programs get a path or a price without escapes.
		if (line?.children.every(({ marks }) => marks.length === 0))
			return line.textBetween(0, line.content.size, "", "\n");
		const blocks = line ? line.content.content : markedBlocks(slice, selection.$from);
		return withoutEscapes(new NoteText(schema, { isPlain: true }).write(asDocument(schema, blocks)))
			.replace(/^\u00a0/gm, " ")
			.trimEnd();
	},
};

/** Before the first words of a text that has several blocks, or behind its last ones. */
function withBlanks(content: Fragment, blanks: readonly Node[], edge: 0 | -1): Fragment {
	const block = content.content.at(edge);
	if (!block || block.isLeaf || block.type.spec.code || blanks.length === 0) return content;
	const { children } = block;
	const inside = block.isTextblock
		? Fragment.from(edge ? [...children, ...blanks] : [...blanks, ...children])
		: withBlanks(block.content, blanks, edge);
	return content.replaceChild(edge ? content.childCount - 1 : 0, block.copy(inside));
}

/** Beside other words of its line no program would know a table, and code would be words. A few letters of code may join them. */
const standsAlone = (block: Node | undefined) =>
	block?.type.spec.code
		? /^\s*(?:```|~~~)/m.test(plainText)
		: /^\|.*\|\|---\|/.test(block?.textContent ?? "");

/** Its first item would leave its number, dot or box in that line. */
const isList = (block: Node | undefined, place: ResolvedPos) =>
	block?.type.name.endsWith("List") && block.childCount > 1 && !place.node(-1)?.type.name.endsWith("Item");

/** All of a text joins the line that it is pasted into, as if it had been marked from its first letter to its last. */
function withOpenEnds({ content }: Slice): Slice {
	const last = content.lastChild;
	const isEmptyLine = content.childCount > 1 && last?.type.name === "paragraph" && last.childCount === 0;
	return Slice.maxOpen(isEmptyLine ? content.cut(0, content.size - last.nodeSize) : content);
}

/** Letters and pages often part their paragraphs by two line breaks, which Markdown can only write with a "\" between them. */
function partParagraphs(content: Fragment, atEachBreak: boolean): Fragment {
	const blocks = content.content.flatMap((block) => {
		if (block.inlineContent && block.type.name !== "paragraph") return block;
		if (!block.inlineContent)
			return block.isLeaf ? block : block.copy(partParagraphs(block.content, atEachBreak));
		const parts: Node[][] = [[]];
		for (const child of block.children) {
			const words = parts.at(-1) ?? [];
			const isBreak = child.type.name === "hardBreak";
			const isSecond = isBreak && words.at(-1)?.type === child.type;
			if (isSecond) words.pop();
			if (isSecond || (isBreak && atEachBreak)) parts.push([]);
			else words.push(child);
		}
		return parts.map((words) => block.copy(Fragment.from(words)));
	});
	return Fragment.from(blocks);
}

/**
 * Dictated into a sentence, words would stick to its next one. A single one that is pasted may be meant to, or a piece of one, and
 * so may what replaces "Bob Lee" in "Bob Lee's".
 */
function sticksToNext(plain: string, { parent, parentOffset }: ResolvedPos): boolean {
	const before = parent.textBetween(0, parentOffset, " ", " ");
	const next = parent.textBetween(parentOffset, parent.content.size, " ", " ");
	const isQuoted = /\S$/.test(before) && /^["'\p{Pi}]/u.test(next); // by signs that stood there before it
	const isApart = partTexts(before, plain) === plain && !isQuoted;
	return (isSaid || /\S\s+\S/.test(plain)) && isApart && partTexts(plain, next) !== next;
}

/**
 * Behind other words a line begins no list: "on" and "12. März" are one sentence. In an item neither does "5. Finger", unless
 * that is its number, nor is "> 100 mg" a quote there, and "- fever" has a dot only among dots.
 */
function asWords(plain: string, place: ResolvedPos): string {
	const line = plain.trim();
	const isBehindWords = place.parent.textBetween(0, place.parentOffset).trim() !== "";
	const isInItem = place.depth > 1 && place.node(-1).type.name.endsWith("Item");
	const isNumber = /^\d/.test(line) && Number.parseInt(line, 10) !== itemAt(place)?.number;
	const isSign = /^-\s(?!\[)/.test(line) && isInItem && place.node(-2).type.name !== "bulletList";
	const isWords = isInItem
		? line.startsWith(">") || isNumber || isSign
		: line.startsWith("-") && !beginsItem(line, place);
	return (isBehindWords || isWords) && !/[\r\n]/.test(line) ? escapeLineStart(plain.trimStart()) : plain;
}

const asLines = (schema: Schema, text: string): Node => {
	const parts = text.replace(/[\r\n]+$/, "").split(/(?:(?:\r\n?|\n)[^\S\r\n]*){2,}/);
	const paragraphs = parts.flatMap(
		(part) => schema.nodes.paragraph?.create(null, literal(part, schema)) ?? [],
	);
	return schema.topNodeType.create(null, paragraphs);
};

/** Words from inside a heading or an item are just words. */
function onlyTextblock([node, ...more]: readonly Node[]): Node | null {
	if (!node || more.length > 0) return null;
	return node.isTextblock ? node : onlyTextblock(node.children);
}
function asDocument(schema: Schema, content: readonly Node[]): Node {
	const blocks = content[0]?.isInline ? schema.nodes.paragraph?.create(null, content) : content;
	return schema.topNodeType.create(null, blocks);
}
