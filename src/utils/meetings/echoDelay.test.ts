/*
 * Shifts an artificial loudness track against itself and expects findEchoDelay to return that
 * shift, or null where nothing fits.
 */
import { expect, test } from "vitest";
import { findEchoDelay } from "./echoDelay.ts";

const speech = Float32Array.from({ length: 3000 }, (_, frame) =>
	frame % 100 < 60 ? Math.abs(Math.sin(frame * frame)) / 10 : 0,
);
/**
 * A third as loud, which correlation doesn't mind; frames from outside the track count as 0.
 */
const later = (frames: number) => speech.map((_, frame) => (speech[frame - frames] ?? 0) / 3);

test.each([
	["comes after its sound", later(4), 4],
	["stands before it, when the microphone has begun late", later(-7), -7],
	["isn't there", speech.map((_, frame) => (speech[frame] === 0 ? 0.1 : 0)), null],
	["can't be heard in a silent room", new Float32Array(3000), null],
])("an echo that %s", (_case, mic, delay) => {
	expect(findEchoDelay(mic, speech)).toBe(delay);
});
