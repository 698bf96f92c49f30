/*
 * Cuts the tracks of a recording into chunks, has them recognised one after another and merges the
 * answers into lines. A first pass hears all chunks, and a second one tries those that failed once
 * more. Both passes add to the same segments, count and outage. What fails twice is answered as
 * lost, with its reason and its place in time, next to the words that were found.
 */
import { debugLogger } from "#helpers/app/debugLogger.ts";
import { Outage } from "#helpers/speech/outage.ts";
import type { ChunkAnswer } from "#helpers/speech/transcribeBatchChunk.ts";
import type { BatchSegment } from "#types/meetings.ts";
import type { CaptureSource } from "#types/transcript.ts";
import type { Log } from "#utils/lib/log.ts";
import { BYTES_PER_SECOND } from "#utils/meetings/missingSilence.ts";
import { NO_SPEECH_CODE } from "#utils/speech/normalizeSttResult.ts";
import { mergeBatchSegments, segmentsFromChunk } from "#utils/transcript/batchSegmentMerge.ts";
import type { HeardPieces } from "./heardPieces.ts";
import { cutPart, hearPart, NOTHING_TO_HEAR, type TrackPart } from "./sessionChunks.ts";
import type { MissingWords } from "./sessionFiles.ts";

const scope = "batch-recording";

export interface RecordedTrack {
	source: CaptureSource;
	path: string;
	/**
	 * Where hearing ends, counted from the beginning of the file. It is no length: from `start`
	 * 48,000 to `bytes` 480,000 there are 432,000 bytes to hear.
	 */
	bytes: number;
	/** Where it is to be heard from, in bytes. */
	start?: number;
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
	/** Told after each piece that an engine has heard. */
	onProgress?(completed: number, total: number): void;
	/** What needn't be heard again. */
	pieces?: Pick<HeardPieces, "find" | "keep">;
	/** What is left is neither sent nor counted. */
	signal?: Pick<AbortSignal, "aborted">;
	log?: Pick<Log, "debug" | "warn">;
}
export interface SessionTranscript {
	segments: BatchSegment[];
	chunkErrors: string[];
}
interface HeardTracks extends SessionTranscript {
	/** What `chunkErrors` are about. */
	lost: MissingWords[];
	/** There was sound, and the engine knew no word in it. */
	wordless: MissingWords[];
}
interface Chunk extends TrackPart {
	index: number;
}

/** Both sides of a recording as lines in the order in which they were spoken. Only the piece in flight is in memory. */
export async function transcribeSession(
	tracks: readonly RecordedTrack[],
	work: SessionWork,
): Promise<HeardTracks> {
	const { chunkSeconds, maxChunkSeconds = chunkSeconds, onProgress, signal, log = debugLogger } = work;
	// The smaller limit wins: 90 and 30 give 30. A maximum of 0 counts as none and gives 90, and a
	// chunk is never planned shorter than a second.
	const seconds = Math.max(1, Math.min(chunkSeconds, maxChunkSeconds || chunkSeconds));
	const chunks: Chunk[] = [];
	for (const { source, path, bytes, start = 0 } of tracks) {
		const parts = await cutPart({ source, path, start, end: bytes }, seconds);
		// The index begins at 0 for each entry, so a track that comes in several parts repeats its
		// numbers.
		chunks.push(...parts.map((part, index) => ({ ...part, index })));
	}

	const segments: BatchSegment[] = [];
	/** Of chunks whose other words are there. */
	const gaps: string[] = [];
	const wordless: Chunk[] = [];
	let completed = 0;
	const outage = new Outage();
	const pass = async (left: readonly Chunk[], isLast: boolean) => {
		const failed: { chunk: Chunk; reason: string }[] = [];
		for (const chunk of left) {
			// Ends the pass without an error, so the result may be partial. The caller has to look
			// at the signal itself.
			if (signal?.aborted) break;
			const { source, index: chunkIndex } = chunk;
			const hear = () => hearPart(chunk, (wav) => work.transcribeChunk(wav, { source, chunkIndex }));
			const known = work.pieces?.find(chunk);
			let answer = known ?? (await hear());
			// While `mayEnd` answers true the same chunk is heard again, and the later ones wait
			// behind it.
			while (!signal?.aborted && (await outage.mayEnd(answer))) answer = await hear();
			const isNew = !known && answer !== NOTHING_TO_HEAR;
			const isWhole = answer.success ? !answer.incomplete : answer.code === NO_SPEECH_CODE;
			// Speechless chunks are kept too, so another try needn't hear them again. Failed and
			// incomplete answers are not kept, which gives them a new chance.
			if (isNew && isWhole) work.pieces?.keep(chunk, answer);
			if (answer.success) {
				// Counted from the beginning of the track, so times stay right when only a later
				// part is heard.
				const chunkStartSeconds = chunk.start / BYTES_PER_SECOND;
				const place = { source, startedAtMs: work.startedAt, chunkStartSeconds };
				segments.push(...segmentsFromChunk(answer, place));
				if (answer.incomplete) gaps.push(`${source} chunk ${chunkIndex + 1}: Some of it is missing`);
			} else if (answer.code !== NO_SPEECH_CODE) {
				const { message: reason, code = null } = answer;
				log.warn("Batch chunk transcription failed", { source, chunkIndex, reason, code }, scope);
				failed.push({ chunk, reason });
				// Not counted yet, since the second pass takes it up. There it counts even if it
				// fails again: with one failure in ten chunks the first pass ends at 9 and the
				// second at 10.
				if (!isLast) continue;
			} else if (answer !== NOTHING_TO_HEAR) wordless.push(chunk);
			completed++;
			if (isNew) onProgress?.(completed, chunks.length);
		}
		return failed;
	};
	const failed = await pass(chunks, false);
	const lost = await pass(
		failed.map(({ chunk }) => chunk),
		true,
	);
	const timeAt = (byte: number) => Math.round(work.startedAt + (byte / BYTES_PER_SECOND) * 1000);
	const placeOf = ({ source, start, end }: Chunk) => ({ source, from: timeAt(start), to: timeAt(end) });
	// Incomplete chunks appear in `chunkErrors` but not in `lost`, because the words they did
	// bring are among the segments.
	return {
		segments: mergeBatchSegments(segments),
		chunkErrors: [
			...lost.map(({ chunk, reason }) => `${chunk.source} chunk ${chunk.index + 1}: ${reason}`),
			...gaps,
		],
		lost: lost.map(({ chunk }) => placeOf(chunk)),
		wordless: wordless.map(placeOf),
	};
}
