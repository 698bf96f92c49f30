import { logger } from "#renderer/app/logger.ts";
import { tell } from "#renderer/dictation/tell.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import type { Capture } from "./capture.ts";
import { hasMicrophone, type Microphone, onDeviceChange } from "./microphone.ts";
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
	microphone: Microphone,
	{ onClosed, onMicrophoneLost }: RecorderEvents,
): Promise<MediaStream | null> {
	const stream = await microphone.open();
	capture.hold(() => {
		for (const track of stream.getTracks()) track.stop();
	});
	if (capture.phase !== "starting") return null;

	const recorder = new MediaRecorder(stream, RECORDER_OPTIONS);
	recorder.ondataavailable = ({ data }) => {
		capture.slices.push(data);
		tell("What is said could not be kept yet", capture.spoken?.keep(new Blob(capture.slices)));
	};
	recorder.onstop = () => {
		capture.audio = new Blob(capture.slices, { type: recorder.mimeType || "audio/webm" });
		capture.slices = [];
		onClosed();
	};
	capture.stopRecorder = () => recorder.state !== "inactive" && recorder.stop();
	recorder.start(RECORDER_TIMESLICE_MS);
	capture.startedAt = performance.now();
	startSpeechGate(capture, stream);

	// A sound server gives the place of one that is gone to another source, at worst to what the computer plays.
	const endWithoutMicrophone = () => {
		if (capture.isReleased || recorder.state === "inactive") return;
		onMicrophoneLost();
		capture.stopRecorder();
	};
	const [track] = stream.getAudioTracks();
	track?.addEventListener("ended", endWithoutMicrophone);
	// The browser never lets go of an opened track, which would keep the sound in memory.
	capture.hold(() => track?.removeEventListener("ended", endWithoutMicrophone));
	const look = async () => (await hasMicrophone()) || endWithoutMicrophone();
	capture.hold(onDeviceChange(look));
	// Wireless ones go without a word.
	recorder.addEventListener("dataavailable", () => inBackground(logger, "Looking for the microphone", look));

	const { deviceId = "", sampleRate, channelCount } = track?.getSettings() ?? {};
	const details = { label: track?.label, deviceId: `${deviceId.slice(0, 20)}...`, sampleRate, channelCount };
	logger.info("Recording started with microphone", details, "audio");
	return stream;
}
