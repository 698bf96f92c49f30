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
	const open = async () => {
		const stream = await microphone.open();
		capture.hold(() => {
			for (const track of stream.getTracks()) track.stop();
		});
		return stream;
	};
	const close = (type = "audio/webm") => {
		capture.audio = new Blob(capture.slices, { type });
		capture.slices = [];
		onClosed();
	};
	const isOver = () => capture.isReleased || capture.phase === "stopping";

	const record = (stream: MediaStream) => {
		const recorder = new MediaRecorder(stream, RECORDER_OPTIONS);
		let isLost = false;
		recorder.ondataavailable = ({ data }) => {
			capture.slices.push(data);
			tell("What is said could not be kept yet", capture.spoken?.keep(new Blob(capture.slices)));
		};
		recorder.onstop = () => {
			if (isLost && !isOver()) inBackground(logger, "Another microphone", goOn);
			else close(recorder.mimeType || undefined);
		};
		capture.stopRecorder = () => recorder.state !== "inactive" && recorder.stop();
		recorder.start(RECORDER_TIMESLICE_MS);
		startSpeechGate(capture, stream);

		const [track] = stream.getAudioTracks();
		watchMicrophone(capture, recorder, track, () => {
			if (capture.isReleased || recorder.state === "inactive") return;
			isLost = true;
			recorder.stop();
		});
		logMicrophone(track);
	};
	/** Behind what was said so far: decoders read one such recording after the other. */
	const goOn = async () => {
		capture.stopRecorder = close;
		const next = (await hasMicrophone()) && (await open().catch(() => null));
		if (isOver()) return;
		if (next) {
			capture.live?.loseMicrophone();
			capture.onNextMicrophone(next);
			return record(next);
		}
		onMicrophoneLost();
		close();
	};

	const stream = await open();
	if (capture.phase !== "starting") return null;
	record(stream);
	capture.startedAt = performance.now();
	return stream;
}

/** A sound server gives the place of one that is gone to another source, at worst to what the computer plays. */
function watchMicrophone(
	capture: Capture,
	recorder: MediaRecorder,
	track: MediaStreamTrack | undefined,
	onLost: () => void,
): void {
	track?.addEventListener("ended", onLost);
	// The browser never lets go of an opened track, which would keep the sound in memory.
	capture.hold(() => track?.removeEventListener("ended", onLost));
	const look = async () => (await hasMicrophone()) || onLost();
	capture.hold(onDeviceChange(look));
	// Wireless ones go without a word.
	recorder.addEventListener("dataavailable", () => inBackground(logger, "Looking for the microphone", look));
}

function logMicrophone(track: MediaStreamTrack | undefined): void {
	const { deviceId = "", sampleRate, channelCount } = track?.getSettings() ?? {};
	const details = { label: track?.label, deviceId: `${deviceId.slice(0, 20)}...`, sampleRate, channelCount };
	logger.info("Recording started with microphone", details, "audio");
}
