/** The 16-bit samples of raw sound, in place where they lie evenly. A last odd byte is no sample. */
export function samplesOf(pcm: Uint8Array): Int16Array {
	const count = pcm.byteLength >> 1;
	if (pcm.byteOffset % 2 === 0) return new Int16Array(pcm.buffer, pcm.byteOffset, count);
	return new Int16Array(pcm.slice(0, 2 * count).buffer);
}
export const bytesOf = (samples: Int16Array): Uint8Array =>
	new Uint8Array(samples.buffer, samples.byteOffset, samples.byteLength);

export const clampToInt16 = (value: number): number => Math.max(-32_768, Math.min(32_767, Math.round(value)));
