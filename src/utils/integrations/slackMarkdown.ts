import type { Token } from "markdown-it";
import { createMarkdownReader } from "#utils/notes/markdown/createMarkdownReader.ts";

/** The longest message, in UTF-16 units. */
const MESSAGE_LIMIT = 2800;
/** Slack refuses or divides what is longer, and divided code loses its form. */
const CODE_LIMIT = 4000;
const FENCE = "```";
const RULE_LINE = "─".repeat(10);

const reader = createMarkdownReader().enable("image");

interface Post {
	title: string | null;
	markdown: string | null;
	footer: boolean;
}
/** What is posted, message by message. Whoever shows beforehand what goes out asks this, too. */
export function writePost({ title, markdown, footer }: Post, productUrl: string): string[] {
	const chunks = chunkMrkdwn(headingOf(title) + markdownToMrkdwn(markdown));
	return footer ? appendPushFooter(chunks, productUrl) : chunks;
}
/** A title is plain text: "#3" and "__init__.py" keep their signs. Only stars at its ends would meet those around it. */
const headingOf = (title: string | null): string =>
	title ? `*${escapeMrkdwn(title.trim()).replace(/^\*+|\*+$/g, "")}*\n` : "";

/** A note's Markdown as Slack writes what its editor shows. Nothing in a note can alert a channel or a person. */
export function markdownToMrkdwn(markdown: string | null | undefined): string {
	const source = (markdown ?? "").replace(/\r\n?/g, "\n");
	const lines = source.split("\n");
	let text = "";
	/** Where the block before ends: lines keep their distance. */
	let end = 0;
	let quotes = 0;
	let items = 0;
	/** Of the item that has just begun. */
	let mark = "";
	const add = ([from, to]: [number, number], words: string) => {
		const line = quotes > 0 ? lines[from]?.replace(/^(?:\s*> ?)+/, "") : lines[from];
		const indent = (items > 0 && /^\s*/.exec(line ?? "")?.[0]) || "";
		const quote = quotes > 0 ? "&gt; " : "";
		const between = lines.slice(end, from).map((blank) => (/^\s*>/.test(blank) ? `\n${quote}` : "\n"));
		if (text) text += between.join("") + "\n";
		const next = `\n${quote}${indent}${" ".repeat(mark.length)}`;
		text += quote + indent + mark + words.trimEnd().replaceAll("\n", next);
		end = to;
		mark = "";
	};
	let blocksEnd = 0;
	/** Lines that define where links lead make no block. The editor shows them as they stand. */
	const addLinesBefore = (next: number) => {
		const between = lines.slice(blocksEnd, next);
		const skipped = between.findIndex((line) => line.trim());
		if (skipped < 0) return;
		const words = between.slice(skipped).join("\n").trimEnd();
		const from = blocksEnd + skipped;
		add([from, from + words.split("\n").length], escapeMrkdwn(words));
	};
	let isHeading = false;
	for (const token of reader.parse(source, {})) {
		const { type, map, content, info, markup, meta } = token;
		if (token.level === 0 && token.nesting >= 0 && map) {
			addLinesBefore(map[0]);
			blocksEnd = map[1];
		}
		if (type.endsWith("_item_open")) {
			items++;
			if (type === "task_item_open") mark = meta.checked ? "☑ " : "☐ ";
			else mark = info ? `${info}${markup} ` : "• ";
		} else if (type.endsWith("_item_close")) {
			items--;
			mark = ""; // it may have been left empty
		} else if (type.startsWith("blockquote")) quotes += token.nesting;
		else if (type.startsWith("heading")) isHeading = token.nesting === 1;
		else if (!map) continue;
		else if (type === "brew_chip") end = map[1];
		else if (type === "inline") add(map, writeRuns(runsOf(token, isHeading)));
		else if (type === "hr") add(map, RULE_LINE);
		else if (type === "fence" || type === "code_block")
			add(map, `\`\`\`${info}\n${escapeCode(content)}\`\`\``);
	}
	addLinesBefore(lines.length);
	return text;
}

const escapeMrkdwn = (text: string): string =>
	text.replaceAll("&", "&amp;").replaceAll("<", "&lt;").replaceAll(">", "&gt;");
/** As Slack shows these signs. */
export const unescapeMrkdwn = (text: string): string =>
	text.replaceAll("&lt;", "<").replaceAll("&gt;", ">").replaceAll("&amp;", "&");
