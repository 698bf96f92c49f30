import { expect, test } from "vitest";
import { CAPTURE_WORKLETS } from "./captureWorklets.ts";

interface Processor {
	port: { onmessage: (event: { data: string }) => void };
	process(inputs: Float32Array[][]): boolean;
}
/** Runs a processor as the audio thread does, without one. */
function start(name: string) {
	const posted: unknown[] = [];
	const processors: Record<string, new () => Processor> = {};
	class AudioWorkletProcessor {
		port = {
			postMessage: (message: unknown) =>
				posted.push(message instanceof ArrayBuffer ? [...new Int16Array(message)] : message),
		};
	}
	const registerProcessor = (processor: string, type: new () => Processor) => (processors[processor] = type);
	// oxlint-disable-next-line typescript/no-implied-eval -- our own text; browsers run it on another thread
	new Function("AudioWorkletProcessor", "registerProcessor", CAPTURE_WORKLETS)(
		AudioWorkletProcessor,
		registerProcessor,
	);
	return { processor: new processors[name]!(), posted };
}

test("frames of 800 samples, and the rest at the end", () => {
	const { processor, posted } = start("pcm-streaming-processor");
	expect(processor.process([[]])).toBe(true);
	processor.process([[new Float32Array(799)]]);
	processor.process([[Float32Array.of(1, -1, 0.5, 2)]]);
	expect(posted).toEqual([[...Array(799).fill(0), 32_767]]);
	processor.port.onmessage({ data: "stop" });
	expect(posted.slice(1)).toEqual([[-32_768, 16_383, 32_767], "flushed"]);
	expect(processor.process([[new Float32Array(800)]])).toBe(false);
	expect(posted).toHaveLength(3);
});

test("one measure for every 2048 samples", () => {
	const { processor, posted } = start("speech-gate-processor");
	processor.process([[new Float32Array(2048).fill(0.5)]]);
	processor.process([[new Float32Array(2047).fill(-0.25)]]);
	expect(posted).toEqual([{ rms: 0.5, peak: 0.5 }]);
	processor.process([[Float32Array.of(-0.25)]]);
	expect(posted[1]).toEqual({ rms: 0.25, peak: 0.25 });
	processor.port.onmessage({ data: "stop" });
	expect(processor.process([[]])).toBe(false); // else the browser keeps it for good
});
