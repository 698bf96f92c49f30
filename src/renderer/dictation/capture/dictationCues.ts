import { logger } from "#renderer/app/logger.ts";
import { getSettings } from "#renderer/settings/settingsStore.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";

const START_NOTES = [523.25, 659.25];
const STOP_NOTES = [587.33, 440];
/** All in seconds. */
const NOTE = { duration: 0.09, gap: 0.025, attack: 0.015, leadIn: 0.005, tail: 0.01 };
const MAX_GAIN = 0.2;
/** An exponential fall never reaches zero. */
const MIN_GAIN = 0.0001;

/** By then the browser has let go of the output device, but would go on computing silence for as long as the window lives. */
const REST_AFTER_MS = 30_000;

/** One for the life of the window: a new one for each cue would come too late to be heard. */
let held: AudioContext | undefined;
let rest: ReturnType<typeof setTimeout> | undefined;

async function resumeContext(): Promise<AudioContext | null> {
	if (typeof AudioContext === "undefined") return null;
	if (!held || held.state === "closed") held = new AudioContext();
	const context = held;
	clearTimeout(rest);
	rest = setTimeout(() => void context.suspend().catch(() => {}), REST_AFTER_MS);
	await context.resume(); // also one that is just going to rest
	return context.state === "running" ? context : null;
}

async function play(notes: readonly number[]): Promise<void> {
	try {
		if (!getSettings().audioCuesEnabled) return;
		const context = await resumeContext();
		if (!context) return;
		const base = context.currentTime + NOTE.leadIn;
		const played = notes.map((frequency, index) => {
			const start = base + index * (NOTE.duration + NOTE.gap);
			const end = start + NOTE.duration;
			const tone = new OscillatorNode(context, { type: "sine", frequency });
			const volume = new GainNode(context, { gain: MIN_GAIN });
			volume.gain.setValueAtTime(MIN_GAIN, start);
			volume.gain.linearRampToValueAtTime(MAX_GAIN, start + NOTE.attack);
			volume.gain.exponentialRampToValueAtTime(MIN_GAIN, end);
			tone.connect(volume).connect(context.destination);
			tone.start(start);
			tone.stop(end + NOTE.tail);
			return new Promise((resolve) => tone.addEventListener("ended", resolve, { once: true }));
		});
		await Promise.all(played);
	} catch (error) {
		logger.debug("Failed to play dictation cue", { error: errorMessage(error) }, "audio");
	}
}

/** Heard when a capture begins, or has ended. They resolve when they are over, on a busy computer much later, and never fail. */
export const playStartCue = (): Promise<void> => play(START_NOTES);
export const playStopCue = (): Promise<void> => play(STOP_NOTES);