/** Only what Slack would read as one of its own signs, as it does in code, too. */
const escapeCode = (code: string): string =>
	code.replace(/&(?=\w+;)/g, "&amp;").replace(/<(?=[!@#]|[^\s>][^>]*>)/g, "&lt;");

/** Words of one format, with its signs from the outermost to the innermost. */
interface Run {
	words: string;
	signs: string[];
}
const SIGNS: Record<string, string> = { strong: "*", highlight: "*", em: "_", s: "~" };

function runsOf({ children }: Token, isHeading: boolean): Run[] {
	const runs: Run[] = [];
	const open = isHeading ? ["*"] : []; // a second sign of a kind would end the first one
	const add = (words: string, signs = [...new Set(open)]) => runs.push({ words, signs });
	/** Slack knows no formats within a link: it gets that of its first words. */
	let link: { href: string; from: number } | null = null;
	for (const token of children ?? []) {
		const { type, nesting, content } = token;
		const sign = SIGNS[type.replace(/_(?:open|close)$/, "")];
		if (sign && nesting === 1) open.push(sign);
		else if (sign) open.splice(open.lastIndexOf(sign), 1);
		else if (type === "link_open") link = { href: token.attrGet("href") ?? "", from: runs.length };
		else if (type === "link_close" && link) {
			const label = runs.splice(link.from);
			const words = label.map((run) => run.words.replace("\n", " ")).join("");
			add(linkTo(link.href, words), label[0]?.signs);
			link = null;
		} else if (type === "image") add(linkTo(token.attrGet("src") ?? "", escapeMrkdwn(content)));
		else if (type === "softbreak" || type === "hardbreak") add("\n", []);
		else if (type === "code_inline" && !link && !content.includes("`")) add(`\`${escapeCode(content)}\``);
		else if (content) add(escapeMrkdwn(content), content.trim() ? undefined : []); // no format ends behind a blank
	}
	return runs;
}
/** An address that begins with one of Slack's own signs would call people. */
const linkTo = (href: string, words: string): string =>
	/^[!@#]/.test(href) ? `${words} (${escapeMrkdwn(href)})` : `<${escapeMrkdwn(href)}${words && `|${words}`}>`;

/** Beside a letter Slack takes a sign for a part of the word, unless something stands between them that nobody sees. */
const UNSEEN = "\u200B";
function writeRuns(runs: Run[]): string {
	let text = "";
	let open: string[] = [];
	for (const { words, signs } of [...runs, { words: "", signs: [] }]) {
		const kept = open.filter((sign, at) => sign === signs[at]);
		const closing = open.slice(kept.length).reverse().join("");
		const opening = signs.slice(kept.length).join("");
		if (opening && !closing && /[\p{L}\p{M}\p{N}]$/u.test(text)) text += UNSEEN;
		text += closing;
		if (closing && !opening && /^[\p{L}\p{N}]/u.test(words)) text += UNSEEN;
		text += opening + words;
		open = signs;
	}
	return text;
}

/** Messages of one thread, parted where the text has blank lines. Blocks of code stay whole for as long as Slack takes them. */
export function chunkMrkdwn(text: string, limit = MESSAGE_LIMIT): string[] {
	if (text.length <= limit) return text ? [text] : [];
	const chunks: string[] = [];
	let current = "";
	const close = (next: string) => {
		chunks.push(current.trim());
		current = next;
	};
	for (const block of blocksOf(text)) {
		const joined = current ? `${current}\n\n${block}` : block;
		if (joined.length <= limit) {
			current = joined;
			continue;
		}
		close(block);
		if (block.startsWith(FENCE)) {
			if (block.length > limit) close("");
			continue;
		}
		while (current.length > limit) {
			const rest = current;
			const end = findCut(rest, limit);
			current = rest.slice(0, end);
			close(rest.slice(end));
		}
		current = current.trim();
	}
	close("");
	return chunks.filter(Boolean);
}
const blocksOf = (text: string): string[] =>
	text
		.split(/(```[\s\S]*?```)/)
		.flatMap((part, index) => (index % 2 === 1 ? cutCode(part) : part.split(/\n{2,}/)))
		.filter((block) => block.trim());
function cutCode(block: string): string[] {
	if (block.length <= CODE_LIMIT) return [block];
	const code = block.slice(FENCE.length, -FENCE.length);
	const end = findCut(code, CODE_LIMIT - 2 * FENCE.length);
	return [FENCE + code.slice(0, end) + FENCE, ...cutCode(FENCE + code.slice(end) + FENCE)];
}

const INSEPARABLE =
	/<[^<>\s][^<>]*>|&\w+;|[\u{10000}-\u{10ffff}]|(?<![\p{L}\p{N}])([*_~`])(?=\S)[^\n]*?\S\1(?![\p{L}\p{N}])/gu;
/** After a line or a word if one ends late enough, but never within a link, an entity, a character or words of one format. */
function findCut(text: string, limit: number): number {
	const isLate = (end: number) => end > limit / 2;
	const ends = [text.lastIndexOf("\n", limit), text.lastIndexOf(" ", limit)];
	const end = ends.find(isLate) ?? limit;
	for (const { index, 0: piece } of text.slice(0, 2 * limit).matchAll(INSEPARABLE)) {
		if (index < end && index + piece.length > end && piece.length <= limit) return index || end;
	}
	return end;
}

/** Ends the last message, or follows it where there is no room. `productUrl` may be empty. */
export function appendPushFooter(
	chunks: readonly string[],
	productUrl: string,
	limit = MESSAGE_LIMIT,
): string[] {
	const last = chunks.at(-1);
	if (last === undefined) return [];
	const footer = `_Powered by ORVASI ${productUrl ? `<${productUrl}|Corvalen>` : "Corvalen"}_`;
	const joined = `${last}\n\n${footer}`;
	return joined.length <= limit ? [...chunks.slice(0, -1), joined] : [...chunks, footer];
}
