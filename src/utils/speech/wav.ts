/** Reading and writing WAV files in memory, for both sides. Every reader goes through the same walk over the chunks. */
export const SPEECH_SAMPLE_RATE = 16_000;
/** Loudest sample of a silent clip: about -45 dBFS. */
const SILENT_PEAK = 184;
const HEADER_BYTES = 44;

const viewOf = (bytes: Uint8Array) => new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
const nameAt = (bytes: Uint8Array, at: number) => String.fromCharCode(...bytes.subarray(at, at + 4));

export const isWavFormat = (bytes: Uint8Array): boolean =>
	bytes.length >= 12 && nameAt(bytes, 0) === "RIFF" && nameAt(bytes, 8) === "WAVE";

/** A size that claims more than the file holds, as streaming writers leave it, is cut to what is there. */
function* chunksOf(wav: Uint8Array): Generator<{ name: string; body: Uint8Array }> {
	const view = viewOf(wav);
	for (let at = 12; at + 8 <= wav.length; ) {
		const size = view.getUint32(at + 4, true);
		yield { name: nameAt(wav, at), body: wav.subarray(at + 8, at + 8 + size) };
		at += 8 + size + (size % 2);
	}
}

interface WavFormat {
	isPcm: boolean;
	channels: number;
	sampleRate: number;
	byteRate: number;
	bits: number;
}
function readFormat(body: Uint8Array): WavFormat | null {
	if (body.length < 16) return null;
	const view = viewOf(body);
	const format = {
		isPcm: view.getUint16(0, true) === 1,
		channels: view.getUint16(2, true),
		sampleRate: view.getUint32(4, true),
		bits: view.getUint16(14, true),
	};
	const computedRate = Math.floor((format.sampleRate * format.channels * format.bits) / 8);
	return { ...format, byteRate: view.getUint32(8, true) || computedRate };
}

/** The samples, and the format where it stands before them. */
function readWav(wav: Uint8Array): { format: WavFormat | null; data: Uint8Array } | null {
	if (!isWavFormat(wav)) return null;
	let format: WavFormat | null = null;
	for (const { name, body } of chunksOf(wav)) {
		if (name === "fmt ") format = readFormat(body);
		if (name === "data") return { format, data: body };
	}
	return null;
}

/** The 16-bit samples of a recording in the form that speech engines take (16 kHz, mono); null for any other. */
export function readSpeechPcm(wav: Uint8Array): Uint8Array | null {
	const { format, data } = readWav(wav) ?? {};
	const isSpeech =
		format?.isPcm && format.channels === 1 && format.sampleRate === SPEECH_SAMPLE_RATE && format.bits === 16;
	return isSpeech && data ? data : null;
}

/** Whatever can't be read counts as sound. */
export function isSilentWav(wav: Uint8Array): boolean {
	const { format, data } = (wav.length >= HEADER_BYTES && readWav(wav)) || {};
	if (format?.bits !== 16 || !data) return false;
	const view = viewOf(data);
	for (let at = 0; at + 2 <= data.length; at += 2) {
		if (Math.abs(view.getInt16(at, true)) >= SILENT_PEAK) return false;
	}
	return true;
}

/** Seconds of sound, null for anything that isn't a readable WAV. */
export function wavDurationSeconds(wav: Uint8Array | null | undefined): number | null {
	if (!wav || !isWavFormat(wav)) return null;
	let byteRate = 0;
	let dataBytes = 0;
	for (const { name, body } of chunksOf(wav)) {
		if (name === "fmt ") byteRate = readFormat(body)?.byteRate ?? 0;
		if (name === "data") dataBytes = body.length;
		if (body.length === 0 || (byteRate && dataBytes)) break;
	}
	return byteRate > 0 && dataBytes > 0 ? dataBytes / byteRate : null;
}

/** Samples between -1 and 1. */
export function wavToFloat32Samples(wav: Uint8Array): Float32Array {
	if (!isWavFormat(wav)) throw new Error("Buffer is not a valid WAV file");
	const { format, data } = readWav(wav) ?? {};
	if (!data) throw new Error("WAV data chunk not found");
	const view = viewOf(data);
	switch (format?.bits ?? 16) {
		case 8:
			return Float32Array.from(data, (value) => (value - 128) / 128);
		case 16:
			return new Float32Array(data.length >> 1).map((_, index) => view.getInt16(index * 2, true) / 32_768);
		default:
			throw new Error(`Unsupported WAV sample format: ${format?.bits} bits`);
	}
}

export function computeFloat32RMS(samples: Float32Array): number {
	if (samples.length === 0) return 0;
	return Math.sqrt(samples.reduce((sum, sample) => sum + sample * sample, 0) / samples.length);
}

/** What stands before so many bytes of 16-bit samples. */
export function wavHeader(pcmBytes: number, sampleRate = SPEECH_SAMPLE_RATE, channels = 1): Uint8Array {
	const header = new Uint8Array(HEADER_BYTES);
	const view = viewOf(header);
	const write = (at: number, name: string) => header.set(new TextEncoder().encode(name), at);
	write(0, "RIFF");
	view.setUint32(4, 36 + pcmBytes, true);
	write(8, "WAVEfmt ");
	view.setUint32(16, 16, true);
	view.setUint16(20, 1, true);
	view.setUint16(22, channels, true);
	view.setUint32(24, sampleRate, true);
	view.setUint32(28, sampleRate * channels * 2, true);
	view.setUint16(32, channels * 2, true);
	view.setUint16(34, 16, true);
	write(36, "data");
	view.setUint32(40, pcmBytes, true);
	return header;
}
export function pcm16ToWav(pcm: Uint8Array, sampleRate = SPEECH_SAMPLE_RATE, channels = 1): Uint8Array {
	const wav = new Uint8Array(HEADER_BYTES + pcm.length);
	wav.set(wavHeader(pcm.length, sampleRate, channels));
	wav.set(pcm, HEADER_BYTES);
	return wav;
}
