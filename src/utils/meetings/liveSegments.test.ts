/*
 * Feeds events to a LiveSegments and checks which number, name and status the speakers of its
 * lines get. The helpers build a line that the note already has and the events of a running
 * recording; the tests then read what hear answers, or the lines and partials it leaves. State
 * carries over from event to event within a test, so their order matters.
 */
import { expect, test } from "vitest";
import type { TranscriptSegment } from "#types/transcript.ts";
import { LiveSegments } from "./liveSegments.ts";

const before = (speaker: string, more: Partial<TranscriptSegment> = {}): TranscriptSegment => ({
	id: speaker,
	text: "Before",
	source: "system",
	speaker,
	...more,
});
const final = (timestamp: number, text = "Words", source: "mic" | "system" = "system") =>
	({ type: "final", text, source, timestamp }) as const;
const partial = (text: string) => ({ type: "partial", text, source: "system" }) as const;

// Numbers 0 and 3 are taken, so the next is 4; the gap at 1 and 2 isn't filled. The line at 600
// 000 ms still gets speaker_4, since the last speaker of a running recording doesn't expire.
test("the others keep one number, the next after those of the note", () => {
	const live = new LiveSegments([before("speaker_0"), before("speaker_3")]);
	live.hear(partial("Wo"));
	expect([live.partials.system, live.partialSpeaker?.speaker]).toEqual(["Wo", "speaker_4"]);
	const placeholder = { speakerIsPlaceholder: true, speakerStatus: "provisional" };
	expect(live.hear(final(1000))).toMatchObject({ speaker: "speaker_4", ...placeholder });
	expect([live.partials.system, live.partialSpeaker]).toEqual(["", null]);
	live.hear(partial("Ot"));
	expect(live.partialSpeaker?.speaker).toBe("speaker_4");
	expect(live.hear(final(2000))?.speaker).toBe("speaker_4");
	expect(live.hear(final(600_000))?.speaker).toBe("speaker_4");
	expect(live.hear(final(3000, "Mine", "mic"))?.speaker).toBeUndefined();
});

// 18 000 − 10 000 is exactly the 8000 ms that still count as recent; one more is too late. Each
// time needs its own instance, because after a first line the last speaker would answer instead of
// the stored lines.
test("who goes on where another recording has just ended keeps that number", () => {
	const speakers = [18_000, 18_001].map((time) => {
		const live = new LiveSegments([before("speaker_0", { timestamp: 10_000 })]);
		return live.hear(final(time))?.speaker;
	});
	expect(speakers).toEqual(["speaker_0", "speaker_1"]);
});

test("lines stand where they were said, and a withdrawn one is gone", () => {
	const live = new LiveSegments([]);
	for (const [time, text] of [
		[2000, "two"],
		[1000, "one"],
		[2000, "again"],
	] as const)
		live.hear(final(time, text));
	// Source, timestamp and text must all match, so the two lines at 2000 stay.
	live.hear({ ...final(1000, "one"), type: "retract" });
	expect(live.lines.map(({ text }) => text)).toEqual(["two", "again"]);
});

test("the only other one who is invited has that name", () => {
	const two = new LiveSegments([]);
	two.expect({ displayName: "Ada", email: null });
	two.hear(partial("Wo"));
	expect(two.hear(final(5))).toMatchObject({
		speaker: "speaker_0",
		speakerName: "Ada",
		speakerStatus: "confirmed",
	});
});

test("two voices that are one share its number, but not what the user has named", () => {
	const live = new LiveSegments([
		before("speaker_0"),
		before("speaker_1"),
		before("speaker_1", { speakerName: "Ines", speakerLocked: true }),
	]);
	// The third line has the removed number too, but is locked and keeps it.
	live.merge([{ keep: "speaker_0", remove: "speaker_1", similarity: 1 }]);
	expect(live.lines.map(({ speaker }) => speaker)).toEqual(["speaker_0", "speaker_0", "speaker_1"]);
});
