import { mkdtemp, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { byteAt, cutPart, hearPart, readPart } from "#helpers/meetings/capture/sessionChunks.ts";
import { LIVE_PREFIX } from "#helpers/meetings/capture/sessionFiles.ts";
import type { RecordedTrack } from "#helpers/meetings/capture/transcribeSession.ts";
import type { WithoutEcho } from "#helpers/meetings/capture/withoutEcho.ts";
import type { ChunkAnswer } from "#helpers/speech/transcribeBatchChunk.ts";
import { type LiveCallWindowPlan, QUIET_LOOKBACK_SECONDS } from "#utils/meetings/liveCallState.ts";
import { BYTES_PER_SECOND } from "#utils/meetings/missingSilence.ts";
import { findQuietOffsetSeconds } from "#utils/meetings/quietMoment.ts";
import { NO_SPEECH_CODE } from "#utils/speech/normalizeSttResult.ts";
import { type PlacedLine, segmentsFromChunk } from "#utils/transcript/batchSegmentMerge.ts";

/** What the edges of a window leave between them, and before it. */
const SHORTEST_WINDOW_SECONDS = 1;
const SHORTEST_REST_SECONDS = 0.5;
/** Less has no room for a pause. */
const SHORTEST_SEARCH_SECONDS = 0.1;

export interface LiveEngine {
	/** What it takes at once; missing: everything. */
	maxChunkSeconds?: number;
	transcribeChunk(wav: Uint8Array, signal: AbortSignal): Promise<ChunkAnswer>;
}
interface LiveWork extends LiveEngine {
	/** Of both tracks. */
	startedAt: number;
	signal: AbortSignal;
	withoutEcho: WithoutEcho;
}
export interface HeardWindow {
	from: number;
	to: number;
	lines: PlacedLine[];
	/** The engine has answered nothing at all. */
	hasFailed: boolean;
	lastError: string | null;
}

/** What was said in a part of a recording that goes on. Piece by piece, so that a dictation waits for no more than one. */
export async function hearWindow(
	tracks: readonly RecordedTrack[],
	plan: LiveCallWindowPlan,
	work: LiveWork,
): Promise<HeardWindow> {
	const { startedAt, signal, maxChunkSeconds = Number.POSITIVE_INFINITY } = work;
	const { from: start, to: end, gapStart, alignStart, alignEnd } = plan;
	const to = alignEnd ? await lastPause(tracks, end, start + SHORTEST_WINDOW_SECONDS) : end;
	const from = alignStart ? await lastPause(tracks, start, gapStart + SHORTEST_REST_SECONDS) : start;
	const lines: PlacedLine[] = [];
	let [asked, failed] = [0, 0];
	let lastError: string | null = null;
	const ask = (wav: Uint8Array) => {
		asked++;
		return work.transcribeChunk(wav, signal);
	};
	const session = tracks[0] ? dirname(tracks[0].path) : tmpdir(); // it goes with the recording, also after a crash
	const folder = await mkdtemp(join(session, LIVE_PREFIX));
	try {
		const parts = await copyParts(tracks, byteAt(from), byteAt(to), folder);
		for (const { source, path, bytes } of (await work.withoutEcho({ folder }, parts)) ?? parts) {
			const part = { source, path, start: 0, end: bytes };
			for (const piece of await cutPart(part, Math.max(1, Math.min(to - from, maxChunkSeconds)))) {
				if (signal.aborted) break;
				const answer = await hearPart(piece, ask);
				const chunkStartSeconds = (byteAt(from) + piece.start) / BYTES_PER_SECOND;
				const place = { source, startedAtMs: startedAt, chunkStartSeconds };
				if (answer.success) lines.push(...segmentsFromChunk(answer, place));
				else if (answer.code !== NO_SPEECH_CODE) {
					failed++;
					lastError = answer.message || "Transcription failed";
				}
			}
		}
	} finally {
		await rm(folder, { recursive: true, force: true });
	}
	return { from, to, lines, hasFailed: asked > 0 && failed === asked, lastError };
}

/** What of it there is, in files of its own. */
async function copyParts(
	tracks: readonly RecordedTrack[],
	start: number,
	end: number,
	folder: string,
): Promise<RecordedTrack[]> {
	const parts: RecordedTrack[] = [];
	for (const { source, path, bytes } of tracks) {
		if (bytes <= start) continue;
		const sound = await readPart({ path, start, end: Math.min(end, bytes) });
		const copy = join(folder, source);
		await writeFile(copy, sound, { mode: 0o600 });
		parts.push({ source, path: copy, bytes: sound.length });
	}
	return parts;
}

/** The last moment before an edge in which nobody speaks, so that no word is cut in two. */
async function lastPause(tracks: readonly RecordedTrack[], edge: number, floor: number): Promise<number> {
	const start = Math.max(floor, edge - QUIET_LOOKBACK_SECONDS);
	if (edge - start <= SHORTEST_SEARCH_SECONDS) return edge;
	const span = { start: byteAt(start), end: byteAt(edge) };
	const quiet = findQuietOffsetSeconds(
		await Promise.all(tracks.map(({ path }) => readPart({ path, ...span }))),
	);
	return quiet === null ? edge : start + quiet;
}
