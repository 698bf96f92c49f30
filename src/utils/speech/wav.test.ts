import { expect, test } from "vitest";
import { splitLongSpeech } from "./splitLongSpeech.ts";
import {
	computeFloat32RMS,
	isSilentWav,
	pcm16ToWav,
	readSpeechPcm,
	wavDurationSeconds,
	wavToFloat32Samples,
} from "./wav.ts";

const pcm = (...samples: number[]) => new Uint8Array(Int16Array.from(samples).buffer);
const chunk = (name: string, body: Uint8Array, size = body.length) => {
	const head = Buffer.alloc(8);
	head.write(name);
	head.writeUInt32LE(size, 4);
	return Buffer.concat([head, body, Buffer.alloc(body.length % 2)]);
};
const riff = (...chunks: Buffer[]) =>
	Buffer.concat([chunk("RIFF", Buffer.alloc(0)), Buffer.from("WAVE"), ...chunks]);
const format = ({ bits = 16, rate = 16_000, byteRate = 32_000, channels = 1 } = {}) => {
	const body = Buffer.alloc(16);
	body.writeUInt16LE(1, 0);
	body.writeUInt16LE(channels, 2);
	body.writeUInt32LE(rate, 4);
	body.writeUInt32LE(byteRate, 8);
	body.writeUInt16LE(bits, 14);
	return chunk("fmt ", body);
};
const second = Buffer.alloc(32_000);

test.each([
	["16 kHz", pcm16ToWav(second), 1],
	["24 kHz", pcm16ToWav(Buffer.alloc(48_000), 24_000), 1],
	["a note before the samples", riff(chunk("LIST", Buffer.alloc(5)), format(), chunk("data", second)), 1],
	["no byte rate", riff(format({ byteRate: 0 }), chunk("data", second)), 1],
	["a size that was never filled in", riff(format(), chunk("data", second, 0xffffffff)), 1],
	["no samples", pcm16ToWav(Buffer.alloc(0)), null],
	["no WAV", Buffer.alloc(60), null],
])("duration: %s", (_case, wav, seconds) => {
	expect(wavDurationSeconds(wav)).toBe(seconds);
});

test.each([
	["below the limit", pcm16ToWav(pcm(183, -183, ...Array(20).fill(0))), true],
	["one louder sample", pcm16ToWav(pcm(0, -184)), false],
	["no samples at all", pcm16ToWav(pcm()), true],
	["8 bits", riff(format({ bits: 8 }), chunk("data", Buffer.alloc(20))), false],
	["the format behind the samples", riff(chunk("data", Buffer.alloc(20)), format()), false],
	["no samples chunk", riff(format(), chunk("LIST", Buffer.alloc(20))), false],
])("silence: %s", (_case, wav, expected) => {
	expect(isSilentWav(wav)).toBe(expected);
});

test("only 16-bit mono at 16 kHz goes to an engine as it is", () => {
	expect(readSpeechPcm(pcm16ToWav(pcm(1, 2)))).toEqual(pcm(1, 2));
	for (const change of [{ bits: 8 }, { rate: 48_000 }, { channels: 2 }])
		expect(readSpeechPcm(riff(format(change), chunk("data", second)))).toBeNull();
});

test("samples as numbers between -1 and 1", () => {
	const samples = wavToFloat32Samples(pcm16ToWav(pcm(16_384, -32_768)));
	expect([...samples]).toEqual([0.5, -1]);
	expect(computeFloat32RMS(samples)).toBeCloseTo(Math.sqrt(1.25 / 2));
	const bytes = riff(format({ bits: 8 }), chunk("data", Buffer.from([192, 0])));
	expect([...wavToFloat32Samples(bytes)]).toEqual([0.5, -1]);
	expect(computeFloat32RMS(wavToFloat32Samples(pcm16ToWav(pcm())))).toBe(0);
	expect(() => wavToFloat32Samples(Buffer.from("RIFF    WAV"))).toThrow("not a valid WAV");
	expect(() => wavToFloat32Samples(riff(format()))).toThrow("WAV data chunk not found");
});

test("a long recording is cut where somebody pauses", () => {
	const minutes = 14;
	const speech = new Int16Array(minutes * 60 * 16_000).fill(1000);
	speech.fill(0, 304 * 16_000, 305 * 16_000);
	const wav = pcm16ToWav(new Uint8Array(speech.buffer));
	const pieces = splitLongSpeech(wav, 600);
	expect(pieces.map(({ start }) => Math.floor(start))).toEqual([0, 304, 589]); // no pause: the earliest place
	expect(splitLongSpeech(wav, 180, 120)).toHaveLength(8);
	expect(pieces.reduce((sum, piece) => sum + (wavDurationSeconds(piece.wav) ?? 0), 0)).toBeCloseTo(
		minutes * 60,
	);
	const short = pcm16ToWav(Buffer.alloc(600 * 32_000));
	expect(splitLongSpeech(short, 600)[0]?.wav).toBe(short);
});
