/*
 * Checks the measures taken on raw 16-bit sound: the microphone gate, the level, the search for a
 * quiet moment and the silence to fill in. Most rows sit close to a limit.
 */
import { expect, test } from "vitest";
import { bytesOf } from "#utils/speech/pcmSamples.ts";
import { isMicGated, levelOf } from "./micGate.ts";
import { missingSilence } from "./missingSilence.ts";
import { findQuietOffsetSeconds } from "./quietMoment.ts";

/**
 * Builds PCM at 24 000 samples a second from stretches of constant level; 0.04 s is 960 samples,
 * just one frame of the quiet search.
 */
const sound = (...parts: [seconds: number, level: number][]) =>
	bytesOf(
		Int16Array.from(parts.flatMap(([seconds, level]) => Array(Math.round(seconds * 24_000)).fill(level))),
	);

// Both rms and peak must lie below a limit: a peak of 0.06 is over the 0.05 of silence but under
// the 0.07 of an echo.
test.each([
	["silence", 0.001, 0.04, [true, true]],
	["a click in silence", 0.001, 0.06, [false, true]],
	["what loudspeakers leave", 0.01, 0.06, [false, true]],
	["with a loud moment", 0.01, 0.08, [false, false]],
	["a voice", 0.02, 0.06, [false, false]],
])("the microphone's sound, alone and beside the computer's: %s", (_case, rms, peak, expected) => {
	expect([false, true].map((hasSpoken) => isMicGated({ rms, peak }, hasSpoken))).toEqual(expected);
});
test("a level counts from 0 to 1", () => {
	expect(levelOf(sound([0.1, -32_767]))).toEqual({ rms: 1, peak: 1 });
	expect(levelOf(new Uint8Array(1))).toEqual({ rms: 0, peak: 0 });
});

// The answer is the middle of the last quiet frame: it starts at 2.96 s, half a frame is 0.02,
// which gives 2.98. Sound shorter than a frame gives null even when silent.
test.each([
	["the end of both", [sound([2.96, 900], [0.04, 0]), sound([2.96, 900], [0.04, 0])], 2.98],
	["after the other side has ended", [sound([2.96, 900], [0.04, 0]), sound([2, 900])], 2.98],
	["between words", [sound([1, 900], [0.04, 0], [1, 900])], 1.02],
	["never", [sound([1, 900]), sound([1, 0])], null],
	["nothing was recorded", [new Uint8Array(), null], null],
	["less than a frame", [sound([0.03, 0])], null],
])("nobody speaks: %s", (_case, sides, expected) => {
	expect(findQuietOffsetSeconds(sides)).toBe(expected);
});

// 1000 ms are 48 000 bytes. With 36 000 there, the missing 12 000 are exactly the tolerated 250
// ms, so nothing is added; a first arrival has no tolerance.
test.each([
	["a device that starts late", { elapsedMs: 1000, bytes: 4800, isFirst: true }, 43_200],
	["uneven arrival", { elapsedMs: 1000, bytes: 36_000, isFirst: false }, 0],
	["an idle output", { elapsedMs: 1001, bytes: 4800, isFirst: false }, 43_248],
	["more than time has passed", { elapsedMs: 10, bytes: 4800, isFirst: true }, 0],
])("missing silence: %s", (_case, arrival, expected) => {
	expect(missingSilence(arrival)).toBe(expected);
});
