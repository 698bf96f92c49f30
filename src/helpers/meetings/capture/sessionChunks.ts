import { open } from "node:fs/promises";
import { setImmediate as nextTurn } from "node:timers/promises";
import type { ChunkAnswer } from "#helpers/speech/transcribeBatchChunk.ts";
import type { CaptureSource } from "#types/transcript.ts";
import { isSilentPcm16Buffer } from "#utils/dictation/localSpeechGate.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { BYTES_PER_SECOND } from "#utils/meetings/missingSilence.ts";
import { findQuietOffsetSeconds } from "#utils/meetings/quietMoment.ts";
import { NO_SPEECH_CODE } from "#utils/speech/normalizeSttResult.ts";
import { Pcm24kTo16kResampler } from "#utils/speech/pcmResampler.ts";
import { pcm16ToWav } from "#utils/speech/wav.ts";

/** Whisper hears no more at once. */
export const MAX_WHISPER_CHUNK_SECONDS = 30;
/** Engines answer nothing on less. */
const SHORTEST_BYTES = BYTES_PER_SECOND / 4;
/** So far back a pause is looked for, so that no word is cut in two. */
const CUT_SEARCH_SECONDS = 3;
/** So late a service may say that somebody speaks. */
const LATE_SECONDS = 1;
const EDGE_SECONDS = 0.04;
/** Before some consonants a word is silent, too, but never for so long. */
const PAUSE_SECONDS = 0.2;

/** A part of one side of a recording, in bytes. */
export interface TrackPart {
	source: CaptureSource;
	path: string;
	start: number;
	end: number;
}

/** Where in a track a moment is. */
export const byteAt = (seconds: number): number => Math.floor((seconds * BYTES_PER_SECOND) / 2) * 2;

/** What would begin in the middle of a word does so in the pause before. */
export async function cutPart({ start: from, end: to, ...track }: TrackPart, seconds: number) {
	const length = byteAt(seconds);
	const search = byteAt(Math.min(CUT_SEARCH_SECONDS, seconds / 2));
	const parts: TrackPart[] = [];
	if (from >= to) return parts;
	const before = (back: number) => ({ ...track, start: Math.max(0, from - byteAt(back)), end: from });
	const isBetweenWords =
		from === 0 || findQuietOffsetSeconds([await readPart(before(EDGE_SECONDS))]) !== null;
	for (let start = isBetweenWords ? from : await findPause(before(LATE_SECONDS)); start < to; ) {
		let end = Math.min(to, start + length);
		if (end < to) end = await findPause({ ...track, start: end - search, end });
		parts.push({ ...track, start, end });
		start = end;
	}
	return parts;
}
/** The last one, else the end. */
async function findPause(part: Omit<TrackPart, "source">): Promise<number> {
	const sound = [await readPart(part)];
	const quiet =
		findQuietOffsetSeconds(sound, { frameSeconds: PAUSE_SECONDS }) ?? findQuietOffsetSeconds(sound);
	return quiet === null ? part.end : part.start + byteAt(quiet);
}

export const NOTHING_TO_HEAR = { success: false, code: NO_SPEECH_CODE, message: "" } as const;
/** Where there is nothing to hear, the engine isn't asked. */
export async function hearPart(
	part: TrackPart,
	ask: (wav: Uint8Array) => Promise<ChunkAnswer>,
): Promise<ChunkAnswer> {
	if (part.end - part.start < SHORTEST_BYTES) return NOTHING_TO_HEAR;
	const wav = await toSpeechWav(await readPart(part));
	if (!wav) return NOTHING_TO_HEAR;
	try {
		return await ask(wav);
	} catch (error) {
		return { success: false, message: errorMessage(error) };
	}
}

/** A second at a time, so that nobody else has to wait. Null: there is nothing to hear. */
export async function toSpeechWav(pcm: Uint8Array): Promise<Uint8Array | null> {
	const pieces: Uint8Array[] = [];
	for (let start = 0; start < pcm.length; start += BYTES_PER_SECOND)
		pieces.push(pcm.subarray(start, start + BYTES_PER_SECOND));
	if (!(await hasSound(pieces))) return null;
	const resampler = new Pcm24kTo16kResampler();
	const made: Uint8Array[] = [];
	for (const piece of pieces) {
		made.push(resampler.process(piece));
		await nextTurn();
	}
	return pcm16ToWav(Buffer.concat(made));
}
async function hasSound(pieces: readonly Uint8Array[]): Promise<boolean> {
	for (const piece of pieces) {
		if (!isSilentPcm16Buffer(piece)) return true;
		await nextTurn();
	}
	return false;
}

/** As much of it as there is. */
export async function readPart({ path, start, end }: Omit<TrackPart, "source">): Promise<Uint8Array> {
	const part = Buffer.alloc(end - start);
	const file = await open(path);
	try {
		const { bytesRead } = await file.read(part, 0, part.length, start);
		return part.subarray(0, bytesRead);
	} finally {
		await file.close();
	}
}
