import { logger } from "#renderer/app/logger.ts";
import { tell } from "#renderer/dictation/tell.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import type { Capture } from "./capture.ts";
import type { Holder } from "./holder.ts";
import { type MicrophoneNeeds, RecordedMicrophone } from "./recordedMicrophone.ts";
import { startSpeechGate } from "./speechGateNode.ts";

const RECORDER_OPTIONS = { audioBitsPerSecond: 64_000 };
const RECORDER_TIMESLICE_MS = 1000;

interface RecorderEvents {
	/** The recorder has handed over everything, also when the device went away. */
	onClosed(): void;
	/** There is none any more. What was said until then follows. */
	onMicrophoneLost(): void;
}
/** Opens the microphone and records. Answers null when the capture was given up meanwhile. */
export async function startRecorder(
	capture: Capture,
	needs: MicrophoneNeeds,
	{ onClosed, onMicrophoneLost }: RecorderEvents,
): Promise<MediaStream | null> {
	let recorder: MediaRecorder | null = null;
	/** All that was recorded so far. Settles with the last recorder's last slice. */
	let recorded = Promise.resolve();
	let isClosing = false;
	const close = async () => {
		if (isClosing) return;
		isClosing = true;
		if (recorder?.state !== "inactive") recorder?.stop();
		await recorded;
		capture.audio = new Blob(capture.slices, { type: recorder?.mimeType || "audio/webm" });
		capture.slices = [];
		onClosed();
	};

	/** Behind what was said so far: decoders read one such recording after the other. */
	const record = async (stream: MediaStream, input: Holder, ready: Promise<void>) => {
		await ready;
		if (isClosing || input.isReleased) return;
		const [before, earlier] = [recorder, recorded];
		const next = new MediaRecorder(stream, RECORDER_OPTIONS);
		next.ondataavailable = async ({ data }) => {
			await earlier;
			capture.slices.push(data);
			tell("What is said could not be kept yet", capture.spoken?.keep(new Blob(capture.slices)));
		};
		recorded = new Promise((resolve) => {
			next.onstop = () => {
				resolve(earlier);
				// Without its microphone it waits for another one; by itself it has failed.
				const isFailed = next === recorder && stream.active;
				if (isFailed) inBackground(logger, "Closing a recording", close);
			};
		});
		next.start(RECORDER_TIMESLICE_MS);
		recorder = next;
		if (before) {
			if (before.state !== "inactive") before.stop();
			capture.live?.loseMicrophone();
			capture.onNextMicrophone(stream);
		}
		startSpeechGate(capture, stream, input);
	};

	const chosen = new RecordedMicrophone(capture, needs, {
		record,
		onLost: () => {
			if (isClosing) return;
			onMicrophoneLost();
			inBackground(logger, "Closing a recording", close);
		},
	});
	const stream = await chosen.start();
	if (capture.phase !== "starting") return null;
	capture.stopRecorder = () => inBackground(logger, "Closing a recording", close);
	capture.startedAt = performance.now();
	return stream;
}
