import { Fragment, type Node, type Schema } from "@tiptap/pm/model";
import { isDay } from "#utils/notes/markdown/isDay.ts";
import { createReader, type ReadingContext } from "./createReader.ts";
import {
	withBareBlanks,
	withMarkedLetters,
	withMarkedWords,
	withoutMarks,
	withTightMarks,
	withWholeWords,
} from "./looseMarks.ts";
import { patchSpelling } from "./patchSpelling.ts";
import { isEmptyLine, readingOf } from "./readingOf.ts";
import { type Piece, splitBlocks, withoutLastLines } from "./splitBlocks.ts";
import { ESCAPES, type Escapes, EVERY_SIGN, OTHER_MARK, writeMarkdown } from "./writeMarkdown.ts";

/** How a block or an item of a list stands in the text. */
interface Spelling {
	node: Node;
	index: number;
	text: string;
	/** What stands between it and the one before it. */
	gap: string;
	before: Spelling | null;
	after?: Spelling;
	/** The last one with words before it, from which it was found to stay apart. */
	above?: Spelling | null;
	/** The links that it may name. */
	context: ReadingContext;
	/** Written here from nothing, so that it needn't be kept. */
	isOurs?: boolean;
}
const MARK = /^( {0,3})(?:([-+*])|(\d{1,9})([.)]))(?=\s|$)/;
/** Each sign is tried alone, which takes a moment. */
const LONG_TEXT = 2000;
const CHANGES: readonly ((node: Node) => Node)[] = [
	(node) => node,
	withTightMarks,
	withBareBlanks,
	withMarkedLetters,
	withMarkedWords,
	...[/^highlight$/, /^italic$/, /^strike$/, /^bold$/, /^(?!code$|link$)/, /^(?!code$)/].map(
		(names) => (node: Node) => withoutMarks(withMarkedWords(node), names),
	),
];
const isList = (node: Node) => node.type.name.endsWith("List");
const isCode = (node: Node) => node.type.spec.code === true;

/**
 * One note's Markdown as a document and back. What wasn't edited keeps its spelling, letter by letter: an edit makes new
 * nodes only on its own way, so the lines of all others are found by their node.
 */
export class NoteText {
	private readonly reader: ReturnType<typeof createReader>;
	private readonly spellings = new WeakMap<Node, Spelling>();
	private first: Spelling | undefined;
	/** As last read: undoing an edit makes equal blocks, not the same ones. */
	private blocks: Spelling[] = [];
	private context: ReadingContext = {};
	private head = "";
	private tail = "";
	private lineBreak = "\n";
	private readonly isForOthers: boolean;

	/** Plain text comes from anywhere, and may hold signs that mean nothing. */
	constructor(
		private readonly schema: Schema,
		{ isPlain = false } = {},
	) {
		this.reader = createReader(schema, isPlain);
		this.isForOthers = !isPlain;
	}

	read(markdown: string, context: ReadingContext = {}): Node {
		this.context = context;
		const reading = this.reader(markdown, this.context);
		const { head, pieces, tail } = splitBlocks(markdown, reading);
		this.head = head;
		this.tail = tail;
		this.lineBreak = /\r?\n/.exec(markdown)?.[0] ?? "\n";
		this.blocks = this._remember(pieces);
		this.first = this.blocks[0];
		for (const { items } of pieces) this._remember(items);
		return pieces.length > 0
			? reading.doc.type.create(
					null,
					pieces.map(({ node }) => node),
				)
			: reading.doc;
	}
	private _remember(pieces: Piece[]): Spelling[] {
		let before: Spelling | null = null;
		let above: Spelling | null = null;
		return pieces.map(({ node, text, gap }, index) => {
			const spelling: Spelling = { node, index, text, gap, before, above, context: this.context };
			if (text) above = spelling;
			if (before) before.after = spelling;
			this.spellings.set(node, spelling);
			before = spelling;
			return spelling;
		});
	}

