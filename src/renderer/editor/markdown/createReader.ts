import type { Node, Schema } from "@tiptap/pm/model";
import type { Token } from "markdown-it";
import { MarkdownParser } from "prosemirror-markdown";
import { createMarkdownReader } from "#utils/notes/markdown/createMarkdownReader.ts";
import { keepAsText } from "#utils/notes/markdown/rules.ts";

/** The second line of a table, below the names of its columns. */
const TABLE = /^.*\n[ \t]*\|?[ \t]*:?-[-:| \t]*(?:\n|$)/;
const EMPTY_LINK = /\[\](?:\([^)\n]*\)|\[[^[\]\n]+\])/y;

export interface ReadingContext {
	/** Links that were defined somewhere in a text. */
	references?: Record<string, { href: string }>;
	/** With it, lists begin with 1 or with this number: all others are words. */
	firstNumber?: number;
}
export interface Reading {
	tokens: Token[];
	doc: Node;
}

export function createReader(
	schema: Schema,
	isPlain: boolean,
): (markdown: string, context: ReadingContext) => Reading {
	const hasChips = Boolean(schema.nodes.brewChip);
	const md = createMarkdownReader({ hasChips, isPlain });
	// Without words nobody would see them, and the next format would take them away: "![](plan.png)" stays text.
	keepAsText(md, { before: "link", name: "empty_link", pattern: EMPTY_LINK });
	md.inline.ruler.after("text", "cell_bar", (state, isProbe) => {
		const isBar = state.src.startsWith("\\|", state.pos) && (!isPlain || TABLE.test(state.src));
		if (!isBar) return false;
		if (!isProbe) state.push("cell_bar", "", 0).content = "|";
		state.pos += 2;
		return true;
	});
	let tokens: Token[] = []; // the parser keeps them to itself
	const parse = md.parse.bind(md);
	md.parse = (text, env) => (tokens = parse(text, env));
	// The library leaves out links whose addresses are much longer than the text: of a paragraph, the pictures that it names.
	md.core.ruler.at("inline", (state) => {
		for (const { type, content, children } of state.tokens)
			if (type === "inline") md.inline.parse(content, md, state.env, children ?? []);
	});

	const listAttrs = (token: Token, all: Token[], index: number) => ({
		marker: token.markup,
		tight: isTight(all, index),
	});
	const parser = new MarkdownParser(schema, md, {
		paragraph: { block: "paragraph" },
		blockquote: { block: "blockquote" },
		heading: {
			block: "heading",
			getAttrs: ({ tag }) => {
				const depth = Number(tag.slice(1));
				return { level: Math.min(3, depth), depth: depth > 3 ? depth : null };
			},
		},
		bullet_list: { block: "bulletList", getAttrs: listAttrs },
		task_list: { block: "taskList", getAttrs: listAttrs },
		ordered_list: {
			block: "orderedList",
			getAttrs: (token, all, index) => ({
				...listAttrs(token, all, index),
				start: Number(token.attrGet("start") ?? 1),
			}),
		},
		list_item: { block: "listItem" },
		task_item: { block: "taskItem", getAttrs: ({ meta }) => meta },
		code_block: { block: "codeBlock", noCloseToken: true },
		fence: { block: "codeBlock", getAttrs: ({ info }) => ({ language: info || null }), noCloseToken: true },
		hr: { node: "horizontalRule" },
		hardbreak: { node: "hardBreak" },
		softbreak: { node: "hardBreak" },
		...(hasChips && { brew_chip: { node: "brewChip", getAttrs: ({ meta }: Token) => meta } }),
		em: { mark: "italic" },
		strong: { mark: "bold" },
		s: { mark: "strike" },
		highlight: { mark: "highlight" },
		cell_bar: { mark: "cellBar", noCloseToken: true },
		code_inline: { mark: "code", noCloseToken: true },
		link: {
			mark: "link",
			getAttrs: (token) => ({ href: token.attrGet("href"), title: token.attrGet("title") || null }),
		},
	});
	return (markdown, context) => {
		const doc = parser.parse(markdown, context);
		return { tokens, doc };
	};
}

/** Without empty lines between its items. */
function isTight(tokens: Token[], index: number): boolean {
	const level = tokens[index]?.level ?? 0;
	for (let next = index + 1; ; next++) {
		const token = tokens[next];
		if (!token || token.level <= level) return true;
		if (token.type === "paragraph_open" && token.level === level + 2) return token.hidden;
	}
}
