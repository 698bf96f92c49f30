import type { SegmentRange, StoredSegment, TranscriptSegment, TranscriptSlice } from "#types/transcript.ts";
import { OWNER_SPEAKER_ID } from "./speakerIdentity.ts";
import {
	existingSegmentsFromNoteTranscript,
	isSegmentForm,
	legacyPlainTextSegments,
	parseTranscriptSegments,
	plainTextOf,
	serializeTranscriptSegments,
} from "./storedTranscript.ts";
import { speakerStateOf } from "./transcriptSpeakerState.ts";

/** Why a recording's words stay where they are. */
export type SkipReason =
	"empty_transcription" | "no_old_text" | "no_matching_segments" | "multi_speaker_range";
interface Skipped {
	skip: SkipReason;
}

/** Texts match when they are equal in this form: one edited character breaks a match. */
export const normalizeTranscriptText = (text: string | null | undefined): string =>
	(text ?? "").replace(/\s{2,}|[^\S ]/g, " ").trim(); // single blanks stay: a long text has hundreds of thousands

const normalizeLines = (segments: readonly StoredSegment[]): string[] =>
	segments.map(({ text }) => normalizeTranscriptText(text));

/**
 * The first run of normalized lines that holds exactly the given text. Claimed lines belong to someone else: a run neither
 * begins with one nor crosses it.
 */
function findMatchingSegmentRange(
	lines: readonly string[],
	text: string | null | undefined,
	isClaimed: (position: number) => boolean = () => false,
): SegmentRange | null {
	const target = normalizeTranscriptText(text);
	if (!target) return null;
	for (let start = 0; start < lines.length; start++) {
		let matched = 0;
		for (let position = start; position < lines.length && !isClaimed(position); position++) {
			const line = lines[position];
			if (!line) continue;
			const next = target[matched] === " " ? ` ${line}` : line; // not in every script
			if (!target.startsWith(next, matched)) break;
			matched += next.length;
			if (matched === target.length) return { start, end: position + 1 };
		}
	}
	return null;
}

/** Lines that say which other recording they are from can't be this one's, even with the same words. */
const findRecording = (segments: readonly StoredSegment[], text: string | null, recordingId?: number) =>
	findMatchingSegmentRange(normalizeLines(segments), text, (position) => {
		const owner = segments[position]?.transcriptionId;
		return recordingId !== undefined && typeof owner === "number" && owner !== recordingId;
	});

/**
 * The note's transcript after a recording was transcribed again. A range of several speakers is left alone: its attribution
 * would be gone for good. With all of the note's recordings, equal words are each one's own. Without lines the new words are
 * one block.
 */
export function resolveNoteTranscriptUpdate(
	stored: string | null,
	oldText: string | null,
	newText: string | null,
	recordingId?: number,
	recordings: readonly SlicedRecording[] = [],
	lines?: readonly StoredSegment[],
): { transcript: string } | Skipped {
	const replacement = normalizeTranscriptText(newText);
	if (!replacement) return { skip: "empty_transcription" };
	const isPlain = !lines && !isSegmentForm(stored ?? "");
	const segments = withRecordingIds(existingSegmentsFromNoteTranscript(stored), recordings);
	const replaced = normalizeTranscriptText(oldText);
	const isWhole = replaced === normalizeTranscriptText(segments.map(({ text }) => text).join(" "));
	if (isPlain && (segments.length === 0 || (replaced && isWhole))) return { transcript: replacement };
	if (segments.length === 0) {
		return { transcript: serializeTranscriptSegments(legacyPlainTextSegments(replacement)) };
	}
	if (!replaced) return { skip: "no_old_text" };
	const range = findRecording(segments, replaced, recordingId);
	const own = segments.filter(({ transcriptionId: id }) => id !== undefined && id === recordingId);
	// A short text may be one of its lines: the others would say the rest twice.
	const isFound = range !== null && own.length <= range.end - range.start;
	const former = isFound ? segments.slice(range.start, range.end) : own;
	const [first] = former;
	const isOtherVoice = (line: TranscriptSegment) =>
		line.source !== first?.source || (line.speaker ?? null) !== (first.speaker ?? null);
	// Also where the words were heard anew before: whoever takes them all the same has to know what goes.
	if (former.some(isOtherVoice)) return { skip: "multi_speaker_range" };
	if (!isFound || !first) return { skip: "no_matching_segments" };
	/** Names stay where they were given. */
	const heard = lines?.map((line) => {
		const before = former.findLast(({ timestamp = 0 }) => timestamp <= (line.timestamp ?? 0)) ?? first;
		return { ...line, ...speakerStateOf(before) };
	});
	const spliced: StoredSegment[] = (segments as StoredSegment[]).toSpliced(
		range.start,
		former.length,
		...(heard ?? [{ ...first, text: replacement }]),
	);
	return { transcript: isPlain ? plainTextOf(spliced) : serializeTranscriptSegments(spliced) };
}

