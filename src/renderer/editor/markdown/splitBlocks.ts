import type { Node, Schema } from "@tiptap/pm/model";
import type { Token } from "markdown-it";
import type { Reading } from "./createReader.ts";

/** A block, or an item of a list, with its own lines. */
export interface Piece {
	node: Node;
	text: string;
	/** What stands between it and the piece before it. */
	gap: string;
	items: Piece[];
}
export interface Blocks {
	head: string;
	pieces: Piece[];
	tail: string;
}

/** Every letter of a text belongs to a piece, to a gap or to one of the ends. */
export function splitBlocks(markdown: string, { tokens, doc }: Reading): Blocks {
	const starts = [0, ...Array.from(markdown.matchAll(/\r\n?|\n/g), (match) => match.index + match[0].length)];
	const lines = ([from, to]: readonly [number, number]) =>
		markdown.slice(starts[from] ?? markdown.length, starts[to]);
	const result: Blocks = { head: "", pieces: [], tail: "" };
	const blocks = tokens.filter(({ level, nesting }) => level === 0 && nesting >= 0);
	let end = 0;
	let rest = "";
	for (const [index, token] of blocks.entries()) {
		const place = token.map ?? [end, end];
		const gap = addLoose(result, rest + lines([end, place[0]]), doc.type.schema);
		const raw = lines(place);
		const node = doc.child(index);
		const items = node.type.name.endsWith("List") ? splitItems(node, itemTokens(tokens, token), lines) : [];
		const text = withoutLastLines(raw);
		if (result.pieces.length === 0) result.head += gap;
		result.pieces.push({ node, text, gap: result.pieces.length > 0 ? gap : "", items });
		rest = raw.slice(text.length);
		end = place[1];
	}
	const last = rest + lines([end, starts.length]);
	result.tail = last.trim() ? addLoose(result, last, doc.type.schema) : last;
	return result;
}

function itemTokens(tokens: Token[], list: Token): Token[] {
	const items: Token[] = [];
	for (let index = tokens.indexOf(list) + 1; ; index++) {
		const token = tokens[index];
		if (!token || token.level <= list.level) return items;
		if (token.level === list.level + 1 && token.type.endsWith("item_open")) items.push(token);
	}
}
function splitItems(list: Node, items: Token[], lines: (place: [number, number]) => string): Piece[] {
	let rest = "";
	return items.map((item, index) => {
		const raw = item.map ? lines(item.map) : "";
		const text = withoutLastLines(raw);
		const piece = { node: list.child(index), text, gap: rest, items: [] };
		rest = raw.slice(text.length);
		return piece;
	});
}

/**
 * Lines that belong to no block: definitions of links stay visible as text, and more than one empty line is an empty
 * paragraph. Answers what is left over.
 */
function addLoose(blocks: Blocks, between: string, schema: Schema): string {
	const { pieces } = blocks;
	const paragraph = schema.nodes.paragraph;
	if (!paragraph) return between;
	const add = (text: string, gap: string) => {
		if (pieces.length === 0) blocks.head += gap;
		const node = paragraph.create(null, literal(text, schema));
		pieces.push({ node, text, gap: pieces.length > 0 ? gap : "", items: [] });
	};
	let gap = between;
	const start = gap.search(/\S/);
	if (start >= 0) {
		const lineStart = gap.lastIndexOf("\n", start) + 1;
		const end = gap.trimEnd().length;
		add(gap.slice(lineStart, end), gap.slice(0, lineStart));
		gap = gap.slice(end);
	}
	if (pieces.length === 0 || /[^\r\n]/.test(gap)) return gap;
	const breaks = gap.match(/\r\n?|\n/g) ?? [];
	while (breaks.length >= 4) add("", breaks.splice(0, 2).join(""));
	return breaks.join("");
}
/** Words as they stand, line by line. */
export const literal = (text: string, schema: Schema): Node[] =>
	text.split(/\r\n?|\n/).flatMap((line, index) => {
		const lineBreak = index > 0 && schema.nodes.hardBreak ? [schema.nodes.hardBreak.create()] : [];
		return line ? [...lineBreak, schema.text(line)] : lineBreak;
	});

/** Up to the end of its last line with words. */
export function withoutLastLines(text: string): string {
	const end = text.trimEnd().length;
	const lineEnd = text.slice(end).search(/[\r\n]/);
	return lineEnd < 0 ? text : text.slice(0, end + lineEnd);
}
