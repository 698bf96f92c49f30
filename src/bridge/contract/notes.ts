import { as, domain, event, question, request, send } from "#bridge/define.ts";
import type { AutoBrewRunResult, AutoBrewStatus } from "#types/brews.ts";
import type { Outcome, Saved } from "#types/result.ts";
import type { ListedNote, NoteItem, NoteType, NoteUpdates, SaidNote, SpeakerMapping } from "#types/store.ts";
import type { NestResult, NoteDeleteResult, NoteUpdateResult, SubnoteInput } from "#types/storeResults.ts";
import type { StoredSegment, TranscriptSegment } from "#types/transcript.ts";
import type { DictationPlace } from "#utils/insertion/dictationPlace.ts";
import type { UnsavedNote } from "#utils/notes/editedText.ts";

/** Notes, their sub-notes and the names of their speakers. */
export const notes = domain({
	saveNote: request(
		"db-save-note",
		as<
			(
				title: string,
				content: string,
				noteType?: NoteType,
				sourceFile?: string | null,
				audioDuration?: number | null,
				folderId?: number | null,
			) => Saved<"note", NoteItem>
		>(),
	),
	getNote: request("db-get-note", as<(id: number) => NoteItem | null>()),
	getNotes: request(
		"db-get-notes",
		as<(noteType?: NoteType | null, limit?: number, folderId?: number | null) => ListedNote[]>(),
	),
	/**
	 * A changed transcript schedules a brew, which saving a running recording again and again must not. `over` is the body
	 * that the new one was made from, as the user wished: where another stands by now, nothing is written, and it can be
	 * undone in the note.
	 */
	updateNote: request(
		"db-update-note",
		as<(id: number, updates: NoteUpdates, options?: { over?: string }) => NoteUpdateResult>(),
	),
	/** `edited` was made from `base`; lines that have joined the note since stay. */
	editNoteTranscript: request(
		"db-edit-note-transcript",
		as<
			(
				id: number,
				base: readonly TranscriptSegment[],
				edited: readonly TranscriptSegment[],
			) => NoteUpdateResult
		>(),
	),
	/** Typed words that the store hasn't got yet: they outlive a crash of everybody. Null once it has them. */
	keepUnsavedNote: send("keep-unsaved-note", as<(noteId: number, unsaved: UnsavedNote | null) => void>()),
	getUnsavedNote: request("get-unsaved-note", as<(noteId: number) => UnsavedNote | null>()),
	getUnsavedNoteIds: request("get-unsaved-note-ids", as<() => number[]>()),
	/** The store couldn't take the words that were written last. */
	answerIsUnsaved: question("is-unsaved", as<() => boolean>(), { limitMs: 3000 }),
	/** Or what takes dictated words in place of a note. `isStop`: somebody has just said some, and they go to this place. */
	answerOpenNoteId: question("open-note-id", as<(isStop: boolean) => DictationPlace["noteId"]>(), {
		limitMs: 5000,
	}),
	/** Can be undone until `forgetDeletedNote`. */
	deleteNote: request("db-delete-note", as<(id: number) => NoteDeleteResult>()),
	restoreNote: request("db-restore-note", as<(id: number) => Saved<"note", NoteItem>>()),
	/** Its recordings go as well. */
	forgetDeletedNote: request("db-forget-deleted-note", as<(id: number) => void>()),
	/** Without a parent the note becomes a note of its own. */
	setNoteParent: request("db-set-note-parent", as<(noteId: number, parentId: number | null) => NestResult>()),
	createSubnote: request("db-create-subnote", as<(parentId: number, input: SubnoteInput) => NestResult>()),
	getRecentNotesForPicker: request("get-recent-notes-for-picker", as<(limit?: number) => ListedNote[]>()),
	appendDictationToNote: request(
		"dictation-append-to-note",
		as<(noteId: number, text: string) => NoteUpdateResult>(),
	),
	appendDictationSegmentsToNote: request(
		"dictation-append-segments-to-note",
		as<(noteId: number, segments: StoredSegment[]) => NoteUpdateResult>(),
	),
	replaceDictationTranscriptSegments: request(
		"dictation-replace-transcript-segments",
		as<(noteId: number, segments: StoredSegment[]) => NoteUpdateResult>(),
	),
	requestAutoBrew: request("request-auto-brew", as<(noteId: number) => AutoBrewRunResult>()),
	/** The one that runs or waits. */
	cancelAutoBrew: request("cancel-auto-brew", as<(noteId: number) => void>()),
	/** Without a folder in all of them. */
	searchNotes: request(
		"db-search-notes",
		as<(query: string, limit?: number, folderId?: number | null) => ListedNote[]>(),
	),
	searchSaid: request("db-search-said", as<(query: string) => SaidNote[]>()),
	semanticSearchNotes: request(
		"db-semantic-search-notes",
		as<(query: string, limit?: number) => NoteItem[]>(),
	),
	semanticReindexAll: request(
		"db-semantic-reindex-all",
		as<() => { success: boolean; indexed?: number; error?: string }>(),
	),
	updateNoteCloudId: request(
		"db-update-note-cloud-id",
		as<(id: number, cloudId: string) => NoteItem | undefined>(),
	),
	/** A dialog that was closed answers without an error. */
	exportNote: request("export-note", as<(noteId: number, format: "txt" | "md") => Outcome>()),
	exportTranscript: request(
		"export-transcript",
		as<(noteId: number, format: "txt" | "srt" | "json" | "md") => Outcome>(),
	),
	onNoteAdded: event("note-added", as<NoteItem>()),
	/** `replaced`: the body that stood there until the user agreed to another one. */
	onNoteUpdated: event("note-updated", as<NoteItem & { replaced?: string }>()),
	onNoteDeleted: event("note-deleted", as<{ id: number }>()),
	onSemanticReindexProgress: event("semantic-reindex-progress", as<{ done: number; total: number }>()),
	onDictationSpeakerComplete: event(
		"dictation-speaker-complete",
		as<{ noteId: number; noteTitle: string; transcript: string | null }>(),
	),
	onAutoBrewStatus: event("auto-brew-status", as<AutoBrewStatus>()),

	getSpeakerMappings: request("get-speaker-mappings", as<(noteId: number) => SpeakerMapping[]>()),
	setSpeakerMapping: request(
		"set-speaker-mapping",
		as<(noteId: number, speakerId: string, displayName: string) => Outcome>(),
	),
	removeSpeakerMapping: request(
		"remove-speaker-mapping",
		as<(noteId: number, speakerId: string) => Outcome>(),
	),
	onMeetingDiarizationComplete: event(
		"meeting-diarization-complete",
		as<{ sessionId?: string; segments: TranscriptSegment[] }>(),
	),
});
