import type { CaptureSource, TranscriptSegment } from "#types/transcript.ts";

/** What an engine made of one chunk of a recording. */
export interface ChunkResult {
	text?: string;
	/** Utterances, in seconds from the chunk's beginning. */
	segments?: { text?: string; start?: number; end?: number }[];
}
interface ChunkPlacement {
	source: CaptureSource;
	/** When the recording began: epoch milliseconds. */
	startedAtMs: number;
	chunkStartSeconds: number;
}
export type PlacedLine = Omit<TranscriptSegment, "id">;

/** The chunk's lines on the clock. Where the engine tells no times, one line stands at the chunk's beginning. */
export function segmentsFromChunk(
	chunk: ChunkResult | null | undefined,
	{ source, startedAtMs, chunkStartSeconds }: ChunkPlacement,
): PlacedLine[] {
	const chunkStart = Math.round(startedAtMs + chunkStartSeconds * 1000);
	const at = (seconds: number) => Math.round(chunkStart + seconds * 1000);
	const lines = (Array.isArray(chunk?.segments) ? chunk.segments : []).flatMap(({ text, start, end }) => {
		const words = (text ?? "").trim();
		// Placed at the chunk's beginning, an utterance without a time would come before its own neighbours.
		if (!words || !Number.isFinite(start)) return [];
		const line: PlacedLine = { text: words, source, timestamp: at(start as number) };
		return Number.isFinite(end) ? { ...line, endTimestamp: at(end as number) } : line;
	});
	if (lines.length > 0) return lines;
	const text = (chunk?.text ?? "").trim();
	return text ? [{ text, source, timestamp: chunkStart, approximate: true }] : [];
}

/** Both sides of a conversation in the order in which they spoke, whichever chunk was transcribed first. */
export const mergeBatchSegments = <T extends PlacedLine>(segments: readonly T[] | null | undefined): T[] =>
	(segments ?? []).toSorted(
		(a, b) =>
			(a.timestamp ?? 0) - (b.timestamp ?? 0) || endOf(a) - endOf(b) || a.source.localeCompare(b.source),
	);
const endOf = (line: PlacedLine) => line.endTimestamp ?? line.timestamp ?? 0;
