// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from "vitest";
import { getLocalSpeechGateDecision, shouldDiscardRecording } from "#utils/dictation/localSpeechGate.ts";
import type { Capture } from "./capture.ts";
import { startSpeechGate } from "./speechGateNode.ts";

afterEach(() => void vi.unstubAllGlobals());

test("what was said counts, though the next microphone hears nothing", async () => {
	const ports: { onmessage?: (level: { data: { rms: number; peak: number } }) => void }[] = [];
	vi.stubGlobal(
		"AudioContext",
		class {
			sampleRate = 48_000;
			audioWorklet = { addModule: async () => {} };
			createMediaStreamSource = () => ({ connect: () => {} });
			resume = async () => {};
		},
	);
	vi.stubGlobal(
		"AudioWorkletNode",
		class {
			port = ports[ports.push({}) - 1];
			constructor(readonly context: object) {}
		},
	);
	const capture = { hold() {}, isReleased: false, gate: null } as unknown as Capture;
	for (const [at, level] of [0.2, 0].entries()) {
		startSpeechGate(capture, {} as MediaStream, capture);
		const hear = await vi.waitUntil(() => ports[at]?.onmessage);
		for (let window = 0; window < 50; window++) hear({ data: { rms: level, peak: level } });
	}
	expect(shouldDiscardRecording(getLocalSpeechGateDecision(capture.gate))).toBe(false);
});
