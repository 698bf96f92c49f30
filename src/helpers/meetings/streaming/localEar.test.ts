/*
 * Feeds a LocalEar with made-up sound in steps of a tenth of a second and looks at the spans of
 * the lines it tells. spansOf moves a fake clock along with the sound, and can let the program
 * hang or lose some of the sound, so that cuts and times can be compared with what was spoken.
 */
import { afterEach, expect, test, vi } from "vitest";
import { silentLog } from "#testing/silentLog.ts";
import { bytesOf } from "#utils/speech/pcmSamples.ts";
import { onThisComputer } from "#utils/speech/whoHears.ts";
import { LocalEar } from "./localEar.ts";

afterEach(() => vi.useRealTimers());

/** The seconds that each answer of the engine spans, when somebody speaks in these. What comes while it hangs is heard after that. */
async function spansOf(
	speech: readonly (readonly [number, number])[],
	seconds: number,
	{ hangs = [0, 0], lost = [0, 0] } = {},
) {
	// setImmediate stays real: a pass of the ear awaits it first, and with a fake one that pass
	// would never go on.
	vi.useFakeTimers({ toFake: ["Date", "setInterval", "clearInterval"], now: 0 });
	const spans: number[][] = [];
	const ear = new LocalEar({
		findChoice: () => ({ hearer: onThisComputer("whisper", "base") }),
		detector: { shouldSuppressMicSegment: () => ({ suppress: false, reason: "insufficient_signal" }) },
		recognise: async () => ({ success: true, text: "Words" }),
		speechSettings: { getSttNormalizeOptions: () => ({}) },
		onPartial() {},
		onError() {},
		onLine: ({ startedAt, endedAt = 0 }) => spans.push([startedAt / 1000, endedAt / 1000]),
		log: silentLog,
	});
	const [hangsFrom = 0, hangsTo = 0] = hangs.map((second) => second * 10);
	for (let tenth = 0; tenth < seconds * 10; tenth++) {
		const isSpeaking = speech.some(([from, to]) => tenth >= from * 10 && tenth < to * 10);
		// Moves the clock without firing the interval, as in a hang. With [6, 36] it jumps 30
		// seconds at once, and the sound of these 30 seconds then arrives while the clock stands
		// still.
		if (tenth === hangsFrom) vi.setSystemTime(Date.now() + (hangsTo - hangsFrom) * 100);
		if (tenth < hangsFrom || tenth >= hangsTo) vi.advanceTimersByTime(100);
		if (tenth >= lost[0]! * 10 && tenth < lost[1]! * 10) continue;
		const noise = (_: unknown, index: number) => (index % 2 ? 1 : -1) * (isSpeaking ? 3000 : 80);
		ear.hear(bytesOf(Int16Array.from({ length: 2400 }, noise)), "system", false);
		// Waits for a pass that the interval has begun, so its answer is in before the next tenth.
		await ear["running"];
	}
	await ear.finish();
	return spans;
}

test("what an engine gets ends at a pause, not in the middle of a word", async () => {
	const speech = [
		[0, 3],
		[3.6, 7],
		[7.6, 12],
	] as const;
	// Both cuts lie inside a pause: 3.5 between 3 and 3.6, 7.4 between 7 and 7.6. Each span begins
	// where the one before ended.
	expect(await spansOf(speech, 12)).toEqual([
		[0, 3.5],
		[3.5, 7.4],
		[7.4, 12],
	]);
});

test("who is in the middle of a sentence while some of the sound is lost isn't cut short", async () => {
	const spans = await spansOf([[0, 8]], 12, { lost: [3, 4.5] });
	expect(spans[0]?.[1]).toBeGreaterThan(6.5);
});

test("who never pauses is heard after 15 seconds at the latest", async () => {
	const spans = await spansOf([[0, 32]], 32);
	// Passes come every 5 seconds and a voice is cut once 10 seconds of it wait. What is just
	// short of 10 at one pass is cut at the next, before it outgrows 15.
	expect(Math.max(...spans.map(([from = 0, to = 0]) => to - from))).toBeLessThanOrEqual(15);
	expect([spans[0]?.[0], spans.at(-1)?.[1]]).toEqual([0, 32]);
});

test("what was held back, and what follows it, has the time at which it was said", async () => {
	const speech = [
		[0, 3],
		[40, 43],
	] as const;
	const spans = await spansOf(speech, 46, { hangs: [6, 36] });
	expect(spans.at(-1)?.[1]).toBe(46);
});
