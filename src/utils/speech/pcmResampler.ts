import { bytesOf, clampToInt16, samplesOf } from "./pcmSamples.ts";
import { SPEECH_SAMPLE_RATE } from "./wav.ts";

/** How conversations are recorded: mono, 16 bits a sample. */
export const CAPTURE_SAMPLE_RATE = 24_000;
const STEP = CAPTURE_SAMPLE_RATE / SPEECH_SAMPLE_RATE;

/** A Blackman-windowed low-pass that leaves steady sound as loud as it was. */
export function buildLowpassKernel(sampleRate: number, cutoffHz: number, taps: number): Float64Array {
	const length = taps % 2 === 1 ? taps : taps + 1;
	const middle = (length - 1) / 2;
	const angle = (2 * Math.PI * cutoffHz) / sampleRate;
	const kernel = new Float64Array(length).map((_, index) => {
		const x = index - middle;
		const turn = (2 * Math.PI * index) / (length - 1);
		const window = 0.42 - 0.5 * Math.cos(turn) + 0.08 * Math.cos(2 * turn);
		return (x === 0 ? angle : Math.sin(angle * x) / x) * window;
	});
	const sum = kernel.reduce((total, value) => total + value, 0);
	return kernel.map((value) => value / sum);
}
/** What engines can't hear above 8 kHz would come back as noise among the words. */
const ANTI_ALIAS_KERNEL = buildLowpassKernel(CAPTURE_SAMPLE_RATE, 7600, 129);

/** From 24 to 16 kHz. Sound that comes in pieces of whole samples gives the same bytes as all of it at once. */
export class Pcm24kTo16kResampler {
	private history: Float64Array;
	/** The last filtered value of the piece before. */
	private previous = 0;
	/** Of the next new sample: 0 is `previous`, 1 the piece's first filtered value. */
	private position = 1;

	constructor(private readonly kernel: Float64Array = ANTI_ALIAS_KERNEL) {
		this.history = new Float64Array(kernel.length - 1);
	}

	process(pcm: Uint8Array): Uint8Array {
		const samples = samplesOf(pcm);
		const count = samples.length;
		if (count === 0) return new Uint8Array();
		const filtered = this._filter(samples);
		const made = new Int16Array(Math.max(0, Math.ceil((count - this.position) / STEP)));
		for (let index = 0; index < made.length; index++) {
			const before = Math.floor(this.position);
			const value = filtered[before]!;
			made[index] = clampToInt16(value + (this.position - before) * (filtered[before + 1]! - value));
			this.position += STEP;
		}
		this.previous = filtered[count]!;
		this.position -= count;
		return bytesOf(made);
	}

	/** Begins with the last value of the piece before. */
	private _filter(samples: Int16Array): Float64Array {
		const { kernel, history } = this;
		const padded = new Float64Array(history.length + samples.length);
		padded.set(history);
		padded.set(samples, history.length);
		const filtered = new Float64Array(samples.length + 1);
		filtered[0] = this.previous;
		for (let index = 0; index < samples.length; index++) {
			let sum = 0;
			for (let tap = 0; tap < kernel.length; tap++) sum += kernel[tap]! * padded[index + tap]!;
			filtered[index + 1] = sum;
		}
		this.history = padded.slice(samples.length);
		return filtered;
	}
}

export const downsample24kTo16k = (pcm: Uint8Array): Uint8Array => new Pcm24kTo16kResampler().process(pcm);
