import type { MarkdownIt, StateCore, Token } from "markdown-it";
import { parseBrewChipToken } from "#utils/brews/brewChipMarkdown.ts";
import { findHighlightRun } from "#utils/notes/findHighlightRun.ts";
import { isAddress } from "./findAddresses.ts";

/** After code spans, so that what stands in them stays; before emphasis, so that a highlight may hold some. */
export function registerHighlightRule(md: MarkdownIt): void {
	md.inline.ruler.before("emphasis", "highlight", (state, isProbe) => {
		const run = findHighlightRun(state.src, state.pos, state.posMax);
		if (!run) return false;
		if (!isProbe) {
			const { posMax } = state;
			state.push("highlight_open", "mark", 1);
			state.pos = run.contentStart;
			state.posMax = run.contentEnd;
			state.md.inline.tokenize(state);
			state.push("highlight_close", "mark", -1);
			state.posMax = posMax;
		}
		state.pos = run.end;
		return true;
	});
}

/** A link whose words are its address is that address. */
export function registerAddressRule(md: MarkdownIt): void {
	md.core.ruler.at("linkify", ({ tokens }) => {
		for (const inline of tokens) {
			const all = inline.children ?? [];
			const isBare = (at: number) => {
				const [open, words, close] = all.slice(at, at + 3);
				if (open?.type !== "link_open" || words?.type !== "text" || close?.type !== "link_close")
					return false;
				if (open.markup === "linkify") return true;
				const [before = "", after = ""] = [all[at - 1]?.content.slice(-1), all[at + 3]?.content];
				const href = open.attrGet("href") ?? "";
				return !open.attrGet("title") && isAddress(words.content, href, before, after);
			};
			const bare = all.flatMap((_token, at) => (isBare(at) ? [at, at + 2] : []));
			if (bare.length > 0) inline.children = all.filter((_token, at) => !bare.includes(at));
		}
	});
}

/** A line of its own; directly under a line of text it is part of that text. */
export function registerBrewChipRule(md: MarkdownIt): void {
	md.block.ruler.before("paragraph", "brew_chip", (state, line, _endLine, isProbe) => {
		const start = (state.bMarks[line] ?? 0) + (state.tShift[line] ?? 0);
		const chip = parseBrewChipToken(state.src.slice(start, state.eMarks[line]));
		if (!chip) return false;
		if (isProbe) return true;
		const token = state.push("brew_chip", "div", 0);
		token.meta = chip;
		token.map = [line, line + 1];
		state.line = line + 1;
		return true;
	});
}

interface OpenList {
	from: Token;
	kind: "ordered" | "bullet" | "task" | null;
	/** The token that opened the present run of equal items. */
	run?: Token;
}
/** A checklist holds only tasks, so a mixed list becomes several lists. */
export function registerTaskRule(md: MarkdownIt): void {
	md.core.ruler.push("tasks", (state) => {
		const lists: OpenList[] = [];
		const { tokens } = state;
		state.tokens = tokens.flatMap((token, index) => {
			const list = lists.at(-1);
			switch (token.type) {
				case "ordered_list_open":
					lists.push({ from: token, kind: "ordered" });
					return token;
				case "ordered_list_close":
					lists.pop();
					return token;
				case "bullet_list_open":
					lists.push({ from: token, kind: null });
					return [];
				case "bullet_list_close":
					lists.pop();
					return list ? edgeOf(state, list, -1) : [];
				case "list_item_open": {
					if (!list || list.kind === "ordered") return token;
					const isTask = takeCheckbox(token, tokens[index + 1], tokens[index + 2]);
					return [...continueList(state, list, isTask ? "task" : "bullet", token), token];
				}
				case "list_item_close":
					if (list?.kind === "task") token.type = "task_item_close";
					return token;
				default:
					return token;
			}
		});
	});
}
function edgeOf(state: StateCore, { from, kind }: OpenList, nesting: 1 | -1): Token {
	const edge = new state.Token(`${kind}_list_${nesting === 1 ? "open" : "close"}`, "ul", nesting);
	return Object.assign(edge, { block: true, level: from.level, markup: from.markup });
}
function continueList(state: StateCore, list: OpenList, kind: "bullet" | "task", item: Token): Token[] {
	const [first, end] = item.map ?? [0, 0];
	if (list.run?.map && list.kind === kind) {
		list.run.map[1] = end;
		return [];
	}
	const closed = list.kind ? [edgeOf(state, list, -1)] : [];
	list.kind = kind;
	list.run = Object.assign(edgeOf(state, list, 1), { map: [first, end] });
	return [...closed, list.run];
}
function takeCheckbox(item: Token, paragraph: Token | undefined, inline: Token | undefined): boolean {
	const words = inline?.children?.[0];
	if (paragraph?.type !== "paragraph_open" || words?.type !== "text") return false;
	const box = /^\[([ xX])\](?:[ \t]+|$)/.exec(inline?.content ?? "")?.[0];
	if (!box || !words.content.startsWith(box.trimEnd())) return false;
	words.content = words.content.slice(box.length);
	item.type = "task_item_open";
	item.meta = { checked: box[1] !== " " };
	return true;
}

/** A heading is one line. */
export function registerHeadingRule(md: MarkdownIt): void {
	md.core.ruler.push("one_line", ({ tokens }) => {
		for (const [index, { type }] of tokens.entries()) {
			if (type !== "heading_open") continue;
			for (const child of tokens[index + 1]?.children ?? []) {
				if (child.type === "softbreak" || child.type === "hardbreak")
					Object.assign(child, { type: "text", content: " " });
			}
		}
	});
}
