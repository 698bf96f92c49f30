import type { TranscriptSegment } from "#types/transcript.ts";
import { joinTexts } from "#utils/speech/joinTexts.ts";
import { linesByKey } from "./mergeTranscriptSegments.ts";
import { normalizeTranscriptText, type SlicedRecording, withRecordingIds } from "./noteTranscript.ts";
import { existingSegmentsFromNoteTranscript, serializeTranscriptSegments } from "./storedTranscript.ts";
import { repetitionKey, wordsOf } from "./transcriptRepetition.ts";
import { applyTranscriptSpeakerPatch, speakerStateOf } from "./transcriptSpeakerState.ts";

/**
 * An edit of speakers and removed lines, made to `base`, done to the lines as they are now: what was dictated or
 * transcribed meanwhile stays. Lines are known by their content, since ids are places.
 */
export function applyTranscriptEdit(
	base: readonly TranscriptSegment[],
	edited: readonly TranscriptSegment[],
	current: readonly TranscriptSegment[],
): TranscriptSegment[] {
	const editedById = new Map(edited.map((line) => [line.id, line]));
	const findBefore = linesByKey(base);
	return current.flatMap((line) => {
		const before = findBefore(line);
		if (!before) return [line];
		const after = editedById.get(before.id);
		if (!after) return [];
		const changes = speakerStateOf(after, (field) => after[field] !== before[field]);
		return [Object.keys(changes).length > 0 ? applyTranscriptSpeakerPatch(line, changes) : line];
	});
}

export interface EditedTranscript {
	transcript: string;
	/** Recordings that have lost lines, with the words that they have left. */
	shortened: { id: number; text: string }[];
}
/** What the user has changed of the lines in sight, done to the transcript as it is stored by now. */
export function editNoteTranscript(
	stored: string | null,
	recordings: readonly SlicedRecording[],
	{ base, edited }: Record<"base" | "edited", readonly TranscriptSegment[]>,
): EditedTranscript {
	// Once a line is gone, words alone don't tell any more which recording the others are from.
	const current = withRecordingIds(existingSegmentsFromNoteTranscript(stored), recordings);
	const lines = applyTranscriptEdit(base, edited, current);
	const shortened = recordings.flatMap(({ id, text }) => {
		const isOwn = (line: TranscriptSegment) => line.transcriptionId === id;
		const [own, left] = [current.filter(isOwn), lines.filter(isOwn)];
		return left.length < own.length ? { id, text: withoutStruckOut(text ?? "", own, left) } : [];
	});
	return { transcript: serializeTranscriptSegments(lines), shortened };
}

/**
 * A recording's text. One that was heard anew no longer says what its lines do: it only loses what it has of those that
 * are gone, whichever capitals and signs that hearing has set.
 */
function withoutStruckOut(
	text: string,
	own: readonly TranscriptSegment[],
	left: readonly TranscriptSegment[],
): string {
	const textOf = (lines: readonly TranscriptSegment[]) => joinTexts(lines.map((line) => line.text));
	const lettersOf = (words: string) => words.replace(/\s/g, "");
	if (lettersOf(text) === lettersOf(textOf(own))) return textOf(left);
	const ids = new Set(left.map(({ id }) => id));
	const keysOf = (words: readonly string[]) => words.map(repetitionKey);
	const struckOut = own.filter(({ id }) => !ids.has(id));
	const rest = struckOut.reduce((words, line) => {
		const [said, gone] = [keysOf(words), keysOf(wordsOf(line.text))];
		const start = said.findIndex((_word, place) => gone.every((word, at) => word === said[place + at]));
		return start < 0 ? words : words.toSpliced(start, gone.length);
	}, wordsOf(text));
	return normalizeTranscriptText(rest.join(""));
}
