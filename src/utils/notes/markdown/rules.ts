import MarkdownReader, {
	type MarkdownIt,
	type StateBlock,
	type StateCore,
	type StateInline,
	type Token,
} from "markdown-it";
import { parseBrewChipToken } from "#utils/brews/brewChipMarkdown.ts";
import { findHighlightRun, type HighlightRun } from "#utils/notes/findHighlightRun.ts";
import { findAddresses, isAddress } from "./findAddresses.ts";
import { isCounted, isDay } from "./isDay.ts";

/** After code spans, so that what stands in them stays; before emphasis, so that a highlight may hold some. */
export function registerHighlightRule(md: MarkdownIt): void {
	md.inline.ruler.before("emphasis", "highlight", (state, isProbe) => {
		const run = findHighlightRun(state.src, state.pos, state.posMax);
		if (!run || !isClosed(state, run)) return false;
		if (!isProbe) {
			const inside: Token[] = [];
			md.inline.parse(state.src.slice(run.contentStart, run.contentEnd), md, state.env, inside);
			state.push("highlight_open", "mark", 1);
			state.tokens.push(...inside);
			state.tokens_meta.push(...inside.map(() => null));
			state.push("highlight_close", "mark", -1);
		}
		state.pos = run.end;
		return true;
	});
}
/** Not where the closing marks belong to code, a link or an address that begins before them. */
function isClosed(state: StateInline, { contentStart, contentEnd, end }: HighlightRun): boolean {
	const { pos, src } = state;
	state.pos = contentStart;
	while (state.pos < contentEnd) state.md.inline.skipToken(state);
	const isReached = state.pos === contentEnd;
	state.pos = pos;
	const word = /(?<!\S)\S*$/.exec(src.slice(contentStart, contentEnd))?.[0] ?? "";
	const rest = /^\S*/.exec(src.slice(contentEnd))?.[0] ?? "";
	const closing = word.length + end - contentEnd;
	return isReached && !findAddresses(word + rest).some(({ from, to }) => from < word.length && to > closing);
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
				const textAt = (place: number) => (all[place]?.type === "text" ? (all[place]?.content ?? "") : "");
				const [before, after] = [textAt(at - 1).slice(-1), textAt(at + 3)];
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

/**
 * A day is no item: it would be counted anew. Who pastes plain text says which number an item would have there (`firstNumber`);
 * other numbers are words, too, unless they go on from it, and so are signs.
 */
export function registerItemRule(md: MarkdownIt): void {
	const read = ownRule(library.block.ruler, "list");
	md.block.ruler.at(
		"list",
		(state, line, endLine, isProbe) => {
			const { parentType, blkIndent, env } = state;
			const isInList = isProbe && parentType === "list";
			const isBelowItem = isProbe && parentType === "paragraph" && (state.sCount[line] ?? 0) < blkIndent;
			const isPlain = env.firstNumber !== undefined;
			const isWords =
				!isItem(state, line, isInList) || (isPlain && !isInList && !isBelowItem && isSign(state, line));
			if (isInList) return isWords; // which end the list above
			if (!isWords) return read?.(state, line, endLine, isProbe) === true;
			return isProbe && (parentType !== "paragraph" || isBelowItem);
		},
		{ alt: ["paragraph", "reference", "blockquote", "list"] },
	);
}
function isItem(state: StateBlock, line: number, isInList: boolean): boolean {
	const own = lineOf(state, line);
	const [, digits, sign, words] = /^(\d+)([.)])(?:\s+(\S)?|$)/.exec(own) ?? [];
	if (digits === undefined) return true;
	const number = Number(digits);
	const { tokens, level, env } = state;
	const isPlain = env.firstNumber !== undefined;
	const isLast = (token: Token) => token.type === "list_item_open" && token.level === level;
	const last = isInList ? tokens.findLast(isLast) : undefined;
	const outer = tokens.at(-1);
	const isBehindMark = sign === "." && outer?.type === "list_item_open" && outer.map?.[0] === line; // "- 5. Finger"
	if (isBehindMark || isDay(own)) {
		const above = last?.map ? lineOf(state, last.map[0]) : "";
		const isFirst = isBehindMark ? !isPlain : number === env.firstNumber;
		return isCounted(own, above, lineBelow(state, line), isFirst ? number : 1);
	}
	if (!isPlain) return true;
	return last ? follows(number, Number(last.info)) : Boolean(words) && [1, env.firstNumber].includes(number);
}
/** The next one at its depth. */
function lineBelow(state: StateBlock, line: number): string {
	const indent = state.sCount[line] ?? 0;
	let below = line + 1;
	while (below < state.lineMax && (state.isEmpty(below) || (state.sCount[below] ?? 0) > indent + 1)) below++;
	const isBeside = below < state.lineMax && (state.sCount[below] ?? 0) >= state.blkIndent;
	return isBeside ? lineOf(state, below) : "";
}
const MONEY = String.raw`(?:\p{Sc}|EUR|USD|GBP|CHF)`;
const AMOUNT = new RegExp(String.raw`^-\s+(?:${MONEY}\s*\d|\d[\d.,’'\s]*${MONEY})`, "u");
/**
 * Among lines with "-" and "+", which would get two equal dots, also with empty ones between them. "- 450,00 €" has lost its
 * sign as an item, unless there is one without an amount beside it.
 */
