/** So that the first place of one list doesn't outweigh both lists together. */
const RANK_OFFSET = 60;

/** One ranking from several: what stands far up in both comes first, equals in the order in which they were met. */
export function fuseRanks(...rankings: readonly (readonly number[])[]): number[] {
	const scores = new Map<number, number>();
	for (const ranking of rankings)
		for (const [place, id] of ranking.entries())
			scores.set(id, (scores.get(id) ?? 0) + 1 / (RANK_OFFSET + place));
	return Array.from(scores)
		.sort(([, a], [, b]) => b - a)
		.map(([id]) => id);
}
