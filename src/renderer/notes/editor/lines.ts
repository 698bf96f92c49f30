import type { Command, RawCommands } from "@tiptap/core";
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
	for (const pos of breaks.reverse()) if (pos >= first && pos <= last) tr.split(pos + 1).delete(pos, pos + 1);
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
