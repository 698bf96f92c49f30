import { MIC_BLEED_LOOKBACK_MS } from "./micGate.ts";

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
/** Of the microphone's energy. What is left of the user is nearly all, of an echo far less. */
const ECHO_SHARE = 0.5;
/** Of its loud frames, those that kept their energy. In an echo few do, while the user speaks over it many. */
const USER_SHARE = 0.25;
const UNTOUCHED_SHARE = 0.9;

/** What becomes of a frame of the microphone. */
export const KEEP = { recorded: 0, cleaned: 1, nothing: 2 };

/**
 * One of `KEEP` for each frame; null when there is no echo. A recogniser still reads most words out of what is left of
 * one, so that whole stretches between two pauses go. Cleaning harms the user's voice a little, and much where there is
 * nothing to clean. In doubt an echo stays rather than that words go.
 */
export function judgeEcho({ mic, cleaned, system }: EchoLevels): Uint8Array | null {
	const verdicts = new Uint8Array(mic.rms.length);
	const hasSpoken = spokenWithin(system.rms, LOOKBACK_FRAMES);
	let isFound = false;
	const judge = (start: number, end: number) => {
		let [before, after, spoken, loud, kept] = [0, 0, 0, 0, 0];
		for (let frame = start; frame < end; frame++) {
			const [recorded, left] = [mic.rms[frame]! ** 2, cleaned.rms[frame]! ** 2];
			before += recorded;
			after += left;
			if (hasSpoken[frame]) spoken += recorded;
			if (mic.rms[frame]! < QUIET_RMS) continue;
			loud++;
			if (left > ECHO_SHARE * recorded) kept++;
		}
		if (spoken * 2 < before || kept > UNTOUCHED_SHARE * loud || after > before) return;
		const isLost = after < ECHO_SHARE * before;
		if (isLost) isFound = true;
		verdicts.fill(isLost && kept <= USER_SHARE * loud ? KEEP.nothing : KEEP.cleaned, start, end);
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
	return isFound ? verdicts : null;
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
