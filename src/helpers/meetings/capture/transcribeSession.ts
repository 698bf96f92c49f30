import { open } from "node:fs/promises";
import { setImmediate as nextTurn } from "node:timers/promises";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import { i18nMain } from "#helpers/app/i18nMain.ts";
import type { ChunkAnswer } from "#helpers/speech/transcribeBatchChunk.ts";
import type { BatchSegment } from "#types/meetings.ts";
import type { CaptureSource } from "#types/transcript.ts";
import { isSilentPcm16Buffer } from "#utils/dictation/localSpeechGate.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import type { Log } from "#utils/lib/log.ts";
import { BYTES_PER_SECOND } from "#utils/meetings/missingSilence.ts";
import { findQuietOffsetSeconds } from "#utils/meetings/quietMoment.ts";
import { NO_SPEECH_CODE } from "#utils/speech/normalizeSttResult.ts";
import { Pcm24kTo16kResampler } from "#utils/speech/pcmResampler.ts";
import { pcm16ToWav } from "#utils/speech/wav.ts";
import { mergeBatchSegments, segmentsFromChunk } from "#utils/transcript/batchSegmentMerge.ts";

/** Engines answer nothing on less. */
const SHORTEST_BYTES = BYTES_PER_SECOND / 4;
/** So far back a pause is looked for, so that no word is cut in two. */
const CUT_SEARCH_SECONDS = 3;
const scope = "batch-recording";

export interface RecordedTrack {
	source: CaptureSource;
	path: string;
	bytes: number;
}
export interface SessionWork {
	/** Of both tracks. */
	startedAt: number;
	chunkSeconds: number;
	/** What the engine takes at once; missing: everything. */
	maxChunkSeconds?: number;
	transcribeChunk(
		wav: Uint8Array,
		chunk: { source: CaptureSource; chunkIndex: number },
	): Promise<ChunkAnswer>;
	onProgress?(completed: number, total: number): void;
	/** What is left is neither sent nor counted. */
	signal?: Pick<AbortSignal, "aborted">;
	log?: Pick<Log, "debug" | "warn">;
}
export interface SessionTranscript {
	segments: BatchSegment[];
	chunkErrors: string[];
}
interface Chunk extends Pick<RecordedTrack, "source" | "path"> {
	index: number;
	start: number;
	end: number;
}

/** Both sides of a recording as lines in the order in which they were spoken. Only the piece in flight is in memory. */
export async function transcribeSession(
	tracks: readonly RecordedTrack[],
	work: SessionWork,
): Promise<SessionTranscript> {
	const { chunkSeconds, maxChunkSeconds = chunkSeconds, onProgress, signal, log = debugLogger } = work;
	const seconds = Math.max(1, Math.min(chunkSeconds, maxChunkSeconds || chunkSeconds));
	const chunks: Chunk[] = [];
	for (const track of tracks) chunks.push(...(await cutTrack(track, seconds)));

	const segments: BatchSegment[] = [];
	let completed = 0;
	const pass = async (left: readonly Chunk[], isLast: boolean) => {
		const failed: { chunk: Chunk; reason: string }[] = [];
		for (const chunk of left) {
			if (signal?.aborted) break;
			const answer = await hear(chunk, work);
			if (answer.success) {
				const chunkStartSeconds = chunk.start / BYTES_PER_SECOND;
				const place = { source: chunk.source, startedAtMs: work.startedAt, chunkStartSeconds };
				segments.push(...segmentsFromChunk(answer, place));
			} else if (answer.code !== NO_SPEECH_CODE) {
				const { source, index: chunkIndex } = chunk;
				const { message: reason, code = null } = answer;
				log.warn("Batch chunk transcription failed", { source, chunkIndex, reason, code }, scope);
				failed.push({ chunk, reason });
				if (!isLast) continue;
			}
			onProgress?.(++completed, chunks.length);
		}
		return failed;
	};
	const failed = await pass(chunks, false);
	const lost = await pass(
		failed.map(({ chunk }) => chunk),
		true,
	);
	if (segments.length > 0)
		segments.push(
			...gapsOf(
				lost.map(({ chunk }) => chunk),
				work.startedAt,
			),
		);
	return {
		segments: mergeBatchSegments(segments),
		chunkErrors: lost.map(({ chunk, reason }) => `${chunk.source} chunk ${chunk.index + 1}: ${reason}`),
	};
}

/** Neighbours that are lost leave one line. */
const gapsOf = (lost: readonly Chunk[], startedAt: number): BatchSegment[] =>
	lost
		.filter(({ source, start }) => !lost.some((other) => other.source === source && other.end === start))
		.map(({ source, start }) => ({
			text: i18nMain.t("transcript.gap.notTranscribed"),
			source,
			timestamp: Math.round(startedAt + (start / BYTES_PER_SECOND) * 1000),
			approximate: true,
		}));

async function cutTrack({ source, path, bytes }: RecordedTrack, seconds: number): Promise<Chunk[]> {
	const length = Math.floor((seconds * BYTES_PER_SECOND) / 2) * 2;
	const search = Math.min(CUT_SEARCH_SECONDS, seconds / 2);
	const chunks: Chunk[] = [];
	for (let start = 0; start < bytes; ) {
		let end = Math.min(bytes, start + length);
		if (end < bytes) {
			const from = end - Math.floor((search * BYTES_PER_SECOND) / 2) * 2;
			const quiet = findQuietOffsetSeconds([await readPart(path, from, end)]);
			if (quiet !== null) end = from + Math.round((quiet * BYTES_PER_SECOND) / 2) * 2;
		}
		chunks.push({ source, path, index: chunks.length, start, end });
		start = end;
	}
	return chunks;
}

async function hear(chunk: Chunk, { transcribeChunk }: SessionWork): Promise<ChunkAnswer> {
	const silence = { success: false, code: NO_SPEECH_CODE, message: "" } as const;
	const { source, index: chunkIndex, path, start, end } = chunk;
	if (end - start < SHORTEST_BYTES) return silence;
	const wav = await toSpeechWav(await readPart(path, start, end));
	if (!wav) return silence;
	try {
		return await transcribeChunk(wav, { source, chunkIndex });
	} catch (error) {
		return { success: false, message: errorMessage(error) };
	}
}

/** A second at a time, so that nobody else has to wait. Null: there is nothing to hear. */
async function toSpeechWav(pcm: Uint8Array): Promise<Uint8Array | null> {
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

async function readPart(path: string, start: number, end: number): Promise<Uint8Array> {
	const part = Buffer.alloc(end - start);
	const file = await open(path);
	try {
		const { bytesRead } = await file.read(part, 0, part.length, start);
		return part.subarray(0, bytesRead);
	} finally {
		await file.close();
	}
}
