/*
 * Checks the change from 24 to 16 kHz and the mixing of sides on small made-up sounds. The helpers
 * turn numbers into the raw bytes of 16-bit samples, so sounds and expectations can be written as
 * sample values.
 */
import { expect, test } from "vitest";
import { mixPcm16 } from "./mixPcm.ts";
import { downsample24kTo16k, Pcm24kTo16kResampler } from "./pcmResampler.ts";
import { bytesOf, samplesOf } from "./pcmSamples.ts";

const pcm = (...samples: number[]) => bytesOf(Int16Array.from(samples));
const wave = (count: number, valueAt: (index: number) => number) =>
	bytesOf(Int16Array.from({ length: count }, (_, index) => valueAt(index)));
const tone = (hertz: number) =>
	wave(24_000, (index) => 32_767 * Math.sin((2 * Math.PI * hertz * index) / 24_000));

test("sound in pieces gives the same bytes as all of it at once, also from an odd place in memory", () => {
	const whole = wave(7000, (index) => ((index * 7919) % 60_000) - 30_000);
	const resampler = new Pcm24kTo16kResampler();
	// Neighbouring ends bound each piece: empty, one sample, empty, then 200, 1800 and 4999
	// samples.
	const pieces = [0, 2, 2, 402, 4002, 14_000].map((end, at, ends) => whole.slice(ends[at - 1] ?? 0, end));
	// The extra byte in front puts the view at offset 1, where samplesOf has to copy.
	const shifted = (piece: Uint8Array) => Uint8Array.from([0, ...piece]).subarray(1);
	const made = pieces.flatMap((piece) => [...resampler.process(shifted(piece))]);
	expect(Uint8Array.from(made)).toEqual(downsample24kTo16k(whole));
	// Output steps by 1.5 from the first sample on: 4 samples give ceil(3 / 1.5) = 2.
	expect([0, 1, 4, 720_000].map((count) => downsample24kTo16k(wave(count, () => 0)).length / 2)).toEqual([
		0, 0, 2, 480_000,
	]);
});

test.each<[string, Uint8Array, (sample: number) => boolean]>([
	["steady sound keeps its level", wave(3000, () => 1000), (sample) => sample === 1000],
	["what engines can't hear is gone", tone(10_000), (sample) => Math.abs(sample) <= 1],
])("%s", (_case, sound, isRight) => {
	// The filter's 129 taps start on silence, which lowers the level; output 90 lies at position
	// 136, past that.
	expect(samplesOf(downsample24kTo16k(sound)).slice(90).every(isRight)).toBe(true);
});

// Halves round upwards: -2.5 becomes -2 and 2.5 becomes 3.
test.each([
	["the average of both", [pcm(-3, 3, 100), pcm(-2, 2, 50)], pcm(-2, 3, 75)],
	["who goes on alone is as loud as before", [pcm(10, 10), pcm(20, 20, 20), null], pcm(15, 15, 20)],
	["one side as it is", [undefined, Uint8Array.of(1, 2, 3)], Uint8Array.of(1, 2, 3)],
	["nothing", [], pcm()],
])("mixed: %s", (_case, sides, expected) => {
	expect(mixPcm16(sides)).toEqual(expected);
});
