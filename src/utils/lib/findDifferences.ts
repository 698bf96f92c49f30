import { diffArrays } from "diff";

/**
 * What differs by more counts as one difference: comparing it would hold up whoever is typing. Thousands of new entries
 * beside a few old ones are told apart in no time.
 */
const mostChanges = (fewer: number) => Math.max(400, 160_000 / (fewer + 10));

/** What stands from `from` to `to` in one list, and from `newFrom` to `newTo` in the other. */
interface Difference {
	from: number;
	to: number;
	newFrom: number;
	newTo: number;
}

/** The runs between equal entries. */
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
	const runs = diffArrays(olds.slice(head, end), nows.slice(head, newEnd), {
		comparator: areEqual,
		maxEditLength: mostChanges(Math.min(end, newEnd) - head),
	});
	if (!runs) return [{ from: head, to: end, newFrom: head, newTo: newEnd }];
	const found: Difference[] = [];
	let difference: Difference | undefined;
	let [at, nowAt] = [head, head];
	for (const { count, added, removed } of runs) {
		const [from, newFrom] = [at, nowAt];
		if (!added) at += count;
		if (!removed) nowAt += count;
		if (!added && !removed) difference = undefined;
		else if (difference) [difference.to, difference.newTo] = [at, nowAt];
		else found.push((difference = { from, to: at, newFrom, newTo: nowAt }));
	}
	return found;
}
