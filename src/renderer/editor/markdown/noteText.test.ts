// @vitest-environment happy-dom
import { getSchema } from "@tiptap/core";
import { Fragment, type Node } from "@tiptap/pm/model";
import { EditorState } from "@tiptap/pm/state";
import { expect, test } from "vitest";
import { editorKit } from "#renderer/editor/editorKit.ts";
import { NoteText } from "./noteText.ts";

/**
 * Node and mark types compare by identity, so documents, marks and every NoteText here have to
 * share this one schema.
 */
const schema = getSchema(editorKit({ hasBrewChips: true }));

/** Bodies as stores hold them. A letter is typed behind "here". */
test.each([
	["a table", "Text\n\n| Name | Role |\n|------|------|\n| A\\|n | here |\n\nEnd\n"],
	["a picture", 'Look: ![a chart](https://example.org/c.png "Chart") here\n\n![x](y.png)\n'],
	["an odd list", "*   a\n*   here\n\n    second paragraph\n*   c\n\n\n1) x\n1) y\n"],
	["equal numbers", "1. a\n1. here\n1. c\n"],
	["Windows line ends", "One\r\nhere\r\n\r\n- a\r\n- b\r\n\r\n\r\n\r\nEnd\r\n"],
	["days", "3. März\n17. April here\n18. April\n"],
	["wide blanks", "　第一段落、here\n　二行目\n\n- 　項目\n"],
	["deep headings", "Title\n=====\n\n#### here\n##### Five\ntext right below\n"],
	["a list right below its text", "Agenda:\n- one\n- here\n## Next\n1. x\n"],
	["mixed tasks", "- [ ] task\n- here\n- [X] done\n  - [ ] sub\n\n[brew:7|Plan|2026-01-31]\n"],
	["signs without a meaning", "get_note_by_id, array[0], a * b, 2 == 2, #tag here\n\n\\*not bold\\*\n"],
	["links by name", 'See [the docs][d] here.\n\n[d]: https://example.org "Docs"\n\n\n\n\nEnd'],
	["markup", "Text <b>here</b> &copy; __bold__ _x_\n\n<div>\nblock\n</div>\n"],
	["code", "~~~js\nconst a = `x`;\n~~~\n\n    indented\n\n> quoted\nhere\n\n***\n"],
])("%s keeps its spelling, letter by letter", (_case, markdown) => {
	const text = new NoteText(schema);
	const doc = text.read(markdown);
	// The nodes are still the ones that read() returned, so write() finds each by identity and
	// joins the kept gaps and texts.
	expect(text.write(doc)).toBe(markdown);
	let end = 0;
	doc.descendants((node, pos) => {
		// The position of a text node lies before its first letter, so the offset of "here" plus
		// its 4 letters gives the place behind it. Each body holds the word once; with two, this
		// would take the last and replace() below the first.
		if (node.text?.includes("here")) end = pos + node.text.indexOf("here") + 4;
	});
	const state = EditorState.create({ doc });
	// The transaction copies only the nodes around the typed letter. All other blocks stay the
	// same objects, which is how their spelling is found again.
	const typed = state.apply(state.tr.insertText("!", end)).doc;
	expect(text.write(typed)).toBe(markdown.replace("here", "here!"));
	// Undoing makes equal blocks, not the same ones.
	expect(text.write(schema.nodeFromJSON(doc.toJSON()))).toBe(markdown);
});

test.each([
	["a word inside a longer format", "***Note**: see below*"],
	["equal lists in an item", "- a\n\n  - [one](https://example.org)\n\n  * two"],
	["an equal sign in a highlight", "==\\=5=="],
])("%s is written", (_case, markdown) => {
	// Rebuilt nodes and a NoteText that has read nothing leave no spelling to find, so the text
	// has to come from the serializer alone.
	const doc = schema.nodeFromJSON(new NoteText(schema).read(markdown).toJSON());
	expect(new NoteText(schema).write(doc)).toBe(markdown);
});

test.each([
	["wider", 9, 0],
	["narrower", 10, 1],
])("numbers of a list grow %s where its items move", (_case, items, removed) => {
	const list = (length: number) => Array.from({ length }, (_, at) => `${at + 1}. __x__`).join("\n");
	const text = new NoteText(schema);
	const [read] = text.read(list(items)).children;
	// Without its first item, a list of ten has nine, and "10." shrinks to "9.". Otherwise the
	// first node stands there twice, nine become ten, and "9." grows to "10.".
	const moved = removed
		? (read?.children.slice(removed) ?? [])
		: [read?.firstChild ?? [], read?.children ?? []].flat();
	const doc = schema.node("doc", null, read?.copy(Fragment.from(moved)));
	// A number that keeps its width is replaced in the old text, which leaves "__x__". The item
	// whose width changes is spelled anew with "**", so both signs count as equal here.
	expect(text.write(doc).replaceAll("**", "__")).toBe(list(moved.length));
});

test("only equal signs at its end leave a highlight", () => {
	const words = schema.text("==5==", [schema.mark("highlight")]);
	const doc = schema.node("doc", null, schema.node("paragraph", null, words));
	// The first two signs stay inside the highlight, escaped. The last two move behind its closing
	// "==": the format shrinks, but no letter is lost.
	expect(new NoteText(schema).write(doc)).toBe("==\\=\\=5==\\=\\=");
});

