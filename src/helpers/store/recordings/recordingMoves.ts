/*
 * Keeps the transcripts of notes in step with their recordings when one is deleted, moved to
 * another note or transcribed again. A shared helper splits a note into the recording's lines and
 * the rest: deleting keeps only the rest, moving also puts the lines into the target. A move first
 * checks its conditions and works out lines, speaker ids and the state of the summaries, and only
 * then writes all of it in one transaction.
 */
import type { BrewsStore } from "#helpers/store/brews/brews.ts";
import type { NotesStore } from "#helpers/store/notes/notes.ts";
import type { SpeakerNamesStore } from "#helpers/store/notes/speakerNames.ts";
import type { StoreContext } from "#helpers/store/storeContext.ts";
import type { NoteItem, TranscriptionItem } from "#types/store.ts";
import type { MoveTranscriptionResult, NoteUpdateResult } from "#types/storeResults.ts";
import type { StoredSegment } from "#types/transcript.ts";
import { hashOfNote } from "#utils/brews/noteSourceHash.ts";
import {
	applySpeakerIdRemap,
	collectSpeakerIds,
	planSpeakerIdRemap,
	resolveNoteTranscriptExtraction,
	resolveNoteTranscriptUpdate,
	type SkipReason,
} from "#utils/transcript/noteTranscript.ts";
import {
	existingSegmentsFromNoteTranscript,
	hasTranscript,
	legacyPlainTextSegments,
	serializeTranscriptSegments,
} from "#utils/transcript/storedTranscript.ts";
import type { JobsStore } from "./jobs.ts";
import type { TranscriptionsStore } from "./transcriptions.ts";

/**
 * The keys double as the reason in the answer, so callers can tell refusals apart without reading
 * the text.
 */
const refusals = {
	invalid_input: "Invalid recording or note id",
	transcription_not_found: "Recording not found",
	already_in_note: "Recording is already in that note",
	note_not_found: "Note not found",
	job_active: "This recording is still transcribing",
} as const;
/**
 * Success doesn't mean that the note has changed: skippedNoteTranscript marks the case where it
 * was left as it was.
 */
export type TranscriptReplaced =
	NoteUpdateResult | { success: true; skippedNoteTranscript: true; reason: SkipReason };

const refuse = (reason: keyof typeof refusals): MoveTranscriptionResult => ({
	success: false,
	error: refusals[reason],
	reason,
});

/** Whether a summary has read all that the note says. */
const isSummarised = (note: NoteItem): boolean =>
	note.enhanced_at_content_hash === hashOfNote(note) ||
	!(note.content.trim() || hasTranscript(note.transcript));

interface Neighbours {
	brews: Pick<BrewsStore, "moveBrews">;
	notes: Pick<NotesStore, "getNote" | "updateNote">;
	recordings: Pick<
		TranscriptionsStore,
		"getTranscriptionById" | "getTranscriptionsForNote" | "linkTranscriptionToNote"
	>;
	jobs: Pick<JobsStore, "getActiveTranscriptionJobForTranscription">;
	speakerNames: SpeakerNamesStore;
}

export type RecordingMovesStore = ReturnType<typeof recordingMovesStore>;