	write(doc: Node): string {
		const text = this._join(doc);
		return this._hasLostLinks(doc) ? this._join(doc) : text;
	}
	/** Who writes on behind "[1]: https://…" makes a sentence of it: links that were named by it need their own address. */
	private _hasLostLinks(doc: Node): boolean {
		const names = Object.keys(this.context.references ?? {});
		if (names.length === 0) return false;
		const texts = doc.children.map((node) => this.spellings.get(node)?.text ?? "");
		const context: ReadingContext = {};
		this.reader(texts.filter((text) => text.includes("]:")).join("\n\n"), context);
		if (names.every((name) => context.references?.[name])) return false;
		this.context = context;
		return true;
	}
	private _join(doc: Node): string {
		const head = doc.firstChild && isEmptyLine(doc.firstChild) ? "" : this.head; // or the line's own would follow
		const places: Spelling[] = [];
		let above: Spelling | null = null; // empty lines hold no lists apart
		for (const node of doc.children) {
			const last = places.at(-1) ?? null;
			const place = this._place(node, last, above);
			if (place.text) above = place;
			if (last) last.after = place;
			else this.first = place;
			places.push(place);
		}
		const text = head + places.map((place) => place.gap + place.text).join("");
		return text.trim() ? withoutLastLines(text) + this.tail : "";
	}

	/** As it stood, unless it would run together with its new neighbour. */
	private _place(node: Node, last: Spelling | null, above: Spelling | null): Spelling {
		const known = this._find(node, last);
		if (known && known.context !== this.context) {
			known.context = this.context;
			if (!this._reads(known.text, node)) known.text = this._spell(node);
		}
		if (known && known.before === last && known.above === above) return known;
		const there = last ? last.after : this.first;
		const replaced = there?.node.type === node.type ? there : undefined;
		const emptyLine = this.lineBreak.repeat(2);
		const kept = known?.text ?? this._spellItems(node) ?? this._patch(node, replaced);
		const text = kept ?? this._spell(node);
		let place = { text, gap: last ? known?.gap || replaced?.gap || emptyLine : "" };
		if (above && !this._areApart(above, place, node)) {
			place = { text, gap: emptyLine };
			if (!this._areApart(above, place, node)) {
				// A model that stopped in the middle has left the code without its end.
				if (isCode(above.node)) above.text = this._spell(above.node);
				else place.text = this._spell(node, otherMark(above, node));
			}
		}
		if (known && place.text === known.text && place.gap === known.gap) {
			known.above = above;
			return known;
		}
		const isOurs = kept !== place.text;
		const spelling = { node, index: 0, ...place, before: last, above, context: this.context, isOurs };
		if (!known) this.spellings.set(node, spelling);
		return spelling;
	}
	private _areApart(last: Spelling, { text, gap }: Pick<Spelling, "text" | "gap">, node: Node): boolean {
		const hasEmptyLine = gap.split("\n").length > 2;
		const canJoin = isCode(last.node) || (isList(node) && isList(last.node)) || isDay(text); // or it counts on
		if (hasEmptyLine && !/^\s/.test(text) && !canJoin) return true;
		const joined = last.text + (hasEmptyLine ? "\n\n" : gap) + text;
		const readings = (blocks: Node[]) => blocks.map(readingOf).join();
		return (
			readings(this._blocksOf(joined)) === readings([last.text, text].flatMap((part) => this._blocksOf(part)))
		);
	}
	private _find(node: Node, last: Spelling | null): Spelling | undefined {
		const known = this.spellings.get(node);
		if (known) return known;
		const next = last ? last.after : this.first;
		const equal = next?.node.eq(node) ? [next] : this.blocks.filter((block) => block.node.eq(node));
		const found = equal.find(({ before }) => before === last) ?? equal[0];
		if (found) this.spellings.set(node, found);
		return found;
	}
	/** Where letters were typed, the signs around them stay. */
	private _patch(node: Node, replaced: Spelling | undefined): string | undefined {
		if (!replaced || replaced.isOurs) return undefined;
		const guesses = patchSpelling(replaced.text, replaced.node.textContent, node.textContent);
		return guesses.find((text) => this._says(text, node));
	}
	/** The plainest spelling that reads the same. If there is none, as few marks as possible go, links last, and no letter. */
	private _spell(node: Node, mark?: string): string {
		if (node.type.name === "paragraph" && !node.textContent.trim()) return "";
		const marked = withWholeWords(
			mark ? node.type.create({ ...node.attrs, marker: mark }, node.content) : node,
		);
		for (const change of CHANGES) {
			const wanted = change(marked);
			for (const escapes of ESCAPES) {
				const text = this._toText(wanted, escapes);
				if (this._says(text, wanted)) return this._withFewerEscapes(text, wanted, escapes);
			}
		}
		return this._toText(withoutMarks(marked, /./), EVERY_SIGN);
	}
	/** People, models and other programs read it as well. */
	private _withFewerEscapes(text: string, node: Node, escapes: Escapes): string {
		if (text.length > LONG_TEXT) return text;
		for (const sign of escapes.signs) {
			const fewer = { ...escapes, signs: escapes.signs.replace(sign, "") };
			const plainer = this._toText(node, fewer);
			if (this._says(plainer, node)) [text, escapes] = [plainer, fewer];
		}
		return text;
	}
	private _toText(node: Node, escapes: Escapes): string {
		const text = writeMarkdown(this.schema.topNodeType.create(null, node), {
			...escapes,
			isForOthers: this.isForOthers,
		});
		return text.replaceAll("\n", this.lineBreak);
	}
	private _says(text: string, node: Node): boolean {
		const references = { ...this.context.references };
		if (!this._reads(text, node, references)) return false;
		// "[1]: https://…" would make links of every "[1]" in the note. But no sentence has a picture's name.
		const known = this.context.references ?? {};
		return Object.entries(references).every(([name, { href }]) => known[name] || href.startsWith("data:"));
	}
	private _reads(text: string, node: Node, references?: ReadingContext["references"]): boolean {
		const below = isCode(node) ? ["Words"] : []; // code without its last line would take them in
		const [only, ...more] = this._blocksOf([text, ...below].join("\n\n"), references);
		return more.length === below.length && only !== undefined && readingOf(only) === readingOf(node);
	}
	private _blocksOf(text: string, references = { ...this.context.references }): Node[] {
		return splitBlocks(text, this.reader(text, { references })).pieces.map(({ node }) => node);
	}

