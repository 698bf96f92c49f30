/*
 * Runs the real recording classes in a page and puts two functions on window for tests to call.
 * One dictates for a moment and reports the text or the error; the other records a session and
 * reports its steps, frames and whether a microphone stayed open. The bridge has made-up answers,
 * and browser functions are swapped for a while to give a tone or an unplugged device, then put
 * back.
 */
import { standInBridge } from "#renderer/bridge/standInBridge.ts";
import { AudioManager } from "#renderer/dictation/capture/audioManager.ts";
import { Holder } from "#renderer/dictation/capture/holder.ts";
import { Microphone } from "#renderer/dictation/capture/microphone.ts";
import { SessionCapture } from "#renderer/dictation/capture/sessionCapture.ts";
import { getSettings } from "#renderer/settings/settingsStore.ts";

/** A steady sound instead of the microphone's, as loud as wanted: 1 is the loudest possible. */
function openTone(rms: number): MediaStream {
	const context = new AudioContext();
	const tone = new OscillatorNode(context, { frequency: 440 });
	const output = new MediaStreamAudioDestinationNode(context, { channelCount: 2 });
	// A sine's effective loudness is its peak divided by the square root of two, so a wanted 0.1
	// needs a peak of about 0.141.
	tone.connect(new GainNode(context, { gain: rms * Math.SQRT2 })).connect(output);
	tone.start();
	return output.stream;
}

/** Dictates for somewhat more than a second, and answers what became of it. */
async function dictate(rms?: number) {
	const { mediaDevices } = navigator;
	const openMicrophone = mediaDevices.getUserMedia;
	// Without a loudness the page's own microphone is used.
	if (rms !== undefined) mediaDevices.getUserMedia = async () => openTone(rms);
	let heard = new Uint8Array();
	const transcribeLocalWhisper = async (audio: Uint8Array) => {
		heard = new Uint8Array(audio);
		return { success: true, text: "Heard." };
	};
	const settings = () => ({ ...getSettings(), dataRetentionEnabled: false }); // there is no store here
	const bridge = standInBridge({
		transcribeLocalWhisper,
		takeDictationPlace: async () => ({ window: null, noteId: null }),
	});
	const audio = new AudioManager(bridge, settings);
	// Set up before the start, so that an error during it isn't missed. Whichever callback comes
	// first decides the outcome.
	const ended = new Promise<string>((resolve) => {
		audio.setCallbacks({
			onError: ({ code, title }) => resolve(code ?? title),
			onTranscriptionComplete: async ({ text }) => resolve(text),
		});
	});
	await audio.startRecording();
	const capture = audio.current;
	// Waits for what the gate has measured rather than for a time, so a slow start doesn't shorten
	// the recording.
	while ((capture?.gate?.windowCount ?? 0) < 30) await new Promise((next) => setTimeout(next, 20));
	audio.stopRecording();
	mediaDevices.getUserMedia = openMicrophone;
	// A weak reference lets a test see whether the recording is freed, without keeping it alive
	// itself.
	Object.assign(window, { lastCapture: capture && new WeakRef(capture) });
	// The first four bytes are enough to recognise the audio's container. They are empty when
	// nothing was sent to be transcribed.
	return { outcome: await ended, container: Array.from(heard.slice(0, 4)), gate: capture?.gate };
}

/** Records into a session that answers as wanted, until 30 frames have come or a step of the start is stopped. */
async function recordSession({
	answers = {},
	stopAt = "",
	pullsOut = false,
}: {
	answers?: Record<string, object>;
	stopAt?: string;
	pullsOut?: boolean;
}) {
	const calls: string[] = [];
	const frames: number[] = [];
	const streams: MediaStream[] = [];
	const told: string[] = [];
	let stopped: Promise<unknown> | undefined;
	const pass = async (step: string) => {
		calls.push(step);
		// The discard is kept but not awaited, so the step it interrupts goes on and answers while
		// the session is being given up.
		if (step === stopAt) stopped = capture.discard();
	};
	const answer = (step: string, given = {}) => {
		return async (): Promise<never> => {
			await pass(step);
			// A test's answers come last and win: an entry for "arm" with systemAudioArmed false
			// replaces the true given here.
			return { success: true, ...given, ...answers[step] } as never;
		};
	};
	const bridge = standInBridge({
		batchRecordingOpen: answer("open", { token: "batch-1" }),
		batchRecordingStartSystemCapture: answer("arm", { systemAudioArmed: true }),
		batchRecordingWrite: ({ buffer }) => void frames.push(buffer.length),
		batchRecordingClose: answer("close"),
	});
	const microphone = new Microphone(getSettings);
	const open = async () => {
		await pass("microphone");
		// Any entry for "microphone" makes the opening fail, whatever is in it.
		if (answers.microphone) throw new Error("No microphone");
		const stream = await microphone.open();
		streams.push(stream);
		return stream;
	};
	const owner = new Holder();
	const capture = new SessionCapture(
		bridge,
		owner,
		{ open, pick: (inputs) => microphone.pick(inputs) },
		{
			onSystemAudio: () => told.push("system audio"),
			onError: ({ title }) => told.push(title),
		},
	);
	const options = { kind: "note", noteId: 1, settings: getSettings() } as const;
	const failure = await capture.start(options).then(() => null, String);
	// After a failure or a stop no more frames need come, so waiting for thirty would not end.
	while (!failure && !stopped && streams.length > 0 && frames.length < 30)
		await new Promise((next) => setTimeout(next, 20));
	if (pullsOut) {
		const { mediaDevices } = navigator;
		const { getUserMedia, enumerateDevices } = mediaDevices;
		const heard = async () => {
			const { length } = frames;
			while (frames.length < length + 30) await new Promise((next) => setTimeout(next, 20));
		};
		// First the device disappears: none is listed, and opening one fails. When two messages
		// have come it is back, and thirty more frames prove that recording goes on.
		mediaDevices.enumerateDevices = async () => [];
		mediaDevices.getUserMedia = () => Promise.reject(new DOMException("Unplugged", "NotFoundError"));
		mediaDevices.dispatchEvent(new Event("devicechange"));
		while (told.length < 2) await new Promise((next) => setTimeout(next, 20));
		Object.assign(mediaDevices, { getUserMedia, enumerateDevices });
		mediaDevices.dispatchEvent(new Event("devicechange"));
		await heard();
		// Then the track itself ends. Stopping a track by script fires no ended event, so one is
		// sent by hand.
		const [track] = streams.at(-1)?.getAudioTracks() ?? [];
		track?.stop();
		track?.dispatchEvent(new Event("ended"));
		// The first stream, the one after the device came back and the one after the ended track
		// make three. Failed attempts aren't counted, as only an opened stream is added.
		while (streams.length < 3) await new Promise((next) => setTimeout(next, 20));
		await heard();
	}
	const token = stopped || failure ? await capture.discard() : await capture.stop();
	await stopped;
	// One live track in any stream opened on the way means that a microphone was left on.
	const isMicrophoneOpen = streams.some((stream) =>
		stream.getTracks().some((track) => track.readyState === "live"),
	);
	return { failure, token: token ?? null, calls: calls.join(" "), told, frames, isMicrophoneOpen };
}
Object.assign(window, { dictate, recordSession });
