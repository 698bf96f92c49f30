export const SIGNATURE_BANDS = 14;
export const SIGNATURE_STEPS = 48;

const FLOOR = 0.08;
const SPREAD = 2_654_435_761;
/** Each part of the picture draws its numbers from a range of its own. */
const [ENVELOPES, NOISE] = [100, 500];

const hashOf = (code: string): number => {
	let hash = 0;
	for (let at = 0; at < code.length; at++) hash = (Math.imul(hash, 31) + code.charCodeAt(at)) | 0;
	return hash;
};
const bell = (distance: number, width: number): number => Math.exp(-(distance ** 2) / (2 * width ** 2));

/**
 * A code as a small spectrogram, always the same for the same code: a row for each band, the lowest first, of levels from
 * 0 to 1. Where the sums fall below nothing there is no number, and neither picture nor sound.
 */
export function buildAudioSignature(code: string): number[][] {
	const hash = hashOf(code);
	const unit = (index: number) => (((hash + index * SPREAD) >>> 0) % 10_000) / 10_000;
	const several = <Part>(first: number, make: (part: number) => Part) =>
		Array.from({ length: 3 + Math.floor(3 * unit(first)) }, (_, part) => make(part));

	const blobs = several(0, (part) => ({
		centre: 1 + (SIGNATURE_BANDS - 2) * unit(10 * part + 1),
		width: 0.8 + 2 * unit(10 * part + 2),
		strength: 0.3 + 0.7 * unit(10 * part + 3),
		rate: 0.5 + 3 * unit(10 * part + 4),
		phase: 2 * Math.PI * unit(10 * part + 5),
	}));
	const envelopes = several(ENVELOPES, (part) => ({
		centre: 0.1 + 0.8 * unit(ENVELOPES + 5 * part + 1),
		width: 0.05 + 0.15 * unit(ENVELOPES + 5 * part + 2),
		strength: 0.5 + 0.5 * unit(ENVELOPES + 5 * part + 3),
	}));

	const levelAt = (band: number, step: number): number => {
		const time = step / (SIGNATURE_STEPS - 1);
		const swells = envelopes.map(({ centre, width, strength }) => strength * bell(time - centre, width));
		const loudness = Math.min(
			1,
			swells.reduce((sum, swell) => sum + swell, 0.15),
		);
		let level = FLOOR * unit(SIGNATURE_STEPS * band + step + NOISE);
		for (const { centre, width, strength, rate, phase } of blobs) {
			const wave = 0.4 + 0.6 * Math.sin(2 * Math.PI * rate * time + phase);
			level += strength * bell(band - centre, width) * wave * loudness;
		}
		const tilt = 1 - (0.5 * band) / SIGNATURE_BANDS;
		const fade = Math.min(8 * time, 8 * (1 - time), 1);
		return Math.min(1, level * tilt * fade) ** 0.75;
	};
	return Array.from({ length: SIGNATURE_BANDS }, (_, band) =>
		Array.from({ length: SIGNATURE_STEPS }, (_, step) => levelAt(band, step)),
	);
}
