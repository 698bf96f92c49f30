import { isMicGated, MIC_BLEED_LOOKBACK_MS } from "./micGate.ts";

/** Of one side, frame by frame: its loudness and its highest moment, from 0 to 1. */
export interface Levels {
	rms: Float32Array;
	peak: Float32Array;
}
export interface EchoLevels {
	/** As recorded. */
	mic: Levels;
	/** Without what could be recognised as the loudspeakers' sound. */
	cleaned: Levels;
	system: Levels;
}

/** 20 ms each. */
export const FRAME_SECONDS = 0.02;
const PAUSE_FRAMES = 0.3 / FRAME_SECONDS;
/** In a noisy room no pause would ever part the user's words from an echo. */
const LONGEST_STRETCH_FRAMES = 5 / FRAME_SECONDS;
const LOOKBACK_FRAMES = MIC_BLEED_LOOKBACK_MS / 1000 / FRAME_SECONDS;
const QUIET_RMS = 0.003;
const SPEAKING_RMS = 0.004;
/** Of the microphone's energy. What is left of the user alone is nearly all, of an echo alone far less. */
const ECHO_SHARE = 0.5;
const UNTOUCHED_SHARE = 0.9;

/**
 * Which frames of the microphone hold nothing but what the others said: 1 for each of them. A recogniser still reads most words out of what is
 * left of an echo, so that whole stretches between two pauses are judged. In doubt an echo stays rather than that words go.
 */
export function echoedFrames({ mic, cleaned, system }: EchoLevels): Uint8Array {
	const isEchoed = new Uint8Array(mic.rms.length);
	const hasSpoken = spokenWithin(system.rms, LOOKBACK_FRAMES);
	const judge = (start: number, end: number) => {
		let [before, after, loud, spoken] = [0, 0, 0, 0];
		for (let frame = start; frame < end; frame++) {
			before += mic.rms[frame]! ** 2;
			after += cleaned.rms[frame]! ** 2;
			if (mic.rms[frame]! < QUIET_RMS) continue;
			loud++;
			if (hasSpoken[frame]) spoken++;
		}
		if (spoken * 2 < loud || after > UNTOUCHED_SHARE * before) return;
		for (let frame = start; frame < end; frame++) {
			const level = { rms: cleaned.rms[frame]!, peak: cleaned.peak[frame]! };
			const isEcho = after < ECHO_SHARE * before || isMicGated(level, hasSpoken[frame] === 1);
			isEchoed[frame] = isEcho ? 1 : 0;
		}
	};
	let start = 0;
	let quiet = 0;
	for (let frame = 0; frame < mic.rms.length; frame++) {
		quiet = mic.rms[frame]! < QUIET_RMS ? quiet + 1 : 0;
		if (quiet < PAUSE_FRAMES && frame - start < LONGEST_STRETCH_FRAMES) continue;
		judge(start, frame + 1);
		start = frame + 1;
	}
	judge(start, mic.rms.length);
	return isEchoed;
}

function spokenWithin(rms: Float32Array, frames: number): Uint8Array {
	const hasSpoken = new Uint8Array(rms.length);
	let left = 0;
	for (let frame = 0; frame < rms.length; frame++) {
		left = rms[frame]! >= SPEAKING_RMS ? frames + 1 : left - 1;
		if (left > 0) hasSpoken[frame] = 1;
	}
	return hasSpoken;
}