test("formats that overlap in one word leave the others theirs", () => {
	const words = (text: string, ...marks: string[]) =>
		schema.text(
			text,
			marks.map((name) => schema.mark(name)),
		);
	const content = [words("not ", "italic"), words("d", "bold", "italic"), words("*", "bold"), words(" ft*")];
	const doc = schema.node("doc", null, schema.node("paragraph", null, content));
	// "d" gives up its italic so that the bold around "d*" can be written, while "not" keeps its
	// own.
	expect(new NoteText(schema).write(doc)).toBe("*not* **d\\*** ft\\*");
});

/**
 * Entries are split at commas, so none can hold one. The trailing blanks of the last group matter:
 * "-" begins an item only with a blank behind it. Another length changes what every seed picks.
 */
const WORDS = [
	..."the plan,*.log,snake_case,x==1,~5,C:\\dir\\_x,&lt;,<b>no</b>,a|b,#tag,[1],!,**bold**,_soft_,==seen==,`a * b`,漢字。,👍".split(
		",",
	),
	..."https://example.org/a_b,[docs](https://example.org/d),[1]: https://example.org/r,www.example.org".split(
		",",
	),
	..."# ,- ,+ ,1. ,> ,- [ ] ,```,---,===,| a |,[brew:1|a|b]".split(","),
];
/** Blocks in blocks, full of signs, and then edits at any place: the same for the same seed. */
function writeAnything(seed: number): { doc: Node; markdown: string } {
	let state = seed * 7919;
	const roll = (sides: number) => {
		// Masking keeps 31 bits, so the state is never negative. Seed 1 gives 626273788, then
		// 2446381 without its low 8 bits, and roll(3) is 1: two blocks at the top.
		state = (Math.imul(state, 1_103_515_245) + 12_345) & 0x7fffffff;
		// The low bits of such a generator repeat after a few steps, so they are dropped.
		return (state >>> 8) % sides;
	};
	const any = <T>(list: readonly T[]) => list[roll(list.length)] as T;
	const words = () =>
		Array.from({ length: 1 + roll(4) }, () => {
			const marks = ["bold", "italic", "strike", "highlight", "code"].filter(() => roll(9) === 0);
			return { type: "text", text: any(WORDS) + any(["", " "]), marks: marks.map((type) => ({ type })) };
		});
	// The break puts random signs at the start of a line as well as at the start of a block.
	const paragraph = () => ({ type: "paragraph", content: [...words(), { type: "hardBreak" }, ...words()] });
	const blocks = (depth: number): object[] => Array.from({ length: 1 + roll(3) }, () => block(depth));
	const block = (depth: number): object => {
		// From depth 3 on there are only paragraphs, which ends the recursion.
		const type =
			depth > 2 ? "paragraph" : any(["paragraph", "heading", "horizontalRule", "blockquote", ...LISTS]);
		if (type === "paragraph") return paragraph();
		if (type === "heading") return { type, attrs: { level: 2 }, content: words() };
		if (type === "horizontalRule") return { type };
		if (type === "blockquote") return { type, content: blocks(depth + 1) };
		const item = type === "taskList" ? "taskItem" : "listItem";
		const more = () => (roll(3) === 0 ? blocks(depth + 1) : []);
		const content = Array.from({ length: 1 + roll(3) }, () => ({
			type: item,
			content: [paragraph(), ...more()],
		}));
		return { type, content };
	};
	const text = new NoteText(schema);
	// Edits need blocks with a remembered spelling, so the random ones are written and read first,
	// by the same NoteText that writes later.
	let doc = text.read(text.write(schema.nodeFromJSON({ type: "doc", content: blocks(0) })));
	for (let edits = roll(4); edits > 0; edits--) {
		const { tr } = EditorState.create({ doc });
		const at = roll(doc.content.size);
		if (doc.resolve(at).parent.isTextblock) doc = tr.insertText(any(WORDS), at).doc;
		else doc = tr.deleteRange(at, Math.min(at + roll(9), doc.content.size)).doc;
		// The result isn't needed, but writing updates the remembered spellings and neighbours
		// from which the next write starts.
		text.write(doc);
	}
	return { doc, markdown: text.write(doc) };
}
/**
 * This may stand below its use, because writeAnything first runs inside a test, when the whole
 * module has been evaluated.
 */
const LISTS = ["bulletList", "orderedList", "taskList"];
/** Each block's words and the blocks around it. */
function linesOf(doc: Node): string[] {
	const lines: string[] = [];
	doc.descendants((node, pos) => {
		// Returning nothing still lets the walk go down into lists and quotes; only false would
		// stop it.
		if (node.isInline || (!node.isTextblock && !node.isAtom)) return;
		const $pos = doc.resolve(pos);
		// Depth 0 is the document and is left out, so a line reads like "bulletList > listItem >
		// paragraph > words".
		const around = Array.from({ length: $pos.depth }, (_, depth) => $pos.node(depth + 1).type.name);
		// Breaks at the edge of a paragraph aren't written and a leading blank may become a
		// no-break space, so blanks are evened out.
		const words = node.textBetween(0, node.content.size, " ", " ").replace(/\s+/g, " ").trim();
		if (words || node.isAtom) lines.push([...around, node.type.name, words].join(" > "));
	});
	return lines;
}
test("whatever is written and edited is the same when it is read again", () => {
	for (let seed = 1; seed <= 300; seed++) {
		const { doc, markdown } = writeAnything(seed);
		// A new NoteText knows nothing of the edits. The message names the seed, with which
		// writeAnything builds the failing document again.
		expect(linesOf(new NoteText(schema).read(markdown)), `${seed}: ${markdown}`).toEqual(linesOf(doc));
	}
});
