import { estimateTokens, OUTPUT_RESERVE_TOKENS } from "#utils/reasoning/contextBudget.ts";
import { MAX_REDUCE_DEPTH, planReduceRounds } from "./planReduceRounds.ts";

/** So that a long note doesn't reach the provider as a burst. */
const INTER_CHUNK_GAP_MS = 750;

export interface RunOptions {
	chunks: readonly string[];
	callModel: (text: string, systemPrompt: string) => Promise<string | undefined>;
	systemPrompt: string;
	/** For joining the partial texts. */
	reduceSystemPrompt: string;
	/** Of each call. */
	inputBudgetTokens: number;
	/** What the model's answer may take. */
	outputReserveTokens?: number;
	/** Asked before each call; a call that runs is left to its end. */
	isCancelled?: () => boolean;
	/** Before each part, from 1. */
	onProgress?: (current: number, total: number) => void;
	sleep?: (ms: number) => Promise<unknown>;
}
export type RunResult =
	{ ok: true; text: string } | { ok: false; reason: "cancelled" | "reduce_depth_exceeded" };

const defaultSleep = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

/** Lets the model work on one part after the other and join what it wrote. A failed call fails the whole. */
export async function runChunkedVeskTask(options: RunOptions): Promise<RunResult> {
	const { chunks, callModel, isCancelled = () => false, sleep = defaultSleep } = options;
	let partials: string[] = [];
	for (const [position, chunk] of chunks.entries()) {
		if (isCancelled()) return { ok: false, reason: "cancelled" };
		if (position > 0) await sleep(INTER_CHUNK_GAP_MS);
		options.onProgress?.(position + 1, chunks.length);
		partials.push((await callModel(chunk, options.systemPrompt)) ?? "");
	}
	for (let depth = 0; partials.length > 1; depth++) {
		const round = nextRound(partials, depth, options);
		if (!round) return { ok: false, reason: "reduce_depth_exceeded" };
		const joined: string[] = [];
		for (const group of round) {
			if (isCancelled()) return { ok: false, reason: "cancelled" };
			if (group.length > 1) await sleep(INTER_CHUNK_GAP_MS);
			const [only = ""] = group;
			const isAlone = group.length === 1;
			joined.push(
				isAlone ? only : ((await callModel(buildReducePrompt(group), options.reduceSystemPrompt)) ?? ""),
			);
		}
		partials = joined;
	}
	return { ok: true, text: partials[0] ?? "" };
}

/** Null when no two neighbours fit into one call, or none of them after several rounds. */
function nextRound(partials: readonly string[], depth: number, options: RunOptions): string[][] | null {
	const { inputBudgetTokens: budget, outputReserveTokens: reserve } = options;
	const longest = Number.isFinite(reserve) ? Number(reserve) : OUTPUT_RESERVE_TOKENS;
	// At most half a call, or a plan could never join two of them.
	const expected = Math.min(longest, Math.max(1, Math.floor(budget / 2)));
	const plan = planReduceRounds(partials.map(estimateTokens), budget, MAX_REDUCE_DEPTH - depth, expected);
	const [round = []] = plan.ok ? plan.rounds : [];
	if (round.length === 0 || round.length === partials.length) return null;
	return round.map((group) => group.map((position) => partials[position] ?? ""));
}

export const buildReducePrompt = (partials: readonly string[]): string =>
	partials.map((text, position) => `## Partial ${position + 1}\n${text}`).join("\n\n");
