/*
 * Pins down how a running call's sound is covered pass by pass: which seconds have been heard,
 * which window comes next, when a device counts as behind and when a question has to wait for a
 * catch-up. Ranges are pairs of seconds, from and to, and the limits are tested on both sides. The
 * last test covers the engine descriptions.
 */
import { expect, test } from "vitest";
import { describeBatchEngine, describeStreamingEngine } from "./describeEngine.ts";
import {
	type CoveredRange,
	decideCatchUp,
	lagSeconds,
	nextBehindState,
	normalizeRanges,
	planNextWindow,
	uncoveredGaps,
} from "./liveCallState.ts";

// The order of the input doesn't matter: [5, 9] and [0, 5] meet at 5 and swallow [2, 3], while the
// open stretch from 9 to 11 keeps the last one apart.
test("ranges that touch or overlap are one, and those without a length none", () => {
	const ranges: CoveredRange[] = [[5, 9], [0, 5], [2, 3], [7, 7], [4, Number.NaN], [11, 12]]; // biome-ignore format: one table
	expect(normalizeRanges(ranges)).toEqual([
		[0, 9],
		[11, 12],
	]);
});

// A rest of 0.4 s is no gap, one of 0.5 s is. A range beyond the available sound doesn't stretch
// the gap, which ends at 10.
test.each<[CoveredRange[], number, CoveredRange[]]>([
	[[], 0.4, []],
	[[], 10, [[0, 10]]],
	[[[0, 9.6]], 10, []],
	[[[0, 9.5]], 10, [[9.5, 10]]],
	[[[0, 5], [12, 15]], 10, [[5, 10]]], // biome-ignore format: one row
])("of %j nobody has heard, up to %d s: %j", (ranges, available, gaps) => {
	expect(uncoveredGaps(ranges, available)).toEqual(gaps);
});

const tail = { kind: "tail", alignEnd: true };
const backfill = { kind: "backfill", alignEnd: false };
// Windows are 90 s long, so the newest begins at 600 - 90 = 510. The gap from 500 to 620 is taken
// whole, though it has 120 s, and starts at its own edge, hence no alignment there. An end of 1 s
// is below the minimum of 2, so the 90 s before 420 come first.
test.each<[string, CoveredRange[], number, number, object]>([
	["the newest words first", [], 600, 2, { ...tail, from: 510, to: 600, gapStart: 0, alignStart: true }],
	["a little more at once", [[0, 500]], 620, 2, { ...tail, from: 500, to: 620, alignStart: false }],
	["older ones before a short end", [[420, 600]], 601, 2, { ...backfill, from: 330, to: 420, gapStart: 0 }],
	["older ones until the end is long enough", [[420, 600]], 650, 90, { ...backfill, from: 330, to: 420 }],
	["the end as soon as it is", [[420, 600]], 690, 90, { ...tail, from: 600, to: 690 }],
])("the next pass hears %s", (_case, ranges, availableSeconds, minTailSeconds, expected) => {
	const plan = planNextWindow({ ranges, availableSeconds, windowSeconds: 90, minTailSeconds });
	// Only the fields that a row names are compared, so some leave out gapStart.
	expect(plan).toMatchObject(expected);
});
// The unheard ends are 1 s and 0.3 s, both under the minimum of 2 s, and there is no older gap to
// fill instead.
test.each<[string, CoveredRange[], number]>([
	["there is only a short end", [[0, 599]], 600],
	["everything is heard", [[0, 600]], 600.3],
	["there is no sound yet", [], 0],
])("no pass follows when %s", (_case, ranges, availableSeconds) => {
	const plan = planNextWindow({ ranges, availableSeconds, windowSeconds: 90, minTailSeconds: 2 });
	expect(plan).toBeNull();
});

// Two limits keep the state from flickering: with an interval of 90 s it begins above 180, not at
// it, and lasts through 90 until the lag is below that.
test("a device is behind from two intervals on, until it is less than one", () => {
	expect(lagSeconds([[420, 600]], 650)).toBe(50);
	const states = [180, 180.5].map((lag) => nextBehindState(false, lag, 90));
	expect([...states, nextBehindState(true, 90, 90), nextBehindState(true, 89.9, 90)]).toEqual([
		false,
		true,
		true,
		false,
	]);
});

// The reasons have an order: without a call being busy doesn't matter, and busy goes before
// pending. Exactly 15 s unheard still counts as current.
test.each([
	[true, false, 15.1, "pending"],
	[true, false, 15, "current"],
	[true, true, 60, "busy"],
	[false, true, 60, "no_call"],
])("a question about a call: %s, busy %s, %d s unheard: %s", (intervalCall, busy, pendingSeconds, reason) => {
	expect(decideCatchUp({ intervalCall, busy, pendingSeconds })).toEqual({
		run: reason === "pending",
		reason,
	});
});

test("a call's engine is the one that it was started with", () => {
	// A missing local provider gives "whisper", and the streaming model "nova" isn't passed on.
	expect([
		describeBatchEngine({ provider: "local", localProvider: "nvidia", localModel: "v3" }),
		describeBatchEngine({ provider: "cloud", mode: "orvasi", cloudProvider: "groq" }),
		describeBatchEngine(),
		describeStreamingEngine({ provider: "local" }),
		describeStreamingEngine({ provider: "deepgram-realtime", model: "nova" }),
	]).toEqual([
		{ route: "local", provider: "parakeet", model: "v3" },
		{ route: "cloud-batch", provider: "orvasi", model: null },
		{ route: "cloud-batch", provider: "unknown", model: null },
		{ route: "local-streaming", provider: "whisper", model: null },
		{ route: "cloud-realtime", provider: "deepgram", model: null },
	]);
});