/** A recording's words stand in its note's transcript, so they change together. */
export const recordingMovesStore = (
	ctx: StoreContext,
	{ brews, notes, recordings, jobs, speakerNames }: Neighbours,
) => {
	/** A recording's lines, and what its note is without them. Nothing where they can't be told from others. */
	const extract = (note: NoteItem, { id, text }: Pick<TranscriptionItem, "id" | "text">) => {
		// In an upload note, "Hello there" taken from "Mine.\n\nHello there" leaves "Mine.". Where
		// the text no longer stands there word for word, the content stays whole and the
		// recording's own text moves all the same.
		const said = text.trim();
		// A file's words are its note's text, where somebody may have edited them.
		if (note.note_type === "upload" && !hasTranscript(note.transcript))
			return {
				moved: legacyPlainTextSegments(said),
				left: note.content.includes(said) ? { content: note.content.replace(said, () => "").trim() } : {},
			};
		// The note's recordings are needed to tell equal words apart: of "Yes.", "Where?" and
		// "Yes." the third recording owns the last line, not the first.
		const others = recordings.getTranscriptionsForNote(note.id);
		const extraction = resolveNoteTranscriptExtraction(note.transcript, said, id, others);
		if ("skip" in extraction) return extraction;
		return { moved: extraction.moved, left: { transcript: extraction.transcript } };
	};
	return {
		/** Whoever deletes a recording wants its words gone, too. Answers the note that had them. */
		removeWordsFromNote: ctx.attempt(
			"Error removing a recording's words",
			"notes",
			(transcriptionId: number): NoteItem | null => {
				// Text and note are read from the recording's row, so this has to run while the
				// row is still there. Null means that nothing was taken out, also where the words
				// couldn't be found in the note.
				const recording = recordings.getTranscriptionById(transcriptionId);
				const note = recording?.note_id ? notes.getNote(recording.note_id) : null;
				if (!recording?.text.trim() || !note || note.deleted_at) return null;
				const extraction = extract(note, recording);
				if ("skip" in extraction) return null;
				return notes.updateNote(note.id, extraction.left).note ?? null;
			},
		),
		moveTranscriptionToNote: ctx.attempt(
			"Error moving recording to note",
			"notes",
			(transcriptionId: number, targetNoteId: number): MoveTranscriptionResult => {
				// Ids may come in as strings in spite of their types. They have to be numbers for
				// the strict comparison with note_id below, and NaN or Infinity is refused.
				const id = Number(transcriptionId);
				const targetId = Number(targetNoteId);
				if (!Number.isFinite(id) || !Number.isFinite(targetId)) return refuse("invalid_input");
				const recording = recordings.getTranscriptionById(id);
				if (!recording || recording.deleted_at) return refuse("transcription_not_found");
				if (recording.note_id === targetId) return refuse("already_in_note");
				const target = notes.getNote(targetId);
				if (!target || target.deleted_at) return refuse("note_not_found");
				const isBeingHeard = recording.status === "processing"; // its words go to the note that it is in
				// Both are asked, as a recording can be in progress without having a job.
				if (isBeingHeard || jobs.getActiveTranscriptionJobForTranscription(id)) return refuse("job_active");

				// A recording that is in no note has no source: its text is turned into lines, and
				// nothing has to be taken out anywhere.
				const source = recording.note_id === null ? null : notes.getNote(recording.note_id);
				const text = recording.text.trim();
				// A recording without words moves alone.
				const extraction =
					text && source ? extract(source, recording) : { left: {}, moved: legacyPlainTextSegments(text) };
				// Nothing has been written up to here, so a refusal leaves both notes as they
				// were.
				if ("skip" in extraction) {
					const error = "This recording's text could not be located in the note";
					return { success: false, error, reason: extraction.skip };
				}

				const { moved, left } = extraction;
				const existing = existingSegmentsFromNoteTranscript(target.transcript);
				// Names count as taken, too: one may be stored for a speaker who has no line in
				// the target, and a moved speaker would otherwise end up under it.
				const takenNames = speakerNames.getSpeakerMappings(targetId).map((name) => name.speaker_id);
				// Among the others by their time: nobody could put them in order by hand. What has none comes last.
				const beginning = moved[0]?.timestamp ?? Number.POSITIVE_INFINITY;
				// Holds only the ids that change. If speaker_0 and speaker_1 move to a note that
				// has a speaker_1, then speaker_0 stays and speaker_1 becomes speaker_2, which
				// makes a size of 1.
				const remap = planSpeakerIdRemap(moved, [...collectSpeakerIds(existing), ...takenNames]);
				// Collected before the remap, so these are the source's ids, the same that its
				// stored names go by.
				const movedSpeakers = collectSpeakerIds(moved);
				const remainingSpeakers = collectSpeakerIds(
					existingSegmentsFromNoteTranscript("transcript" in left ? left.transcript : null),
				);

				// Judged on the notes as they were before the move, since the writes below change
				// the words that the hash is made from.
				const summarised = [source, target].filter(
					(note) => note !== null && isSummarised(note),
				) as NoteItem[];
				// One transaction, so that a failure halfway can't leave the words in both notes
				// or in neither.
				ctx.transaction(() => {
					if (source) notes.updateNote(source.id, left);
					if (moved.length > 0) {
						// Finds the first line that is later than the moved ones: between times 1
						// and 3, a 2 goes to place 1. Without a time of their own the moved lines
						// find no such place and go to the end. They stay together as one block.
						const place = existing.findIndex(({ timestamp = 0 }) => timestamp > beginning);
						const lines = existing.toSpliced(
							place < 0 ? existing.length : place,
							0,
							...applySpeakerIdRemap(moved, remap),
						);
						notes.updateNote(targetId, { transcript: serializeTranscriptSegments(lines) });
					}
					for (const name of source ? speakerNames.getSpeakerMappings(source.id) : []) {
						if (!movedSpeakers.has(name.speaker_id)) continue;
						// The name has to follow its speaker to the new id, or it would name
						// somebody else in the target.
						const speaker = remap.get(name.speaker_id) ?? name.speaker_id;
						speakerNames.setSpeakerMapping(targetId, speaker, name.display_name);
						// A speaker who still has lines in the source keeps the name there, too,
						// so for that one the name is copied and not moved.
						if (!remainingSpeakers.has(name.speaker_id)) {
							speakerNames.removeSpeakerMapping(name.note_id, name.speaker_id);
						}
					}
					recordings.linkTranscriptionToNote(id, targetId);
					// Ended jobs are taken along as well, so a list of the target note's jobs
					// shows the recording's whole past.
					ctx.sql("UPDATE transcription_jobs SET note_id = ? WHERE transcription_id = ?").run(targetId, id);
					if (!source || !brews.moveBrews(id, source.id, targetId)) return;
					// Nothing in them is new: no other summary of the same words follows.
					for (const note of summarised) {
						// Read again, because the hash has to fit the text that the move and
						// moveBrews have left behind.
						const now = notes.getNote(note.id);
						if (now) notes.updateNote(note.id, { enhanced_at_content_hash: hashOfNote(now) });
					}
				});
				// Recording and notes are read anew, so the answer shows them as they are after
				// the move.
				return {
					success: true,
					transcription: recordings.getTranscriptionById(id) as TranscriptionItem,
					sourceNote: source && notes.getNote(source.id),
					targetNote: notes.getNote(targetId) as NoteItem,
					movedSegmentCount: moved.length,
					remappedSpeakers: remap.size,
				};
			},
			(transcriptionId, targetNoteId) => ({ transcriptionId, targetNoteId }),
		),

		/** With the recording's id, equal words of another recording are not mistaken for its own. */
		replaceRecordingTranscriptInNote: ctx.attempt(
			"Error replacing recording transcript in note",
			"notes",
			(
				noteId: number,
				oldText: string | null,
				newText: string | null,
				recordingId?: number,
				lines?: readonly StoredSegment[],
			): TranscriptReplaced => {
				const note = notes.getNote(noteId);
				if (!note) return { success: false, error: "Note not found" };
				// The recording's row may already hold the new text. This copy gets the old one
				// back, so that the row can still be matched with its words in the note.
				const before = recordings
					.getTranscriptionsForNote(noteId)
					.map((row) => (row.id === recordingId ? { ...row, text: oldText } : row));
				const update = resolveNoteTranscriptUpdate(
					note.transcript,
					oldText,
					newText,
					recordingId,
					before,
					lines,
				);
				if ("transcript" in update) return notes.updateNote(noteId, update);
				// No new words is an error, but old words that can't be found are not: somebody
				// may have edited them, and the note is left alone.
				if (update.skip === "empty_transcription") return { success: false, error: "Empty transcription" };
				return { success: true, skippedNoteTranscript: true, reason: update.skip };
			},
			(noteId) => ({ noteId }),
		),
	};
};
