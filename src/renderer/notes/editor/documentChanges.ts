import type { Node, Slice } from "@tiptap/pm/model";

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
			const isPaired = left.items.length === right.items.length;
			if (!isPaired) replace(left.start, left.end, right.start, right.end);
			else for (const [index, one] of left.items.entries()) compare(one, right.items[index] ?? one);
		}
	};
	const compare = (old: Placed, now: Placed) => {
		const [oldInside, nowInside] = [old.start + 1, now.start + 1];
		if (old.node.isLeaf || !areAlike(old.node, now.node))
			return replace(old.start, old.end, now.start, now.end);
		if (!old.node.isTextblock) return compareChildren(old.node, now.node, oldInside, nowInside);
		const from = old.node.content.findDiffStart(now.node.content, oldInside);
		const end = old.node.content.findDiffEnd(now.node.content, old.end - 1, now.end - 1);
		if (from === null || !end) return;
		const shift = now.start - old.start;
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

interface Placed {
	node: Node;
	start: number;
	end: number;
}
function placed(nodes: readonly Node[], start: number): Placed[] {
	let end = start;
	return nodes.map((node) => {
		const at = end;
		end += node.nodeSize;
		return { node, start: at, end };
	});
}

interface Stretch {
	items: Placed[];
	start: number;
	end: number;
}
/** The runs between equal nodes, by the longest common sequence. */
function stretches(olds: Placed[], nows: Placed[]): [Stretch, Stretch][] {
	const areEqual = (old: Placed | undefined, now: Placed | undefined) =>
		Boolean(old && now?.node.eq(old.node));
	let head = 0;
	while (areEqual(olds[head], nows[head])) head++;
	let tail = 0;
	const most = Math.min(olds.length, nows.length) - head;
	while (tail < most && areEqual(olds.at(-1 - tail), nows.at(-1 - tail))) tail++;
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
	const isPair = (row: number, column: number) => {
		const old = olds[from + row];
		return old !== undefined && nows[from + column]?.node.eq(old.node) === true;
	};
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