/** Takes a recording's lines out of the note that it leaves. */
export function resolveNoteTranscriptExtraction(
	stored: string | null,
	recordingText: string | null,
	recordingId?: number,
	recordings: readonly SlicedRecording[] = [],
): { transcript: string; moved: TranscriptSegment[] } | Skipped {
	const segments = withRecordingIds(existingSegmentsFromNoteTranscript(stored), recordings);
	if (segments.length === 0) return { skip: "no_matching_segments" };
	if (!normalizeTranscriptText(recordingText)) return { skip: "empty_transcription" };
	// Lines that say whose they are also go when others between them were deleted.
	const owned = segments.filter(({ transcriptionId: id }) => id !== undefined && id === recordingId);
	const range = owned.length > 0 ? null : findRecording(segments, recordingText, recordingId);
	const moved = range ? segments.slice(range.start, range.end) : owned;
	if (moved.length === 0) return { skip: "no_matching_segments" };
	const kept = segments.filter((line) => !moved.includes(line));
	return {
		transcript: isSegmentForm(stored ?? "") ? serializeTranscriptSegments(kept) : plainTextOf(kept),
		moved,
	};
}

/** Ascending positions as the runs that they form. */
function indicesToRanges(positions: readonly number[]): SegmentRange[] {
	const ranges: SegmentRange[] = [];
	for (const position of positions) {
		const last = ranges.at(-1);
		if (last?.end === position) last.end = position + 1;
		else ranges.push({ start: position, end: position + 1 });
	}
	return ranges;
}

export interface NoteTranscriptSlices {
	segmented: boolean;
	segmentCount: number;
	/** The oldest recording first. */
	slices: TranscriptSlice[];
	/** Lines that no recording owns, such as words dictated straight into the note. */
	orphanRanges: SegmentRange[];
}
export interface SlicedRecording {
	id: number;
	text: string | null;
	timestamp: string | null;
}

/**
 * Which lines of a note came from which recording: first by the id that a line carries, for all recordings, and only
 * then by its words. An old recording without ids could otherwise take a newer one's lines.
 */
export function resolveNoteTranscriptSlices(
	stored: string | null,
	recordings: readonly SlicedRecording[],
): NoteTranscriptSlices {
	if (!isSegmentForm(stored ?? "")) {
		const slices = recordings.map(({ id }) => ({
			transcriptionId: id,
			matched: false,
			reason: "unsegmented",
		}));
		return { segmented: false, segmentCount: 0, slices, orphanRanges: [] };
	}
	const segments = parseTranscriptSegments(stored);
	return { segmented: true, segmentCount: segments.length, ...sliceTranscript(segments, recordings) };
}

const oldestFirst = (recordings: readonly SlicedRecording[]) =>
	recordings.toSorted((a, b) => {
		const [left, right] = [a.timestamp ?? "", b.timestamp ?? ""];
		return left < right ? -1 : left > right ? 1 : a.id - b.id;
	});

