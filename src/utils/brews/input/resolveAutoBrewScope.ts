import type { TranscriptionItem } from "#types/store.ts";
import type { SegmentRange, TranscriptSlice } from "#types/transcript.ts";

interface ScopeInput {
	/** Earlier summaries are handed on. */
	contextEnabled?: boolean;
	hasTranscript?: boolean;
	recordings?: readonly Pick<TranscriptionItem, "id" | "text" | "timestamp">[];
	slices?: readonly TranscriptSlice[];
}
export interface AutoBrewScope {
	scope: "whole_note" | "latest_recording";
	includeNoteBody: boolean;
	/** The recording that the summary is about. */
	transcriptionId: number | null;
	/** Its lines of the note's transcript; none when they can't be found there. */
	ranges: readonly SegmentRange[];
	reason:
		| "context_on"
		| "no_transcript"
		| "no_recordings"
		| "latest_recording"
		| "recording_text"
		| "unmatched_latest";
}

/**
 * What a summary that comes by itself reads. Without its history, a fourth call gets a summary of that call, not one of
 * all four. In doubt it reads more: people take a summary for complete.
 */
export function resolveAutoBrewScope(input: ScopeInput): AutoBrewScope {
	const { contextEnabled, hasTranscript, recordings = [], slices = [] } = input;
	const wholeNote = (reason: AutoBrewScope["reason"], includeNoteBody: boolean): AutoBrewScope => ({
		scope: "whole_note",
		includeNoteBody,
		transcriptionId: null,
		ranges: [],
		reason,
	});
	if (contextEnabled) return wholeNote("context_on", true);
	if (!hasTranscript) return wholeNote("no_transcript", true);
	const [newest] = recordings.toSorted((a, b) => {
		const [left, right] = [a.timestamp ?? "", b.timestamp ?? ""];
		return left < right ? 1 : left > right ? -1 : b.id - a.id;
	});
	if (!newest) return wholeNote("no_recordings", false);
	const slice = slices.find(({ transcriptionId }) => transcriptionId === newest.id);
	const ranges = slice?.matched ? (slice.ranges ?? []) : [];
	if (ranges.length === 0 && !(newest.text ?? "").trim()) return wholeNote("unmatched_latest", false);
	return {
		scope: "latest_recording",
		includeNoteBody: false,
		transcriptionId: newest.id,
		ranges,
		reason: ranges.length > 0 ? "latest_recording" : "recording_text",
	};
}
