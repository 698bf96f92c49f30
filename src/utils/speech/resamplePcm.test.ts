/*
 * Sends a 1 kHz sine through the resampler and compares the result with the same sine computed
 * directly at 24 kHz.
 */
import { expect, test } from "vitest";
import { createResampler } from "./resamplePcm.ts";

test("a tone keeps its pitch and its strength, in frames of any length", () => {
	const tone = (rate: number, count: number) =>
		Int16Array.from({ length: count }, (_, index) => 10_000 * Math.sin((2 * Math.PI * 1000 * index) / rate));
	const resample = createResampler(16_000, 24_000);
	const source = new Uint8Array(tone(16_000, 1600).buffer);
	// 601, 1 and 998 samples, in order, since held sound carries over.
	const pieces = [source.subarray(0, 1202), source.subarray(1202, 1204), source.subarray(1204)].map(resample);
	const made = new Int16Array(Uint8Array.from(pieces.flatMap((piece) => [...piece])).buffer);
	const wanted = tone(24_000, 2400);
	expect(made.length).toBeGreaterThan(2380);
	// Output starts 8 samples early, in the held silence; in steps of 2/3 that makes 12.
	const delay = 12;
	const errors = made
		.slice(100, 2200)
		.map((sample, index) => Math.abs(sample - (wanted[index + 100 - delay] ?? 0)));
	expect(Math.max(...errors)).toBeLessThan(200);
});
