import { expect, test } from "vitest";
import {
	computePcm16Rms,
	createLocalSpeechGateState,
	getLocalSpeechGateDecision,
	isSilentPcm16Buffer,
	peakWindowPcm16Rms,
	recordLocalSpeechWindow,
	shouldDiscardRecording,
} from "./localSpeechGate.ts";

type Window = [rms: number, peak: number];
const hear = (windows: Window[]) => {
	const state = createLocalSpeechGateState();
	for (const [rms, peak] of windows) recordLocalSpeechWindow(state, rms, peak);
	return getLocalSpeechGateDecision(state);
};

test.each<[string, Window[], string, boolean]>([
	["nothing measured", [], "unavailable", false],
	["a click in the quiet", [[0.0019, 0.5]], "silence", true],
	["exactly at the limit of silence", [[0.002, 0.01]], "insufficient_speech", false],
	["a distant voice", [[0.005, 0.01]], "insufficient_speech", false],
	["one window that is just speech", [[0, 0], [0.003, 0.02], [0, 0]], "speech_detected", false], // biome-ignore format: one case a line
	["loud without peaks", [[0.006, 0.01]], "speech_detected", false],
])("%s", (_case, windows, reason, isDiscarded) => {
	const decision = hear(windows);
	expect(decision.reason).toBe(reason);
	expect(shouldDiscardRecording(decision)).toBe(isDiscarded);
});

test("a pause ends a run of speech, not the count", () => {
	const word: Window = [0.1, 0.5];
	const pause: Window = [0, 0];
	expect(hear([word, word, pause, word])).toMatchObject({
		windowCount: 4,
		speechWindowCount: 3,
		maxConsecutiveSpeechWindows: 2,
	});
});

/** Seconds at 24,000 samples each, at an even amplitude. */
const tone = (seconds: number, amplitude: number) =>
	new Uint8Array(new Int16Array(Math.round(seconds * 24_000)).fill(amplitude * 32_768).buffer);

test.each([
	["no audio", new Uint8Array(0), true],
	["half a sample", new Uint8Array([127]), true],
	["digital silence", tone(1, 0), true],
	[
		"one short word in half a minute",
		Uint8Array.from([...tone(15, 0), ...tone(0.04, 0.01), ...tone(15, 0)]),
		false,
	],
])("silent or not: %s", (_case, pcm, isSilent) => {
	expect(isSilentPcm16Buffer(pcm)).toBe(isSilent);
});

test("the last window counts by its own length, and half a sample at the end not at all", () => {
	const pcm = Uint8Array.from([...tone(960 / 24_000, 0), ...tone(40 / 24_000, 0.5), 1]);
	expect(peakWindowPcm16Rms(pcm)).toBeCloseTo(0.5);
	expect(computePcm16Rms(pcm)).toBeCloseTo(0.1);
});
