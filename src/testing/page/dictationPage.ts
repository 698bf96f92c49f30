import { AudioManager } from "#renderer/dictation/capture/audioManager.ts";
import { getSettings } from "#renderer/settings/settingsStore.ts";

/** A steady sound instead of the microphone's, as loud as wanted: 1 is the loudest possible. */
function openTone(rms: number): MediaStream {
	const context = new AudioContext();
	const tone = new OscillatorNode(context, { frequency: 440 });
	const output = new MediaStreamAudioDestinationNode(context, { channelCount: 2 });
	tone.connect(new GainNode(context, { gain: rms * Math.SQRT2 })).connect(output);
	tone.start();
	return output.stream;
}

/** Dictates for somewhat more than a second, and answers what became of it. */
async function dictate(rms?: number) {
	const { mediaDevices } = navigator;
	const openMicrophone = mediaDevices.getUserMedia;
	if (rms !== undefined) mediaDevices.getUserMedia = async () => openTone(rms);
	let heard = new Uint8Array();
	const transcribeLocalWhisper = async (audio: Uint8Array) => {
		heard = new Uint8Array(audio);
		return { success: true, text: "Heard." };
	};
	const settings = () => ({ ...getSettings(), dataRetentionEnabled: false }); // there is no store here
	const audio = new AudioManager({ transcribeLocalWhisper }, settings);
	const ended = new Promise<string>((resolve) => {
		audio.setCallbacks({
			onError: ({ code, title }) => resolve(code ?? title),
			onTranscriptionComplete: async ({ text }) => resolve(text),
		});
	});
	await audio.startRecording();
	mediaDevices.getUserMedia = openMicrophone;
	const capture = audio.current;
	while ((capture?.gate?.windowCount ?? 0) < 30) await new Promise((next) => setTimeout(next, 20));
	audio.stopRecording();
	Object.assign(window, { lastCapture: capture && new WeakRef(capture) });
	return { outcome: await ended, container: Array.from(heard.slice(0, 4)), gate: capture?.gate };
}
Object.assign(window, { dictate });
