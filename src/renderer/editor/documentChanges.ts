import { Fragment, type Node, type Slice } from "@tiptap/pm/model";
import type { Transaction } from "@tiptap/pm/state";
import { findDifferences } from "#utils/lib/findDifferences.ts";
import { partWords } from "#utils/lib/partWords.ts";
import { withoutMarks } from "./markdown/looseMarks.ts";

/** Marks a transaction with what others have written. */
export const FROM_OUTSIDE = "fromOutside";

/** A stretch of the old document, and what stands there in the new one. */
export interface Change {
	from: number;
	to: number;
	slice: Slice;
}

/** What differs, from front to back: block by block, inside a block word by word, and of a word only the letters. */
export function documentChanges(before: Node, after: Node): Change[] {
	const changes: Change[] = [];
	const replace = (from: number, to: number, newFrom: number, newTo: number) =>
		changes.push({ from, to, slice: after.slice(newFrom, newTo) });

	/** Positions are those of the first child. */
	const compareChildren = (old: Node, now: Node, oldStart: number, nowStart: number) => {
		const olds = placed(old.children, oldStart);
		const nows = placed(now.children, nowStart);
		const areSame = (one: Placed, other: Placed) => areEqual(one.node, other.node);
		for (const { from, to, newFrom, newTo } of findDifferences(olds, nows, areSame)) {
			const [left, right] = [stretch(olds, from, to), stretch(nows, newFrom, newTo)];
			if (left.items.length === right.items.length)
				for (const [index, one] of left.items.entries()) compare(one, right.items[index] ?? one);
			else compareContent(contentOf(left), contentOf(right), left, right);
		}
	};
	const compare = (old: Placed, now: Placed) => {
		const [oldInside, nowInside] = [old.start + 1, now.start + 1];
		if (old.node.isLeaf || !areAlike(old.node, now.node))
			return replace(old.start, old.end, now.start, now.end);
		if (!old.node.isTextblock) return compareChildren(old.node, now.node, oldInside, nowInside);
		const [olds, nows] = [placed(wordsOf(old.node), oldInside), placed(wordsOf(now.node), nowInside)];
		for (const { from, to, newFrom, newTo } of findDifferences(olds, nows, (a, b) => a.node.eq(b.node))) {
			const [left, right] = [stretch(olds, from, to), stretch(nows, newFrom, newTo)];
			compareContent(contentOf(left), contentOf(right), left, right);
		}
	};
	/** From the first letter that differs to the last: a paragraph parted by Return has lost none. */
	const compareContent = (old: Fragment, now: Fragment, oldPlace: Place, nowPlace: Place) => {
		const from = old.findDiffStart(now, oldPlace.start);
		const end = old.findDiffEnd(now, oldPlace.end, nowPlace.end);
		if (from === null || !end) return;
		const shift = nowPlace.start - oldPlace.start;
		const overlap = Math.max(0, from - Math.min(end.a, end.b - shift)); // "aa" in "aaa" begins and ends alike
		replace(from, end.a + overlap, from + shift, end.b + overlap);
	};
	compareChildren(before, after, 0, 0);
	return changes;
}

/** Letters that only get other formats stay the same ones: whoever typed them can still undo that. */
export function applyChange(tr: Transaction, { from, to, slice }: Change): void {
	const { content } = slice;
	const old = tr.doc.slice(from, to).content;
	const lettersIn = (part: Fragment) => Fragment.from(part.content.map((child) => withoutMarks(child, /./)));
	if (!content.firstChild?.isInline || !lettersIn(content).eq(lettersIn(old))) {
		tr.replace(from, to, slice);
		return;
	}
	tr.removeMark(from, to);
	content.forEach(({ marks, nodeSize }, offset) => {
		for (const mark of marks) tr.addMark(from + offset, from + offset + nodeSize, mark);
	});
}

/** How a list is spelled may differ: an item that others add changes it. */
const areAlike = (old: Node, now: Node): boolean =>
	old.sameMarkup(now) ||
	(old.type === now.type && old.type.name.endsWith("List") && old.attrs.start === now.attrs.start);
const areEqual = (old: Node, now: Node): boolean =>
	old.eq(now) ||
	(!old.inlineContent &&
		old.childCount === now.childCount &&
		old.childCount > 0 &&
		areAlike(old, now) &&
		old.children.every((child, at) => areEqual(child, now.child(at))));

/** Each with the blanks behind it. */
const wordsOf = ({ children }: Node): Node[] =>
	children.flatMap((node) => {
		if (!node.isText) return node;
		let end = 0;
		const pieces = node.text?.match(/\S+\s*|\s+/g) ?? [];
		return pieces.flatMap(partWords).map((word) => node.cut(end, (end += word.length)));
	});

interface Place {
	start: number;
	end: number;
}
interface Placed extends Place {
	node: Node;
}
const contentOf = ({ items }: Stretch) => Fragment.from(items.map(({ node }) => node));
function placed(nodes: readonly Node[], start: number): Placed[] {
	let end = start;
	return nodes.map((node) => {
		const at = end;
		end += node.nodeSize;
		return { node, start: at, end };
	});
}

interface Stretch extends Place {
	items: Placed[];
}
function stretch(all: Placed[], from: number, to: number): Stretch {
	const start = all[from]?.start ?? all.at(-1)?.end ?? 0;
	return { items: all.slice(from, to), start, end: to > from ? (all[to - 1]?.end ?? start) : start };
}
