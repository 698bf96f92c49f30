import { bytesOf, samplesOf } from "./pcmSamples.ts";

/** The average of all sides. Where one has ended, the others go on at their full level. */
export function mixPcm16(sides: readonly (Uint8Array | null | undefined)[]): Uint8Array {
	const given = sides.filter((side) => side != null);
	if (given.length === 1) return given[0]!.slice();
	const tracks = given.map(samplesOf);
	const mixed = new Int16Array(Math.max(0, ...tracks.map((track) => track.length)));
	for (let index = 0; index < mixed.length; index++) {
		let sum = 0;
		let count = 0;
		for (const track of tracks) {
			if (index >= track.length) continue;
			sum += track[index]!;
			count++;
		}
		mixed[index] = Math.round(sum / count);
	}
	return bytesOf(mixed);
}
