import { FRAME_SECONDS } from "./echoedFrames.ts";

const FURTHEST_FRAMES = 0.5 / FRAME_SECONDS;
/** Of two loudnesses that have nothing to do with each other less is left. */
const LIKENESS = 0.4;

/**
 * How many frames after the computer's sound its echo stands in the microphone's track; less than 0 when that has begun
 * late. From the loudness of the same frames of both sides. Null: no echo is found.
 */
export function findEchoDelay(mic: Float32Array, system: Float32Array): number | null {
	let best = { likeness: LIKENESS, delay: null as number | null };
	for (let delay = -FURTHEST_FRAMES; delay <= FURTHEST_FRAMES; delay++) {
		const likeness = likenessOf(mic, system, delay);
		if (likeness > best.likeness) best = { likeness, delay };
	}
	return best.delay;
}

/** Their correlation, 1 at most. */
function likenessOf(mic: Float32Array, system: Float32Array, delay: number): number {
	const from = Math.max(0, delay);
	const to = Math.min(mic.length, system.length + delay);
	const count = to - from;
	let [a, b, aa, bb, ab] = [0, 0, 0, 0, 0];
	for (let frame = from; frame < to; frame++) {
		const heard = mic[frame]!;
		const played = system[frame - delay]!;
		a += heard;
		b += played;
		aa += heard * heard;
		bb += played * played;
		ab += heard * played;
	}
	const spread = Math.sqrt((aa - (a * a) / count) * (bb - (b * b) / count));
	return spread > 0 ? (ab - (a * b) / count) / spread : 0;
}
