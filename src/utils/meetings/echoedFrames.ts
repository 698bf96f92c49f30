/** How loud each frame is, from 0 to 1. */
export interface EchoLevels {
	/** As recorded. */
	mic: Float32Array;
	/** Without what could be recognised as the loudspeakers' sound. */
	cleaned: Float32Array;
	/** In the moment in which the microphone would hear it. */
	system: Float32Array;
}

/** 20 ms each. */
export const FRAME_SECONDS = 0.02;
const PAUSE_FRAMES = 0.3 / FRAME_SECONDS;
/** In a noisy room no pause would ever part the user's words from an echo. */
const LONGEST_STRETCH_FRAMES = 5 / FRAME_SECONDS;
/** How long the computer's sound is still heard in a room. */
const LOOKBACK_FRAMES = 0.5 / FRAME_SECONDS;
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
 * One of `KEEP` for each frame. A recogniser still reads most words out of what is left of an echo, so that whole
 * stretches between two pauses go. Cleaning harms the user's voice a little, and more where there is nothing to clean.
 * In doubt an echo stays rather than that words go.
 */
export function judgeEcho({ mic, cleaned, system }: EchoLevels): Uint8Array {
	const verdicts = new Uint8Array(mic.length);
	const hasSpoken = spokenWithin(system, LOOKBACK_FRAMES);
	const judge = (start: number, end: number) => {
		let [before, after, spoken, loud, kept] = [0, 0, 0, 0, 0];
		for (let frame = start; frame < end; frame++) {
			const [recorded, left] = [mic[frame]! ** 2, cleaned[frame]! ** 2];
			before += recorded;
			after += left;
			if (hasSpoken[frame]) spoken += recorded;
			if (mic[frame]! < QUIET_RMS) continue;
			loud++;
			if (left > ECHO_SHARE * recorded) kept++;
		}
		if (spoken * 2 < before || kept > UNTOUCHED_SHARE * loud || after > before) return;
		const isEcho = after < ECHO_SHARE * before && kept <= USER_SHARE * loud;
		verdicts.fill(isEcho ? KEEP.nothing : KEEP.cleaned, start, end);
	};
	let start = 0;
	let quiet = 0;
	for (let frame = 0; frame < mic.length; frame++) {
		quiet = mic[frame]! < QUIET_RMS ? quiet + 1 : 0;
		if (quiet < PAUSE_FRAMES && frame - start < LONGEST_STRETCH_FRAMES) continue;
		judge(start, frame + 1);
		start = frame + 1;
	}
	judge(start, mic.length);
	return verdicts;
}

function spokenWithin(levels: Float32Array, frames: number): Uint8Array {
	const hasSpoken = new Uint8Array(levels.length);
	let left = 0;
	for (let frame = 0; frame < levels.length; frame++) {
		left = levels[frame]! >= SPEAKING_RMS ? frames + 1 : left - 1;
		if (left > 0) hasSpoken[frame] = 1;
	}
	return hasSpoken;
}