function isSign(state: StateBlock, line: number): boolean {
	const indent = state.sCount[line] ?? 0;
	// A blank parts the first one from the words that it is said behind
	const isBeside = (at: number) => Math.abs((state.sCount[at] ?? 0) - indent) < 2;
	const has = (at: number, sign: RegExp) => isBeside(at) && sign.test(lineOf(state, at));
	if (state.parentType === "paragraph" && has(line, /^-\s/) && has(line - 1, /^-\s/)) return true; // like the one above
	let [above, below] = [line, line];
	while (has(above, /^-\s/) || state.isEmpty(above)) above--;
	while (has(below, /^-\s/) || state.isEmpty(below)) below++;
	if (has(below, /^\+\s/) || (above < line && has(above, /^\+\s/))) return true;
	if (!AMOUNT.test(lineOf(state, line))) return false;
	while (++above < below) if (!state.isEmpty(above) && !AMOUNT.test(lineOf(state, above))) return false;
	return true;
}
const lineOf = ({ src, bMarks, tShift, eMarks }: StateBlock, line: number): string =>
	src.slice((bMarks[line] ?? 0) + (tShift[line] ?? 0), eMarks[line] ?? 0);
/** Some write "1." before every item. */
const follows = (number: number, last: number) => number === last + 1 || (number === last && number < 2);

type ListKind = "ordered" | "bullet" | "task";
interface OpenList {
	from: Token;
	kind: ListKind | null;
	/** Of its last item, if it has one. */
	number: number;
	/** The token that opened the present run of equal items. */
	run?: Token;
}
/**
 * A checklist holds only tasks, so a mixed list becomes several lists. So does one whose numbers don't follow each other:
 * nobody may count "3. Floor" and "7. Floor" anew.
 */
