/** Beyond this many pairs a stretch counts as one difference. */
const MOST_PAIRS = 160_000;

/** What stands from `from` to `to` in one list, and from `newFrom` to `newTo` in the other. */
interface Difference {
	from: number;
	to: number;
	newFrom: number;
	newTo: number;
}

/** The runs between equal entries, by the longest common sequence. */
export function findDifferences<T>(
	olds: readonly T[],
	nows: readonly T[],
	areEqual: (old: T, now: T) => boolean,
): Difference[] {
	const isPair = (at: number, nowAt: number) => {
		const [old, now] = [olds[at], nows[nowAt]];
		return old !== undefined && now !== undefined && areEqual(old, now);
	};
	let head = 0;
	while (isPair(head, head)) head++;
	let [end, newEnd] = [olds.length, nows.length];
	while (Math.min(end, newEnd) > head && isPair(end - 1, newEnd - 1)) {
		end--;
		newEnd--;
	}
	const found: Difference[] = [];
	let [from, newFrom] = [head, head];
	for (const [to, newTo] of [...commonPairs(isPair, head, end, newEnd), [end, newEnd] as const]) {
		if (to > from || newTo > newFrom) found.push({ from, to, newFrom, newTo });
		[from, newFrom] = [to + 1, newTo + 1];
	}
	return found;
}

function commonPairs(
	isPair: (at: number, nowAt: number) => boolean,
	from: number,
	end: number,
	newEnd: number,
): [number, number][] {
	const [rows, columns] = [end - from, newEnd - from];
	const pairs: [number, number][] = [];
	if (rows * columns > MOST_PAIRS || rows === 0 || columns === 0) return pairs;
	const width = columns + 1;
	const lengths = new Uint16Array((rows + 1) * width);
	const length = (row: number, column: number) => lengths[row * width + column] ?? 0;
	for (let row = rows - 1; row >= 0; row--)
		for (let column = columns - 1; column >= 0; column--)
			lengths[row * width + column] = isPair(from + row, from + column)
				? length(row + 1, column + 1) + 1
				: Math.max(length(row + 1, column), length(row, column + 1));
	for (let row = 0, column = 0; row < rows && column < columns; ) {
		if (isPair(from + row, from + column)) pairs.push([from + row++, from + column++]);
		else if (length(row + 1, column) >= length(row, column + 1)) row++;
		else column++;
	}
	return pairs;
}
