import { findDifferences } from "#utils/lib/findDifferences.ts";

interface Change {
	from: number;
	to: number;
	added: string;
}
/** What differs between two texts, as one stretch of the first. */
export function findChange(base: string, text: string): Change {
	const most = Math.min(base.length, text.length);
	let from = 0;
	while (from < most && base[from] === text[from]) from++;
	let tail = 0;
	while (tail < most - from && base.at(-1 - tail) === text.at(-1 - tail)) tail++;
	return { from, to: base.length - tail, added: text.slice(from, text.length - tail) };
}

const linesOf = (text: string) => text.split(/(?<=\n)/);
/** Line by line, and in these only the letters. */
function findChanges(base: string, text: string): Change[] {
	const [olds, nows] = [linesOf(base), linesOf(text)];
	const starts = [0];
	for (const [at, line] of olds.entries()) starts.push((starts[at] ?? 0) + line.length);
	const compare = (from: number, to: number, newFrom: number, newTo: number): Change => {
		const change = findChange(olds.slice(from, to).join(""), nows.slice(newFrom, newTo).join(""));
		const start = starts[from] ?? 0;
		return { ...change, from: start + change.from, to: start + change.to };
	};
	// Empty lines are alike everywhere: a line of words would be given up to pair them.
	return findDifferences(olds, nows, (old, now) => old === now && old !== "\n")
		.flatMap(({ from, to, newFrom, newTo }) =>
			to - from === newTo - newFrom
				? olds
						.slice(from, to)
						.map((_line, at) => compare(from + at, from + at + 1, newFrom + at, newFrom + at + 1))
				: compare(from, to, newFrom, newTo),
		)
		.filter(({ from, to, added }) => to > from || added);
}

function areApart(one: Change, other: Change): boolean {
	if (one.from !== other.to || one.to !== other.from) return one.to < other.from || other.to < one.from;
	return !one.added.startsWith(other.added) && !other.added.startsWith(one.added);
}

/**
 * Both sides' changes of a text. Different words that are added at one place stand side by side; where else the changes touch
 * each other, only the own one counts, and the merged text isn't whole.
 */
export function mergeApart(base: string, own: string, other: string): { text: string; isWhole: boolean } {
	const changes = findChanges(base, own);
	const others = findChanges(base, other);
	const apart = others.filter((change) => changes.every((one) => areApart(one, change)));
	let text = "";
	let end = 0;
	for (const { from, to, added } of [...changes, ...apart].sort((a, b) => a.from - b.from)) {
		text += base.slice(end, from) + added;
		end = to;
	}
	return { text: text + base.slice(end), isWhole: apart.length === others.length };
}
