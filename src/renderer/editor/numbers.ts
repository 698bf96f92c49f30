import { type Command, type Editor, Extension, InputRule } from "@tiptap/core";
import { isHistoryTransaction } from "@tiptap/pm/history";
import type { Fragment, Node, ResolvedPos } from "@tiptap/pm/model";
import { liftListItem } from "@tiptap/pm/schema-list";
import { EditorState, Plugin, PluginKey, Selection, TextSelection, type Transaction } from "@tiptap/pm/state";
import type { EditorView } from "@tiptap/pm/view";
import { isDay } from "#utils/notes/markdown/isDay.ts";
import { FROM_OUTSIDE } from "./documentChanges.ts";

// Only lists that somebody has made count by themselves. All other numbers, such as days, stay as they are.

/** "1." makes a list, "3." goes on with the one above. "+" is a sign, and so is "-" below it. */
export function beginsItem(typed: string, $from: ResolvedPos): boolean {
	const above = $from.node(-1)?.maybeChild($from.index(-1) - 1);
	if (/^\d/.test(typed) && Number.parseInt(typed, 10) !== 1) return typed.startsWith(`${nextNumber(above)}.`);
	const lastLine =
		above?.isTextblock && above.textBetween(0, above.content.size, "", "\n").split("\n").at(-1);
	return !/^\s*\+/.test(typed) && !(/^\s*-/.test(typed) && /^[-+]\s/.test(lastLine || ""));
}
const nextNumber = (list: Node | null | undefined): number =>
	list?.type.name === "orderedList" ? list.attrs.start + list.childCount : 1;

interface NumberedItem {
	item: Node;
	number: number;
	/** Its list ends with it, and stands in no other item: nothing would be counted anew without it. */
	canLeave: boolean;
}
/** The item of a numbered list that this is the first line of. */
export function itemAt($pos: ResolvedPos): NumberedItem | null {
	const list = $pos.depth > 2 ? $pos.node(-2) : null;
	if (list?.type.name !== "orderedList" || $pos.index(-1) > 0) return null;
	const index = $pos.index(-2);
	const canLeave = index === list.childCount - 1 && !$pos.node(-3).type.name.endsWith("Item");
	return { item: $pos.node(-1), number: list.attrs.start + index, canLeave };
}

/** Where a typed number has become an item's, until the caret leaves that line. */
const numberedAt = new PluginKey<number | null>("numberedAt");
export const noteItem = (tr: Transaction): Transaction => tr.setMeta(numberedAt, true);

/**
 * "1. Mai" and "1. 5." have got a list by their first sign, which the day leaves. So does a whole day that is typed in an item,
 * unless the list goes on behind it.
 */
const dayRule = new InputRule({
	find: /^(?:\d{1,2}\.\s)?(?:\S{1,5}\s\d{1,2}\.\s)?[\p{L}\d]+\.?[^\p{L}\p{N}.-]$/u,
	undoable: false,
	handler({ state, match: [typed], chain }) {
		const { $from } = state.selection;
		const own = itemAt($from);
		const isNumbered = $from.start() === numberedAt.getState(state); // "1. 26. Mai" stays an item
		if (!own || !isDay(isNumbered ? `${own.number}. ${typed}` : typed)) return null;
		if (!isNumbered && !own.canLeave) return null;
		const begin: Command = ({ tr }) => {
			if (isNumbered) tr.insertText(`${own.number}. `, tr.selection.$from.start()).setMeta(numberedAt, false);
			return true;
		};
		const words = own.canLeave ? chain().liftListItem("listItem").command(begin) : chain().command(begin);
		if (!typed.endsWith("\n")) words.run();
		else if (own.canLeave) words.splitBlock().run();
		else words.splitListItem("listItem").run();
	},
});

/** Who types "2." in the second item means its own number, which would stand there twice. */
const numberRule = new InputRule({
	find: /^(\d+)\.[^\S\n]$/,
	handler({ state: { tr, selection }, range, match }) {
		if (itemAt(selection.$from)?.number !== Number(match[1])) return null;
		noteItem(tr.delete(range.from, range.to));
	},
});

/** A day leaves its list also where it is about to be pasted as an item's words. */
export function makeRoomForDay({ state, dispatch }: EditorView, { firstChild }: Fragment): void {
	const { $from } = state.selection;
	const { listItem } = state.schema.nodes;
	const hasDay = firstChild?.isTextblock && isDay(firstChild.textContent.trimStart());
	if (listItem && hasDay && itemAt($from)?.canLeave && $from.parent.childCount === 0)
		liftListItem(listItem)(state, dispatch);
}

/** What items were called at first: above them a line may be added and go again. */
const numbers = new WeakMap<Node, number>();

