import type { Transaction } from "@tiptap/pm/state";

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
