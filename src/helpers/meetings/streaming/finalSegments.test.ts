/*
 * Checks when a microphone line is told, held back, dropped or taken back by FinalSegments. The
 * clock is a fake one and the detector gives a fixed verdict, so the outcome depends on that
 * verdict, the time since the start and the words of the others' side. hear builds one such set
 * and gives back what was told.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { silentLog } from "#testing/silentLog.ts";
import type { MeetingSegmentEvent } from "#types/meetings.ts";
import type { MicSegmentSuppression } from "#utils/meetings/echoLeakDetector.ts";
import { FinalSegments } from "./finalSegments.ts";

const START = 1_000_000;
beforeEach(() => {
	vi.useFakeTimers({ now: START });
});
afterEach(() => {
	vi.useRealTimers();
});

const clean: MicSegmentSuppression = { suppress: false, reason: "insufficient_signal" };
const doubleTalk: MicSegmentSuppression = { suppress: false, reason: "double_talk" };
const bleed: MicSegmentSuppression = { suppress: false, reason: "weak_match", hasBleedEvidence: true };
const WORDS = "how many people will come on monday";

/** After its beginning, when every line of the microphone waits. */
function hear(suppression: MicSegmentSuppression, { after = 5000 } = {}) {
	const told: string[] = [];
	const finals = new FinalSegments({
		detector: { isMicProbablyRenderBleed: () => false, shouldSuppressMicSegment: () => suppression },
		startedAt: START,
		holdbackMs: 3000,
		// Partials are left out, because add tells an empty one whenever it holds back or drops a
		// microphone line, and that would count as a line here.
		tell: ({ type, source, text }: MeetingSegmentEvent) => {
			if (type !== "partial") told.push(`${type} ${source}: ${text}`);
		},
		log: silentLog,
	});
	vi.advanceTimersByTime(after);
	const say = (source: "mic" | "system", text = WORDS) =>
		finals.add({ source, text, timestamp: Date.now(), endedAt: Date.now() });
	return { told, finals, say };
}

// The counts are the lines told before the words, right after them and 3000 ms later: [0, 0, 1] is
// a line that waited, [0, 0, 0] one that was never told.
test.each([
	["clean words", clean, {}, [0, 1]],
	["words of the first moments", clean, { after: 0 }, [0, 0, 1]],
	["words over the others' voices", doubleTalk, {}, [0, 0, 1]],
	["an echo", { ...clean, suppress: true }, {}, [0, 0, 0]],
	["what is probably an echo", bleed, {}, [0, 0, 0]],
])("%s are told at once, after a while or never", (_case, suppression, options, counts) => {
	const { told, say } = hear(suppression, options);
	const seen = [told.length];
	say("mic");
	seen.push(told.length);
	vi.advanceTimersByTime(3000);
	seen.push(told.length);
	// The first case names two counts, so its third moment isn't compared.
	expect(seen.slice(0, counts.length)).toEqual(counts);
});

test("what the others' line shows to be theirs is never told, or taken back", () => {
	const held = hear(doubleTalk);
	held.say("mic");
	held.say("system", `So, ${WORDS}?`);
	vi.advanceTimersByTime(3000);
	expect(held.told).toEqual([`final system: So, ${WORDS}?`]);

	const sent = hear(doubleTalk);
	sent.say("mic");
	// 3500 ms are more than the 3000 of holding back, so the line is out already and has to be
	// retracted before the others' line is told.
	vi.advanceTimersByTime(3500);
	sent.say("system");
	expect(sent.told).toEqual([`final mic: ${WORDS}`, `retract mic: ${WORDS}`, `final system: ${WORDS}`]);
});

test("the end releases what still waits", () => {
	const { told, finals, say } = hear(doubleTalk);
	say("mic");
	// No time has passed since the line was held, so without force it would stay where it is.
	finals.flush({ force: true });
	expect(told).toEqual([`final mic: ${WORDS}`]);
});
