import { OUTPUT_RESERVE_TOKENS } from "#utils/reasoning/contextBudget.ts";

export const MAX_REDUCE_DEPTH = 3;

/** Positions in the list that a round starts from. */
type Round = number[][];
type ReducePlan = { ok: true; rounds: Round[] } | { ok: false; reason: "reduce_depth_exceeded" };

/**
 * How partial texts are joined to one, neighbours first and as many at once as the model can read.
 *
 * @param counts their tokens
 * @param partialSizeTokens what a joined text is expected to take
 */
export function planReduceRounds(
	counts: readonly number[],
	budget: number,
	maxDepth = MAX_REDUCE_DEPTH,
	partialSizeTokens = OUTPUT_RESERVE_TOKENS,
): ReducePlan {
	const rounds: Round[] = [];
	let sizes = counts;
	while (sizes.length > 1) {
		const isHopeless = rounds.length === 0 && sizes.every((size) => size > budget);
		if (rounds.length === maxDepth || isHopeless) return { ok: false, reason: "reduce_depth_exceeded" };
		const round = groupNeighbours(sizes, budget);
		rounds.push(round);
		sizes = round.map(() => partialSizeTokens);
	}
	return { ok: true, rounds };
}

function groupNeighbours(sizes: readonly number[], budget: number): Round {
	const groups: Round = [];
	let sum = 0;
	for (const [position, size] of sizes.entries()) {
		const group = groups.at(-1);
		if (group && sum + size <= budget) {
			group.push(position);
			sum += size;
		} else {
			groups.push([position]);
			sum = size;
		}
	}
	return groups;
}
