import { Fragment, type Node, type Slice } from "@tiptap/pm/model";

/** A stretch of the old document, and what stands there in the new one. */
export interface Change {
	from: number;
	to: number;
	slice: Slice;
}

/** Beyond this many pairs a stretch of blocks counts as one change. */
const MOST_PAIRS = 160_000;

/** What differs, from front to back: block by block, and inside a block only the letters. */
export function documentChanges(before: Node, after: Node): Change[] {
	const changes: Change[] = [];
	const replace = (from: number, to: number, newFrom: number, newTo: number) =>
		changes.push({ from, to, slice: after.slice(newFrom, newTo) });

	/** Positions are those of the first child. */
	const compareChildren = (old: Node, now: Node, oldStart: number, nowStart: number) => {
		const olds = placed(old.children, oldStart);
		const nows = placed(now.children, nowStart);
		for (const [left, right] of stretches(olds, nows)) {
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
		const inside = ({ start, end }: Placed) => ({ start: start + 1, end: end - 1 });
		compareContent(old.node.content, now.node.content, inside(old), inside(now));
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

/** How a list is spelled may differ: an item that others add changes it. */
const areAlike = (old: Node, now: Node): boolean =>
	old.sameMarkup(now) ||
	(old.type === now.type && old.type.name.endsWith("List") && old.attrs.start === now.attrs.start);
const areEqual = (old: Node | undefined, now: Node | undefined): boolean =>
	old !== undefined &&
	now !== undefined &&
	(old.eq(now) ||
		(!old.inlineContent &&
			old.childCount === now.childCount &&
			old.childCount > 0 &&
			areAlike(old, now) &&
			old.children.every((child, at) => areEqual(child, now.child(at)))));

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
/** The runs between equal nodes, by the longest common sequence. */
function stretches(olds: Placed[], nows: Placed[]): [Stretch, Stretch][] {
	let head = 0;
	while (areEqual(olds[head]?.node, nows[head]?.node)) head++;
	let tail = 0;
	const most = Math.min(olds.length, nows.length) - head;
	while (tail < most && areEqual(olds.at(-1 - tail)?.node, nows.at(-1 - tail)?.node)) tail++;
	const [oldEnd, nowEnd] = [olds.length - tail, nows.length - tail];
	const found: [Stretch, Stretch][] = [];
	let [oldFrom, nowFrom] = [head, head];
	for (const [oldAt, nowAt] of [
		...commonPairs(olds, nows, head, oldEnd, nowEnd),
		[oldEnd, nowEnd] as const,
	]) {
		if (oldAt > oldFrom || nowAt > nowFrom)
			found.push([stretch(olds, oldFrom, oldAt), stretch(nows, nowFrom, nowAt)]);
		[oldFrom, nowFrom] = [oldAt + 1, nowAt + 1];
	}
	return found;
}
function stretch(all: Placed[], from: number, to: number): Stretch {
	const start = all[from]?.start ?? all.at(-1)?.end ?? 0;
	return { items: all.slice(from, to), start, end: to > from ? (all[to - 1]?.end ?? start) : start };
}
function commonPairs(olds: Placed[], nows: Placed[], from: number, oldEnd: number, nowEnd: number) {
	const [rows, columns] = [oldEnd - from, nowEnd - from];
	const pairs: [number, number][] = [];
	if (rows * columns > MOST_PAIRS || rows === 0 || columns === 0) return pairs;
	const width = columns + 1;
	const lengths = new Uint16Array((rows + 1) * width);
	const length = (row: number, column: number) => lengths[row * width + column] ?? 0;
	const isPair = (row: number, column: number) => areEqual(olds[from + row]?.node, nows[from + column]?.node);
	for (let row = rows - 1; row >= 0; row--)
		for (let column = columns - 1; column >= 0; column--)
			lengths[row * width + column] = isPair(row, column)
				? length(row + 1, column + 1) + 1
				: Math.max(length(row + 1, column), length(row, column + 1));
	for (let row = 0, column = 0; row < rows && column < columns; ) {
		if (isPair(row, column)) pairs.push([from + row++, from + column++]);
		else if (length(row + 1, column) >= length(row, column + 1)) row++;
		else column++;
	}
	return pairs;
}
