import { MONO_WORKLET_OPTIONS } from "#utils/dictation/monoWorkletOptions.ts";
import type { Capture } from "./capture.ts";
import { getWorkletBlobUrl } from "./captureWorklets.ts";

/** Newer than the types that come with the compiler. */
interface SilentContextOptions extends AudioContextOptions {
	sinkId: { type: "none" };
}

/** Hears the capture's microphone until that closes. Null when it has closed already. */
export async function openCaptureNode(
	capture: Capture,
	stream: MediaStream,
	processor: "pcm-streaming-processor" | "speech-gate-processor",
	options: AudioContextOptions = {},
): Promise<AudioWorkletNode | null> {
	// Opening a cold output device would take more than a second, in which a short word is over.
	const silent: SilentContextOptions = { ...options, sinkId: { type: "none" } };
	const context = new AudioContext(silent);
	capture.hold(() => void context.close().catch(() => {})); // the microphone's own end may close it first
	await context.audioWorklet.addModule(getWorkletBlobUrl());
	if (capture.isReleased) return null;
	const node = new AudioWorkletNode(context, processor, MONO_WORKLET_OPTIONS);
	// The browser keeps every such node as long as the page lives, and would keep the capture and its sound with it.
	capture.hold(() => void (node.port.onmessage = null));
	context.createMediaStreamSource(stream).connect(node);
	return node;
}