export function registerListRule(md: MarkdownIt, hasTasks: boolean): void {
	md.core.ruler.push("lists", (state) => {
		const lists: OpenList[] = [];
		const { tokens } = state;
		state.tokens = tokens.flatMap((token, index) => {
			const list = lists.at(-1);
			switch (token.type) {
				case "ordered_list_open":
				case "bullet_list_open":
					lists.push({ from: token, kind: null, number: Number.NaN });
					return [];
				case "ordered_list_close":
				case "bullet_list_close":
					lists.pop();
					return list ? edgeOf(state, list, -1) : [];
				case "list_item_open": {
					if (!list) return token;
					const isTask = hasTasks && !token.info && takeCheckbox(token, tokens[index + 1], tokens[index + 2]);
					const kind = token.info ? "ordered" : isTask ? "task" : "bullet";
					return [...continueList(state, list, kind, token), token];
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
	const edge = new state.Token(`${kind}_list_${nesting === 1 ? "open" : "close"}`, from.tag, nesting);
	return Object.assign(edge, { block: true, level: from.level, markup: from.markup });
}
function continueList(state: StateCore, list: OpenList, kind: ListKind, item: Token): Token[] {
	const [first, end] = item.map ?? [0, 0];
	const number = Number(item.info);
	const isNext = kind !== "ordered" || follows(number, list.number);
	list.number = number;
	if (list.run?.map && list.kind === kind && isNext) {
		list.run.map[1] = end;
		return [];
	}
	const closed = list.kind ? [edgeOf(state, list, -1)] : [];
	list.kind = kind;
	list.run = Object.assign(edgeOf(state, list, 1), { map: [first, end] });
	if (kind === "ordered") list.run.attrSet("start", item.info);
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

/**
 * Sources that stand in a list or a quote are seen there. At the top level, definitions of links are kept beside the blocks;
 * where nobody keeps them, those that no link needs are words like others: "[Anna]: yes".
 */
export function registerReferenceRule(md: MarkdownIt, isKept: boolean): void {
	const define = ownRule(library.block.ruler, "reference");
	md.block.ruler.at("reference", (state, line, ...place) => {
		if (state.level > 0 || !(isKept || isReferredTo(state, line))) return false;
		return define?.(state, line, ...place) === true;
	});
}
function isReferredTo({ src, bMarks, eMarks }: StateBlock, line: number): boolean {
	const definition = /^ *(\[[^\]]+\]): *<?\w+:/.exec(src.slice(bMarks[line], eMarks[line]));
	const label = definition?.[1]?.toLowerCase();
	const places = label ? src.toLowerCase().split(label).slice(1) : [];
	return places.some((rest) => !/^[:(]/.test(rest)); // a link with its own address needs none
}
const library = new MarkdownReader();
interface Rules<Rule> {
	enableOnly(name: string): unknown;
	getRules(chain: string): Rule[];
}
/** One that the library brings along. */
function ownRule<Rule>(rules: Rules<Rule>, name: string): Rule | undefined {
	rules.enableOnly(name);
	return rules.getRules("")[0];
}

/**
 * Markdown leaves out the blanks around a text. But who has stopped after one goes on behind it, and those before the first
 * word are stored with a wide one in front, which other programs wouldn't take for a blank.
 */
export function registerOuterBlanksRule(md: MarkdownIt): void {
	md.core.ruler.push("outer_blanks", (state) => {
		const lines = state.src.split("\n");
		for (const { type, map, children } of state.tokens) {
			if (type !== "inline" || !map || !children?.some((child) => child.content.trim())) continue;
			const last = /\S([^\S\n]+)$/.exec(lines[map[1] - 1] ?? "")?.[1];
			if (last) children.push(Object.assign(new state.Token("text", "", 0), { content: last }));
			const [first] = children;
			if (first?.type === "text") first.content = first.content.replace(/^\u00a0/, " ");
		}
	});
}

/** Markdown leaves out the blanks before a line within a text, too: code and settings would lose their order. */
export function registerIndentRule(md: MarkdownIt): void {
	for (const name of ["newline", "escape"]) {
		const rule = ownRule(library.inline.ruler, name);
		md.inline.ruler.at(name, (state, isProbe) => {
			const lineEnd = name === "escape" ? state.pos + 1 : state.pos;
			if (!rule?.(state, isProbe)) return false;
			if (state.src[lineEnd] === "\n") state.pos = lineEnd + 1;
			return true;
		});
	}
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

/** In plain text a line with a rule below it is a title, but not the end of a letter: "Regards", "Ann", "--". */
export function registerPlainTitleRule(md: MarkdownIt): void {
	const read = ownRule(library.block.ruler, "lheading");
	md.block.ruler.at("lheading", (state, line, ...rest) => {
		const below = state.src.slice(state.bMarks[line + 1], state.eMarks[line + 1]);
		return /^\s*(?:={3,}|-{3,})\s*$/.test(below) && read?.(state, line, ...rest) === true;
	});
}

const LETTER = String.raw`[\p{N}\p{Script=Latin}\p{Script=Greek}\p{Script=Cyrillic}]`;
/**
 * "5*3*2", "x==1", "calls[name](event)", "__init__()", "__name__", "^_^", "*.png;*.jpg", "(.*)", "Ann <ann@example.org>", "list<std::string>",
 * "C:\_old", "\\server", "grep 'a\|b\.ts'", and a command that goes on in the next line.
 */
const PLAIN_SIGNS = new RegExp(
	[
		`(?<=${LETTER})[*_~=]+(?=${LETTER})`,
		String.raw`(?<=${LETTER})\[(?=[^[\]\n]*\]\([^()\n/.:#]*\))`,
		String.raw`(?<=${LETTER})_+(?=\()`,
		String.raw`(?<!\w)__[a-z][a-z\d_]*__(?!\w)`,
		String.raw`(?<=[\^<>.;-])_+(?=[\^<>.;-])`,
		String.raw`(?<!\*)\*(?=\.\w)|(?<=/|(?:^|\W)\.)\*+`,
		"<(?!https?:)",
		String.raw`(?<=(?:^|[\s"'(<])[A-Za-z]:)\\(?!\\)\S*`,
		String.raw`(?<=^|[\s"'(<])\\\\(?=\w)\S*`,
		String.raw`(?<!(?:^|\n)\s*\d+)\\(?=[.()|$/"'{};?,%@^])`,
		String.raw`(?<!^|\n)\\(?=\n)`,
	].join("|"),
	"uy",
);
/** For texts that may never have been meant as Markdown: their signs may not vanish. */
export const registerPlainSignsRule = (md: MarkdownIt): void =>
	keepAsText(md, { before: "escape", name: "plain_signs", pattern: PLAIN_SIGNS });

/** What the pattern finds is no format. It has to be a sticky one. */
export function keepAsText(
	md: MarkdownIt,
	{ before, name, pattern }: { before: string; name: string; pattern: RegExp },
): void {
	md.inline.ruler.before(before, name, (state, isProbe) => {
		pattern.lastIndex = state.pos;
		const [found] = pattern.exec(state.src) ?? [];
		if (!found) return false;
		if (!isProbe) state.pending += found;
		state.pos += found.length;
		return true;
	});
}
