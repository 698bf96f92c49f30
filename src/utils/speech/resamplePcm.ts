/** Samples of the sound that each new one is made of. */
const REACH = 8;

/** Turns 16-bit mono sound that comes frame by frame into another rate, upwards. It runs half a millisecond behind. */
export function createResampler(from: number, to: number): (pcm: Uint8Array) => Uint8Array {
	const step = from / to;
	let held = new Int16Array(2 * REACH); // silence before the first sample
	/** Of the next new sample, in `held`. */
	let position = REACH;
	return (pcm) => {
		const samples = new Int16Array(held.length + (pcm.length >> 1));
		samples.set(held);
		const view = new DataView(pcm.buffer, pcm.byteOffset, pcm.byteLength);
		for (let index = held.length; index < samples.length; index++) {
			samples[index] = view.getInt16(2 * (index - held.length), true);
		}
		const made: number[] = [];
		for (; position < samples.length - REACH; position += step) made.push(sampleAt(samples, position));
		const first = Math.floor(position) - REACH;
		held = samples.slice(first);
		position -= first;
		return new Uint8Array(Int16Array.from(made).buffer);
	};
}

/** Between two samples the sound is what a band-limited wave through all of them has there. */
function sampleAt(samples: Int16Array, position: number): number {
	const start = Math.floor(position);
	let sum = 0;
	let weights = 0;
	for (let index = start - REACH + 1; index <= start + REACH; index++) {
		const weight = windowedSinc(position - index);
		sum += weight * samples[index]!;
		weights += weight;
	}
	return Math.max(-32768, Math.min(32767, Math.round(sum / weights)));
}
function windowedSinc(x: number): number {
	if (x === 0) return 1;
	const angle = Math.PI * x;
	return (Math.sin(angle) / angle) * (0.5 + 0.5 * Math.cos(angle / (REACH + 1)));
}