	/** Only the edited items of a list get a new spelling. */
	private _spellItems(list: Node): string | undefined {
		if (!isList(list) || !list.children.some((item) => this.spellings.has(item))) return undefined;
		const standard = this.lineBreak.repeat(list.attrs.tight === false ? 2 : 1);
		let text = "";
		let last: Spelling | null = null;
		const said: Node[] = []; // a format that can't be written is missing there
		for (const [index, item] of list.children.entries()) {
			const known = this.spellings.get(item);
			const replaced = following(last);
			const start: number = (list.attrs.start ?? 1) + index;
			const alone = () => list.type.create({ ...list.attrs, start }, item);
			const words: string =
				(known && renumbered(known, index, start)) ?? this._patch(alone(), replaced) ?? this._spell(alone());
			const gap: string = known?.gap || replaced?.gap || standard;
			text += index > 0 ? gap + words : words;
			said.push((known ? null : this._blocksOf(words)[0]?.firstChild) ?? item);
			const { context } = this;
			last = known ?? { node: item, index, text: words, gap, context, before: last, after: replaced?.after };
		}
		return this._says(text, list.copy(Fragment.from(said))) ? text : undefined;
	}
}

function otherMark(last: Spelling, node: Node): string | undefined {
	const [, , bullet, , dot] = MARK.exec(last.text) ?? [];
	return isList(node) ? OTHER_MARK[bullet ?? dot ?? ""] : undefined;
}
const numberOf = (item: Spelling) => MARK.exec(item.text)?.[3];
/** None when the number grows wider: its item needs another indent then. */
function renumbered(item: Spelling, index: number, wanted: number): string | undefined {
	const number = numberOf(item);
	const isCounted = !item.before || numberOf(item.before) !== number; // some write "1." before every item
	if (number === undefined || item.index === index || !isCounted) return item.text;
	return number.length === String(wanted).length ? item.text.replace(number, String(wanted)) : undefined;
}
const following = (spelling: Spelling | null): Spelling | undefined => spelling?.after;
