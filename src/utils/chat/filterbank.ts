/**
 * Turns samples into a flat table of band energies. Each frame is cut out, weighted by the window
 * and transformed to a power spectrum, which the triangular filters then sum into bands. The
 * filters depend on constants alone, so they are built at the first call and shared by later ones.
 */
const SAMPLE_RATE = 16_000;
const FRAME_LENGTH = 400;
/**
 * Frames of 25 ms start every 10 ms, so neighbours share 240 samples.
 */
const FRAME_SHIFT = 160;
/**
 * Must be a power of two, since the transform doubles its length at each pass, and no shorter than
 * a frame.
 */
const FFT_SIZE = 512;
/**
 * The spectrum of real samples is mirrored, so 257 of the 512 values say everything.
 */
const BINS = FFT_SIZE / 2 + 1;
export const FILTERBANK_BANDS = 80;
const LOWEST_HZ = 20;
/**
 * Keeps the logarithm of an empty band finite.
 */
const SILENCE = 1e-10;

const toMel = (hz: number): number => 1127 * Math.log(1 + hz / 700);
const toHz = (mel: number): number => 700 * (Math.exp(mel / 1127) - 1);

const window = Float64Array.from(
	{ length: FRAME_LENGTH },
	(_, at) => 0.54 - 0.46 * Math.cos((2 * Math.PI * at) / (FRAME_LENGTH - 1)),
);
let filters: Float64Array[] | undefined;

/** Speech as voice models read it: the logarithmic energy of 80 bands, for each hundredth of a second. */
export function computeFbank(samples: Float32Array): { frames: number; features: Float32Array } {
	// An incomplete frame at the end is dropped; input shorter than one frame gives none.
	const frames = Math.max(0, Math.floor((samples.length - FRAME_LENGTH) / FRAME_SHIFT) + 1);
	const features = new Float32Array(frames * FILTERBANK_BANDS);
	filters ??= buildFilters();
	for (let frame = 0; frame < frames; frame++) {
		const power = powerSpectrum(samples.subarray(frame * FRAME_SHIFT, frame * FRAME_SHIFT + FRAME_LENGTH));
		for (const [band, weights] of filters.entries()) {
			let energy = 0;
			for (let bin = 0; bin < BINS; bin++) energy += (weights[bin] ?? 0) * (power[bin] ?? 0);
			features[frame * FILTERBANK_BANDS + band] = Math.log(Math.max(energy, SILENCE));
		}
	}
	return { frames, features };
}

/** Triangles of equal width to the ear. */
function buildFilters(): Float64Array[] {
	const [lowest, highest] = [toMel(LOWEST_HZ), toMel(SAMPLE_RATE / 2)];
	// Each triangle takes three neighbouring points, so 80 bands need 82.
	const points = Array.from({ length: FILTERBANK_BANDS + 2 }, (_, at) => {
		const hz = toHz(lowest + ((highest - lowest) * at) / (FILTERBANK_BANDS + 1));
		return Math.floor(((FFT_SIZE + 1) * hz) / SAMPLE_RATE); // 513: as the models were trained
	});
	return Array.from({ length: FILTERBANK_BANDS }, (_, band) => {
		const [left = 0, centre = 0, right = 0] = points.slice(band, band + 3);
		return Float64Array.from({ length: BINS }, (_, bin) => {
			// Low points can fall on the same bin: about 65.7 and 89.6 Hz both give 2. Without the
			// check that would divide by zero.
			if (bin >= left && bin <= centre) return centre > left ? (bin - left) / (centre - left) : 0;
			return bin > centre && bin <= right ? (right - bin) / (right - centre) : 0;
		});
	});
}

/** By the fast Fourier transform, in place. */
function powerSpectrum(frame: Float32Array): Float64Array {
	const [real, imaginary] = [new Float64Array(FFT_SIZE), new Float64Array(FFT_SIZE)];
	const bits = Math.log2(FFT_SIZE);
	// Samples go to bit-reversed places, so that the passes below can work in place and end in
	// natural order. Places beyond the frame's 400 samples stay zero.
	for (const [at, sample] of frame.entries()) real[reverseBits(at, bits)] = sample * (window[at] ?? 0);
	for (let length = 2; length <= FFT_SIZE; length *= 2) {
		const half = length / 2;
		for (let at = 0; at < half; at++) {
			const angle = (-2 * Math.PI * at) / length;
			const [cosine, sine] = [Math.cos(angle), Math.sin(angle)];
			for (let low = at; low < FFT_SIZE; low += length) {
				const high = low + half;
				// All four are read before either place is overwritten.
				const [a = 0, b = 0, c = 0, d = 0] = [real[low], imaginary[low], real[high], imaginary[high]];
				const [turnedReal, turnedImaginary] = [c * cosine - d * sine, c * sine + d * cosine];
				real[low] = a + turnedReal;
				imaginary[low] = b + turnedImaginary;
				real[high] = a - turnedReal;
				imaginary[high] = b - turnedImaginary;
			}
		}
	}
	return Float64Array.from({ length: BINS }, (_, bin) => (real[bin] ?? 0) ** 2 + (imaginary[bin] ?? 0) ** 2);
}

function reverseBits(value: number, bits: number): number {
	let reversed = 0;
	// With 9 bits, 1 becomes 256 and 3 becomes 384.
	for (let bit = 0; bit < bits; bit++) reversed |= ((value >> bit) & 1) << (bits - 1 - bit);
	return reversed;
}