const beginsLater = ({ type, attrs }: Node) => type.name === "orderedList" && attrs.start !== 1;

/** Where a line goes from a list that begins with another number than 1, those behind it keep theirs, as words. */
function keepNumbers(
	changes: readonly Transaction[],
	{ doc: before }: EditorState,
	{ doc, tr }: EditorState,
) {
	const map = (place: number, side: 1 | -1) =>
		changes.reduce((at, { mapping }) => mapping.map(at, side), place);
	const isSame = (block: Node, at: number) => doc.maybeChild(at)?.childCount === block.childCount;
	if (before.children.every((block, at) => !beginsLater(block) || isSame(block, at))) return null;
	const moved = new Map<number, number>();
	const found = new Set<Node>();
	let listEnd = 0;
	for (const list of before.children) {
		let end = listEnd + 1;
		listEnd += list.nodeSize;
		if (!beginsLater(list)) continue;
		for (const [index, item] of list.children.entries()) {
			const wordsEnd = end + 1 + (item.firstChild?.nodeSize ?? 0) - 1;
			end += item.nodeSize;
			const place = map(wordsEnd, -1);
			const $place = doc.resolve(place);
			const own = place > map(wordsEnd - 1, 1) && itemAt($place);
			if (!own || found.has(own.item)) continue;
			if ($place.depth > 3) return null; // moved into the item above
			const number = numbers.get(item) ?? list.attrs.start + index;
			numbers.set(own.item, number);
			found.add(own.item);
			if (number > own.number && !moved.has($place.before(-2)))
				moved.set($place.before(-2), $place.before(-1));
		}
	}
	for (const [listPos, start] of [...moved].reverse()) spellOut(tr, listPos, start);
	return tr.docChanged ? tr : null;
}
/** The items from this place on. */
function spellOut(tr: Transaction, listPos: number, start: number): void {
	const list = tr.doc.nodeAt(listPos);
	const { listItem } = tr.doc.type.schema.nodes;
	if (!list || !listItem) return;
	let end = listPos + list.nodeSize - 1;
	for (const [index, item] of [...list.children.entries()].reverse()) {
		end -= item.nodeSize;
		if (end < start) break;
		const number = numbers.get(item) ?? list.attrs.start + index;
		tr.insert(end + 2, tr.doc.type.schema.text(`${number}. `));
	}
	const last = tr.mapping.map(listPos + list.nodeSize) - 1;
	const selection = TextSelection.between(tr.doc.resolve(start + 2), tr.doc.resolve(last));
	liftListItem(listItem)(EditorState.create({ doc: tr.doc, selection }), ({ steps }) => {
		for (const step of steps) tr.step(step);
	});
}

/**
 * An empty item goes. The kit parts the list there, and counts those behind it anew, or gives its number to the first item of
 * the next list.
 */
const deleteItem =
	(side: 1 | -1) =>
	({ editor: { state, view, commands } }: { editor: Editor }): boolean => {
		const { $from, empty } = state.selection;
		const list = $from.depth > 2 ? $from.node(-2) : null;
		if (!empty || !list?.type.name.endsWith("List") || $from.node(-1).content.size > 2) return false;
		const index = $from.index(-2);
		const isLast = index === list.childCount - 1;
		const isBeforeList = state.doc.resolve($from.after(-2)).nodeAfter?.type === list.type;
		if (side < 0 ? index === 0 || isLast : isLast && !isBeforeList) return false;
		if (side < 0 && commands.undoInputRule()) return true;
		const tr = state.tr.deleteRange($from.before(-1), $from.after(-1));
		const place = tr.doc.resolve(tr.mapping.map($from.before(-1)));
		view.dispatch(tr.setSelection(Selection.near(place, side)).scrollIntoView());
		return true;
	};

export const Numbers = Extension.create({
	name: "numbers",
	priority: 1000, // before the kit's lists
	addKeyboardShortcuts: () => ({ Backspace: deleteItem(-1), Delete: deleteItem(1) }),
	addInputRules: () => [dayRule, numberRule],
	addProseMirrorPlugins: () => [
		new Plugin<number | null>({
			key: numberedAt,
			state: {
				init: () => null,
				apply(tr, at) {
					const start = tr.selection.$from.start();
					return (tr.getMeta(numberedAt) ?? (at && tr.mapping.map(at, -1) === start)) ? start : null;
				},
			},
			appendTransaction(changes, before, now) {
				const isEdit = changes.some(({ docChanged }) => docChanged);
				const isKnown = changes.some(
					(change) => isHistoryTransaction(change) || change.getMeta(FROM_OUTSIDE),
				);
				return isEdit && !isKnown ? keepNumbers(changes, before, now) : null;
			},
		}),
	],
});
