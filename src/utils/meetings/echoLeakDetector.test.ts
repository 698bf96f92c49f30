/*
 * Plays two seconds of repeatable noise into the detector as the computer's sound, then gives the
 * microphone scaled, shifted or unrelated pieces of it. The judgement of single chunks is tested
 * first, then that of whole lines, which rests on the chunks analysed before. Time is passed in by
 * hand, so no result depends on the real clock.
 */
import { expect, test } from "vitest";
import { bytesOf } from "#utils/speech/pcmSamples.ts";
import { MeetingEchoLeakDetector } from "./echoLeakDetector.ts";

/**
 * At 24 samples a millisecond this is 33.3 ms.
 */
const CHUNK = 800;
/**
 * A fixed seed makes each run the same. The state is shared: the played noise draws from it first
 * and the user's noise goes on from there, so the two are unrelated.
 */
let seed = 1;
const random = () => {
	seed = (seed * 16_807) % 2_147_483_647;
	return seed / 2_147_483_647 - 0.5;
};
/** Two seconds of noise, which fits itself at one delay only. */
const played = Int16Array.from({ length: 60 * CHUNK }, () => random() * 12_000);
const own = Int16Array.from({ length: 60 * CHUNK }, () => random() * 12_000);
/**
 * Samples stay within 6000 either way, so even a gain of 1.4 gives 8400 at most and doesn't
 * overflow 16 bits.
 */
const chunkAt = (sound: Int16Array, start: number, gain: number) =>
	bytesOf(Int16Array.from(sound.subarray(start, start + CHUNK), (sample) => sample * gain));
/**
 * The last chunk played, which fits at a delay of 0. Going back 4800 samples is 200 ms; 12240 is
 * just past the 12000 that the detector searches.
 */
const END = played.length - CHUNK;

/** Time runs with the sound: 100 ms for each three chunks. */
function hearPlayed(chunks = 60) {
	const detector = new MeetingEchoLeakDetector();
	for (let chunk = 0; chunk < chunks; chunk++)
		detector.recordSystemChunk(chunkAt(played, chunk * CHUNK, 1), 1000 + (chunk * 100) / 3);
	// The moment at which the last chunk ends: 3000 after 60 chunks.
	return { detector, now: 1000 + (chunks * 100) / 3 };
}

test.each([
	["an echo as loud as it was played", () => chunkAt(played, END, 1), "suspected_render_bleed", true],
	["an echo somewhat louder", () => chunkAt(played, END, 1.24), "suspected_render_bleed", true],
	["louder than any echo", () => chunkAt(played, END, 1.4), "double_talk", false],
	["an echo 200 ms later", () => chunkAt(played, END - 4800, 0.5), "suspected_render_bleed", true],
	["what was played too long ago", () => chunkAt(played, END - 12_240, 0.5), "clean_local", false],
	["the sound turned over", () => chunkAt(played, END, -1), "clean_local", false],
	["somebody else", () => chunkAt(own, END, 1), "clean_local", false],
	["hardly anything", () => chunkAt(played, END, 0.01), "clean_local", false],
])("the microphone hears %s", (_case, sound, state, shouldMute) => {
	const { detector, now } = hearPlayed();
	// Gains are the ratio of microphone to computer here: 1.24 is within the limits for bleed
	// (1.3) and muting (1.25), 1.4 is beyond both and counts as double talk.
	expect(detector.analyzeMicChunk(sound(), now)).toMatchObject({ state, shouldMute });
});

test("until enough was played, nothing is judged", () => {
	const { detector, now } = hearPlayed(10);
	// A look needs 800 + 12000 samples, that is 16 chunks; 10 give only 8000.
	expect(detector.analyzeMicChunk(chunkAt(played, 0, 1), now)?.state).toBe("awaiting_reference");
});

test.each([
	["only the loudspeakers", Array(10).fill("echo"), "render_bleed"],
	["its user", Array(10).fill("own"), "mixed_signal"],
	["its user for a moment, louder than them", [...Array(9).fill("echo"), "both"], "mixed_signal"],
])("a line during which the microphone heard %s", (_case, sounds, reason) => {
	const { detector, now } = hearPlayed();
	const soundOf: Record<string, Uint8Array> = {
		echo: chunkAt(played, END, 0.5),
		own: chunkAt(own, END, 1),
		both: chunkAt(played, END, 1.4),
	};
	// The chunk at 1.4 still correlates fully and counts as a match, but as double talk it alone
	// keeps the line from being suppressed.
	for (const [index, sound] of sounds.entries()) detector.analyzeMicChunk(soundOf[sound]!, now + index * 33);
	const suppression = detector.shouldSuppressMicSegment(now, now + 330);
	expect(suppression).toMatchObject({ reason, suppress: reason === "render_bleed" });
	expect(detector.isMicProbablyRenderBleed(now + 330)).toBe(sounds[0] === "echo");
	expect(detector.shouldSuppressMicSegment(undefined).reason).toBe("missing_start");
});

test("the computer speaks until 300 ms after its sound", () => {
	const { detector, now } = hearPlayed();
	// The last sound ends at now. From 250 ms later the 300 ms tail still reaches it, from 350 ms
	// later no more.
	expect([250, 350].map((ms) => detector.isSystemSpeaking(now + ms, now + 1000))).toEqual([true, false]);
});

test("an engine that answers half a minute later still learns that a line was an echo", () => {
	const { detector, now } = hearPlayed();
	for (let index = 0; index < 10; index++)
		detector.analyzeMicChunk(chunkAt(played, END, 0.5), now + index * 33);
	// This late chunk trims the histories. The played samples, kept for 6 s, are gone, but the
	// microphone's analyses and the times of the computer's speech last 90 s and are enough for
	// the verdict.
	detector.analyzeMicChunk(chunkAt(own, END, 0.01), now + 30_000);
	expect(detector.shouldSuppressMicSegment(now, now + 330)).toMatchObject({
		suppress: true,
		systemSpeaking: true,
	});
});
