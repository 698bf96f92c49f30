import type { Flag, TranscriptionItem } from "#types/store.ts";
import type { SegmentRange, TranscriptSlice } from "#types/transcript.ts";
import { parseStoreTime } from "#utils/store/parseStoreTime.ts";

const DAY_MS = 86_400_000;

type RecordingFacts = Pick<TranscriptionItem, "id" | "timestamp"> & {
	has_words: Flag;
	is_summarised: number;
};
/**
 * What the next summary is about: the words that none has read yet. Of older ones than a day nobody wanted any, or
 * they were corrected since.
 *
 * @param recordings the newest first
 */
export function findUnsummarised<T extends RecordingFacts>(recordings: readonly T[]): T[] {
	const spoken = recordings.filter((recording) => recording.has_words);
	const ageOf = ({ timestamp }: T) =>
		parseStoreTime(spoken[0]?.timestamp ?? "").getTime() - parseStoreTime(timestamp).getTime();
	return spoken.filter((recording) => !recording.is_summarised && ageOf(recording) < DAY_MS);
}

interface ScopeInput {
	/** Earlier summaries are handed on. */
	contextEnabled?: boolean;
	hasTranscript?: boolean;
	/** Those that the summary is about, the newest first. */
	recordings?: readonly Pick<TranscriptionItem, "id">[];
	slices?: readonly TranscriptSlice[];
	/** New lines of conversations that were heard live: they have no recording that remembers whether a summary has read them. */
	heardLive?: readonly SegmentRange[];
}
interface AutoBrewPart {
	transcriptionId: number | null;
	/** Its lines of the note's transcript; none where that is plain text. */
	ranges: readonly SegmentRange[];
}
export interface AutoBrewScope {
	scope: "whole_note" | "new_recordings";
	includeNoteBody: boolean;
	/** What is read, in the order in which it was said; nothing where it is the whole note. */
	parts: readonly AutoBrewPart[];
	reason: "context_on" | "no_transcript" | "no_recordings" | "new_recordings";
}

/**
 * What a summary that comes by itself reads. Without its history, a fourth call gets a summary of that call, not one of
 * all four. In doubt it reads more: people take a summary for complete. Null: somebody has struck out all that was new.
 */
export function resolveAutoBrewScope(input: ScopeInput): AutoBrewScope | null {
	const { contextEnabled, hasTranscript, recordings = [], slices = [], heardLive = [] } = input;
	const wholeNote = (reason: AutoBrewScope["reason"], includeNoteBody: boolean): AutoBrewScope => ({
		scope: "whole_note",
		includeNoteBody,
		parts: [],
		reason,
	});
	const parts = recordings.toReversed().flatMap(({ id }): AutoBrewPart[] => {
		const slice = slices.find(({ transcriptionId }) => transcriptionId === id);
		const isThere = slice?.matched || slice?.reason === "unsegmented";
		return isThere ? [{ transcriptionId: id, ranges: slice.ranges ?? [] }] : [];
	});
	if (recordings.length > 0 && heardLive.length > 0) parts.push({ transcriptionId: null, ranges: heardLive });
	if (hasTranscript && recordings.length > 0 && parts.length === 0) return null;
	if (contextEnabled) return wholeNote("context_on", true);
	if (!hasTranscript) return wholeNote("no_transcript", true);
	if (recordings.length === 0) return wholeNote("no_recordings", false);
	const placeOf = ({ ranges: [first] }: AutoBrewPart) => first?.start ?? 0;
	const ordered = parts.toSorted((one, other) => placeOf(one) - placeOf(other));
	return { scope: "new_recordings", includeNoteBody: false, parts: ordered, reason: "new_recordings" };
}
