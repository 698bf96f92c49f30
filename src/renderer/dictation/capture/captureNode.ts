import { MONO_WORKLET_OPTIONS } from "#utils/dictation/monoWorkletOptions.ts";
import type { Capture } from "./capture.ts";
import { getWorkletBlobUrl } from "./captureWorklets.ts";

/** Newer than the types that come with the compiler. */
interface SilentContextOptions extends AudioContextOptions {
	sinkId: { type: "none" };
}

/** Takes a tenth of a second and more, in which a short word is over: whoever can't miss it opens one ahead. */
export async function openAudioContext(options: AudioContextOptions = {}): Promise<AudioContext> {
	const silent: SilentContextOptions = {
		...options,
		sinkId: { type: "none" }, // a cold output device takes a second
		latencyHint: "playback", // smaller steps lose sound on a busy computer
	};
	const context = new AudioContext(silent);
	await context.audioWorklet.addModule(getWorkletBlobUrl());
	return context;
}

/** By then the audio thread has parted with its nodes, also on a busy computer. */
const PARTING_MS = 1000;
/** A context that closes sooner stays in the memory for as long as the page lives: a third of a megabyte each time. */
export function closeAudioContext(opened: Promise<AudioContext>): void {
	const close = async () => (await opened).close();
	setTimeout(() => void close().catch(() => {}), PARTING_MS); // or there never was one
}

/** Hears whatever is connected to it, until the capture closes, and the context with it. Null when it has closed already. */
export async function openDeafNode(
	capture: Pick<Capture, "hold" | "isReleased">,
	processor: "pcm-streaming-processor" | "speech-gate-processor",
	opened: Promise<AudioContext>,
): Promise<AudioWorkletNode | null> {
	const context = await opened;
	capture.hold(() => closeAudioContext(opened));
	if (capture.isReleased) return null;
	const node = new AudioWorkletNode(context, processor, MONO_WORKLET_OPTIONS);
	capture.hold(() => {
		node.port.onmessage = null;
		node.port.postMessage("stop");
	});
	return node;
}
export function connectStream(stream: MediaStream, node: AudioNode): MediaStreamAudioSourceNode {
	const context = node.context as AudioContext;
	void context.resume().catch(() => {}); // it may have waited for this; its end may come first
	const source = context.createMediaStreamSource(stream);
	source.connect(node);
	return source;
}
export async function openCaptureNode(
	capture: Pick<Capture, "hold" | "isReleased">,
	stream: MediaStream,
	processor: "pcm-streaming-processor" | "speech-gate-processor",
	opened: Promise<AudioContext>,
): Promise<AudioWorkletNode | null> {
	const node = await openDeafNode(capture, processor, opened);
	if (!node) return null;
	const source = connectStream(stream, node);
	capture.hold(() => source.disconnect());
	return node;
}

/** Has the processor post its last, half-filled frame. A busy page may get it late, but not for ever. */
export function flushCaptureNode({ port }: AudioWorkletNode, limitMs: number): Promise<void> {
	return new Promise((resolve) => {
		const hear = port.onmessage;
		port.onmessage = (event) => (event.data === "flushed" ? resolve() : hear?.call(port, event));
		setTimeout(resolve, limitMs);
		port.postMessage("stop");
	});
}
