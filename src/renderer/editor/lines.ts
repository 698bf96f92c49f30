import type { Command, RawCommands } from "@tiptap/core";
import { Fragment, Slice } from "@tiptap/pm/model";
import { AllSelection, TextSelection, type Transaction } from "@tiptap/pm/state";

// A paragraph that was pasted may have several lines. What people mark, and make a list or a title of, are lines.

/** The marked lines, or the caret's, become paragraphs of their own. */
export function splitLines(tr: Transaction): void {
	const { $from, $to, from, to } = tr.selection;
	const breaks: number[] = [];
	tr.doc.nodesBetween($from.start(), $to.end(), ({ type }, pos) => {
		if (type.name === "hardBreak") breaks.push(pos);
		return !type.name.endsWith("List");
	});
	const first = breaks.findLast((pos) => pos < from) ?? from;
	const last = breaks.find((pos) => pos >= to) ?? to;
	const ends = breaks.filter((pos) => pos >= first && pos <= last);
	const { selection, doc } = tr;
	// All lines of a text in one step: each step keeps a document, and thousands of them fill the memory.
	for (let end = ends.length; end > 0; ) {
		const $end = doc.resolve(ends[end - 1] ?? 0);
		const start = ends.findIndex((pos) => pos >= $end.start());
		const places = ends.slice(start, end);
		const lines = [-1, ...places].map((pos, at) =>
			$end.parent.copy(
				pos < 0 || at === places.length ? Fragment.empty : doc.slice(pos + 1, places[at]).content,
			),
		);
		tr.replace(places[0] ?? 0, $end.pos + 1, new Slice(Fragment.from(lines), 1, 1));
		end = start;
	}
	const moved = (place: number) => place + ends.filter((pos) => pos < place).length;
	if (selection instanceof TextSelection)
		tr.setSelection(TextSelection.create(tr.doc, moved(selection.anchor), moved(selection.head)));
}

/** Marked paragraphs become lines of one, so that a block of code holds them together. */
export function joinLines(tr: Transaction): void {
	const range = tr.selection.$from.blockRange(tr.selection.$to);
	const lines = range?.parent.children.slice(range.startIndex, range.endIndex) ?? [];
	const { hardBreak } = tr.doc.type.schema.nodes;
	if (!range || !hardBreak || lines.some(({ type }) => type.name !== "paragraph")) return;
	let end = range.start;
	const ends = lines.slice(0, -1).map((line) => (end += line.nodeSize));
	for (const place of ends.reverse()) tr.replaceWith(place - 1, place + 1, hardBreak.create());
}

/** The empty line at the end of a note is nobody's item. */
function leaveOutLastLine(tr: Transaction): void {
	const { selection, doc } = tr;
	const isEmpty = doc.childCount > 1 && doc.lastChild?.type.name === "paragraph" && !doc.lastChild.childCount;
	if (isEmpty && selection instanceof AllSelection)
		tr.setSelection(TextSelection.between(doc.resolve(0), doc.resolve(doc.content.size - 2)));
}

/** An extension's commands, which find the lines prepared. */
export const onLines = (prepare: (tr: Transaction) => void) =>
	function addCommands(this: { parent?: (() => Partial<RawCommands>) | null }): Partial<RawCommands> {
		const kit = Object.entries(this.parent?.() ?? {}) as [string, (...values: unknown[]) => Command][];
		const prepared: Command = ({ tr, dispatch }) => {
			if (!dispatch) return true;
			leaveOutLastLine(tr);
			prepare(tr);
			return true;
		};
		const withLines =
			(command: (...values: unknown[]) => Command) =>
			(...values: unknown[]): Command =>
			({ chain }) =>
				chain()
					.command(prepared)
					.command(command(...values))
					.run();
		return Object.fromEntries(kit.map(([name, command]) => [name, withLines(command)]));
	};
