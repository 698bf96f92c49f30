import { Extension } from "@tiptap/core";
import type { Node } from "@tiptap/pm/model";
import { type EditorState, Plugin, TextSelection, type Transaction } from "@tiptap/pm/state";
import { partTexts } from "#utils/insertion/partTexts.ts";

/** A word that is dragged takes no blank along: one is missing where it is dropped, and one too many where it was. */
export const DraggedWords = Extension.create({
	name: "draggedWords",
	addProseMirrorPlugins: () => [new Plugin({ appendTransaction: moveBlank })],
});

const areApart = (one: string, other: string) => partTexts(one, other) === other;
function textBeside(doc: Node, pos: number): [before: string, after: string] {
	const { parent, parentOffset } = doc.resolve(pos);
	return [
		parent.textBetween(0, parentOffset, " ", " "),
		parent.textBetween(parentOffset, parent.content.size, " ", " "),
	];
}

function moveBlank(changes: readonly Transaction[], { doc, selection }: EditorState, now: EditorState) {
	const { from, to, $from, $to } = selection;
	const drop = changes.find((change) => change.getMeta("uiEvent") === "drop");
	const isMove = drop?.mapping.maps[0]?.mapResult(from, 1).deletedAfter && to > from;
	if (!isMove || !$from.sameParent($to) || $from.parent.type.spec.code) return null;
	const words = doc.textBetween(from, to, " ", " ");
	if (!areApart(textBeside(doc, from)[0], words) || !areApart(words, textBeside(doc, to)[1])) return null; // a part of one

	const { tr, selection: dropped } = now;
	const [before] = textBeside(now.doc, dropped.from);
	const [, after] = textBeside(now.doc, dropped.to);
	if (areApart(before, after)) {
		if (!areApart(words, after)) tr.insertText(" ", dropped.to);
		if (!areApart(before, words)) tr.insertText(" ", dropped.from);
	}
	const gap = tr.mapping.map(drop.mapping.map(from, -1));
	const [left, right] = textBeside(tr.doc, gap);
	if (/(?:^|\s)$/.test(left) && /^\s/.test(right)) tr.delete(gap, gap + 1);
	else if (/\s$/.test(left) && areApart("a", right)) tr.delete(gap - 1, gap);
	const [start, end] = [tr.mapping.map(dropped.from), tr.mapping.map(dropped.to, -1)];
	return tr.setSelection(TextSelection.create(tr.doc, start, end));
}