function sliceTranscript(
	segments: readonly TranscriptSegment[],
	recordings: readonly SlicedRecording[],
): Pick<NoteTranscriptSlices, "slices" | "orphanRanges"> {
	const positionsOf = new Map<number | undefined, number[]>();
	for (const [position, { transcriptionId }] of segments.entries()) {
		const own = positionsOf.get(transcriptionId);
		if (own) own.push(position);
		else positionsOf.set(transcriptionId, [position]);
	}
	const claimed = new Set<number>();
	const isClaimed = (position: number) => claimed.has(position);
	const claim = (positions: readonly number[]) => {
		for (const position of positions) claimed.add(position);
	};
	const ordered = oldestFirst(recordings);
	for (const { id } of ordered) claim(positionsOf.get(id) ?? []);

	const lines = normalizeLines(segments);
	const slices = ordered.map(({ id, text }): TranscriptSlice => {
		const own = positionsOf.get(id);
		if (own) return { transcriptionId: id, matched: true, matchedBy: "id", ranges: indicesToRanges(own) };
		if (!text?.trim()) {
			return { transcriptionId: id, matched: false, reason: "empty_transcription" };
		}
		const range = findMatchingSegmentRange(lines, text, isClaimed);
		if (!range) return { transcriptionId: id, matched: false, reason: "no_matching_segments" };
		claim(Array.from({ length: range.end - range.start }, (_, offset) => range.start + offset));
		return { transcriptionId: id, matched: true, matchedBy: "text", ranges: [range] };
	});
	const orphans = [...segments.keys()].filter((position) => !claimed.has(position));
	return { slices, orphanRanges: indicesToRanges(orphans) };
}

/** Says of each line which recording it is from, also where only its words tell. */
export function withRecordingIds(
	lines: readonly TranscriptSegment[],
	recordings: readonly SlicedRecording[],
): TranscriptSegment[] {
	const named = [...lines];
	for (const { transcriptionId, ranges = [] } of sliceTranscript(lines, recordings).slices) {
		for (const { start, end } of ranges) {
			for (let place = start; place < end; place++) named[place] = { ...named[place]!, transcriptionId };
		}
	}
	return named;
}

/** The note's transcript with words that a recording has owed it: they stand before what was recorded later. */
export function addLateWords(
	stored: string | null,
	words: readonly StoredSegment[],
	recordings: readonly SlicedRecording[],
	recordingId: number,
): string {
	const ordered = oldestFirst(recordings).map(({ id }) => id);
	const later = new Set<number | undefined>(ordered.slice(ordered.indexOf(recordingId) + 1));
	const others = recordings.filter(({ id }) => id !== recordingId);
	const known = existingSegmentsFromNoteTranscript(stored);
	const next = withRecordingIds(known, others).findIndex(({ transcriptionId }) => later.has(transcriptionId));
	const lines = (known as StoredSegment[]).toSpliced(next < 0 ? known.length : next, 0, ...words);
	const isPlain = !isSegmentForm(stored ?? "") && words.every((line) => line.transcriptionId === undefined);
	return isPlain ? plainTextOf(lines) : serializeTranscriptSegments(lines);
}

/** The distinct speakers, in order of appearance. */
export const collectSpeakerIds = (segments: readonly StoredSegment[]): Set<string> =>
	new Set(segments.flatMap(({ speaker }) => (speaker?.trim() ? [speaker] : [])));

/**
 * New ids for the speakers of lines that enter another note. Numbers mean something only within one note, so just
 * those that are already taken there change. The owner is the same person everywhere.
 */
export function planSpeakerIdRemap(
	moved: readonly StoredSegment[],
	takenIds: Iterable<string>,
): Map<string, string> {
	const taken = new Set(takenIds);
	const remap = new Map<string, string>();
	let number = 0;
	for (const speaker of collectSpeakerIds(moved)) {
		if (speaker === OWNER_SPEAKER_ID) continue;
		if (taken.has(speaker)) {
			while (taken.has(`speaker_${number}`)) number++;
			remap.set(speaker, `speaker_${number}`);
		}
		taken.add(remap.get(speaker) ?? speaker);
	}
	return remap;
}

export const applySpeakerIdRemap = <T extends StoredSegment>(
	segments: readonly T[],
	remap: ReadonlyMap<string, string>,
): T[] =>
	segments.map((segment) => {
		const speaker = remap.get(segment.speaker ?? "");
		return speaker ? { ...segment, speaker } : segment;
	});
