import { pcm16ToWav, readSpeechPcm, SPEECH_SAMPLE_RATE } from "./wav.ts";

const PIECE_SECONDS = 300;
/** How far from the wanted place a pause is looked for, at most. */
const SEARCH_SECONDS = 15;
const FRAME_SECONDS = 0.2;
const BYTES_PER_SECOND = SPEECH_SAMPLE_RATE * 2;

interface SpeechPiece {
	/** Seconds from the start of the recording. */
	start: number;
	/** Made when it is asked for: hours of sound would lie in memory twice. */
	readonly wav: Uint8Array;
}

/**
 * Cuts a recording that is longer than `longSeconds` at the quietest place near the end of each piece: an engine says
 * nothing until a piece is done, and whoever dictates meanwhile waits for one piece, not for a whole meeting.
 */
export function splitLongSpeech(
	wav: Uint8Array,
	longSeconds: number,
	pieceSeconds = PIECE_SECONDS,
): SpeechPiece[] {
	const pcm = readSpeechPcm(wav);
	if (!pcm || pcm.length <= longSeconds * BYTES_PER_SECOND) return [{ start: 0, wav }];
	const pieces: SpeechPiece[] = [];
	let from = 0;
	while (from < pcm.length) {
		const isLast = pcm.length - from < pieceSeconds * 1.5 * BYTES_PER_SECOND;
		const to = isLast ? pcm.length : findPause(pcm, from, pieceSeconds);
		const piece = pcm.subarray(from, to);
		pieces.push({
			start: from / BYTES_PER_SECOND,
			get wav() {
				return pcm16ToWav(piece);
			},
		});
		from = to;
	}
	return pieces;
}

/** The middle of the quietest moment around a piece's end; the first of equally quiet ones. */
function findPause(pcm: Uint8Array, from: number, pieceSeconds: number): number {
	const near = from + pieceSeconds * BYTES_PER_SECOND;
	const view = new DataView(pcm.buffer, pcm.byteOffset, pcm.byteLength);
	const frame = FRAME_SECONDS * BYTES_PER_SECOND;
	const margin = Math.min(SEARCH_SECONDS, pieceSeconds / 2) * BYTES_PER_SECOND;
	let quietest = { at: near, loudness: Number.POSITIVE_INFINITY };
	for (let at = near - margin; at < near + margin; at += frame) {
		let loudness = 0;
		for (let sample = at; sample < at + frame; sample += 2) loudness += Math.abs(view.getInt16(sample, true));
		if (loudness < quietest.loudness) quietest = { at: at + frame / 2, loudness };
	}
	return quietest.at;
}
