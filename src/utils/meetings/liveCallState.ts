/** Half open, in seconds since the recording began. */
export type CoveredRange = readonly [from: number, to: number];

export const CATCH_UP_MIN_PENDING_SECONDS = 15;
export const MIN_SCHEDULED_TAIL_SECONDS = 2;
/** So far back an edge may move to a pause. */
export const QUIET_LOOKBACK_SECONDS = 3;
const MIN_GAP_SECONDS = 0.5;
/** What is left of a gap is worth a pass of its own. */
const MAX_WINDOW_STRETCH = 1.5;

/** In order, and without overlaps. */
export function normalizeRanges(ranges: readonly CoveredRange[] = []): CoveredRange[] {
	const merged: CoveredRange[] = [];
	const valid = ranges.filter(([from, to]) => Number.isFinite(from) && Number.isFinite(to) && to > from);
	for (const [from, to] of valid.toSorted(([one], [other]) => one - other)) {
		const last = merged.at(-1);
		if (last && from <= last[1]) merged[merged.length - 1] = [last[0], Math.max(last[1], to)];
		else merged.push([from, to]);
	}
	return merged;
}
export const addRange = (ranges: readonly CoveredRange[], from: number, to: number): CoveredRange[] =>
	normalizeRanges([...ranges, [from, to]]);

export const transcribedThrough = (ranges: readonly CoveredRange[]): number =>
	normalizeRanges(ranges).at(-1)?.[1] ?? 0;

/** What nobody has heard yet, the oldest first. */
export function uncoveredGaps(ranges: readonly CoveredRange[], availableSeconds: number): CoveredRange[] {
	const gaps: CoveredRange[] = [];
	let heard = 0;
	const end: CoveredRange = [availableSeconds, availableSeconds];
	for (const [from, to] of [...normalizeRanges(ranges).filter(([from]) => from < availableSeconds), end]) {
		if (from - heard >= MIN_GAP_SECONDS) gaps.push([heard, from]);
		heard = Math.max(heard, to);
	}
	return gaps;
}

export interface LiveCallWindowPlan {
	from: number;
	to: number;
	/** Up to the newest sound, or in an older gap. */
	kind: "tail" | "backfill";
	gapStart: number;
	/** The edge stands in the middle of what was said, and may move to a pause. */
	alignStart: boolean;
	alignEnd: boolean;
}
interface WindowInput {
	ranges: readonly CoveredRange[];
	availableSeconds: number;
	windowSeconds: number;
	minTailSeconds: number;
}
/** What the next pass hears: the newest words, and while there are too few of them, older ones from the latest gap back. */
export function planNextWindow(input: WindowInput): LiveCallWindowPlan | null {
	const { ranges, availableSeconds, windowSeconds, minTailSeconds } = input;
	if (!(availableSeconds > 0) || !(windowSeconds > 0)) return null;
	const gaps = uncoveredGaps(ranges, availableSeconds);
	const last = gaps.at(-1);
	const tail = last && last[1] >= availableSeconds ? last : null;
	const isTailDue = tail !== null && tail[1] - tail[0] >= minTailSeconds;
	const gap = isTailDue ? tail : gaps.at(tail ? -2 : -1);
	if (!gap) return null;
	const [gapStart, to] = gap;
	const from = to - gapStart <= windowSeconds * MAX_WINDOW_STRETCH ? gapStart : to - windowSeconds;
	const kind = isTailDue ? "tail" : "backfill";
	return { from, to, kind, gapStart, alignStart: from > gapStart, alignEnd: isTailDue };
}

/** Older gaps don't count. */
export const lagSeconds = (ranges: readonly CoveredRange[], availableSeconds = 0): number =>
	Math.max(0, availableSeconds - transcribedThrough(ranges));

/** Two thresholds, so that the warning doesn't come and go with each pass. */
export function nextBehindState(wasBehind: boolean, lag: number, intervalSeconds: number): boolean {
	if (!(intervalSeconds > 0) || !Number.isFinite(lag)) return false;
	return wasBehind ? lag >= intervalSeconds : lag > 2 * intervalSeconds;
}

/** Whether a question about the call waits for the words said last. The first matching line wins. */
export function decideCatchUp(call: { intervalCall: boolean; busy: boolean; pendingSeconds: number }) {
	if (!call.intervalCall) return { run: false, reason: "no_call" } as const;
	if (call.busy) return { run: false, reason: "busy" } as const;
	if (!(call.pendingSeconds > CATCH_UP_MIN_PENDING_SECONDS))
		return { run: false, reason: "current" } as const;
	return { run: true, reason: "pending" } as const;
}
