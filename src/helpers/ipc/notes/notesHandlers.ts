/*
 * Serves the windows' requests about notes and passes on what follows from each change. A handler
 * writes to the store first and reports to noteChanges only when the result holds a note to
 * report. Content edits also carry along the notes tied to their chips, and transcript edits reach
 * the recordings, running jobs and live call behind the removed lines. Deleting, restoring and
 * unsaved drafts are left to their own helpers. The order matters in several places, because the
 * old state can be read only before the write.
 */
import type { notes } from "#bridge/contract/notes.ts";
import { fromPage, type HandlersOf } from "#bridge/define.ts";
import type { AutoBrewRunner } from "#helpers/brews/autoBrewRunner.ts";
import type { LiveCallTranscriber } from "#helpers/meetings/live/liveCallTranscriber.ts";
import type { DeletedNotes } from "#helpers/notes/deletedNotes.ts";
import type { NoteChanges } from "#helpers/notes/noteChanges.ts";
import type { UnsavedNotes } from "#helpers/notes/unsavedNotes.ts";
import type { DatabaseManager } from "#helpers/store/databaseManager.ts";
import type { RecordingChanges } from "#helpers/transcript/recordingChanges.ts";
import type { TranscriptionJobQueue } from "#helpers/transcript/transcriptionJobQueue.ts";
import type { Broadcasting } from "#helpers/windows/broadcast.ts";
import { sendEvent } from "#helpers/windows/sendEvent.ts";
import type { ShellPage } from "#types/shell.ts";
import type { NoteItem, NoteUpdates } from "#types/store.ts";
import type { NoteUpdateResult } from "#types/storeResults.ts";
import { editNoteTranscript } from "#utils/transcript/applyTranscriptEdit.ts";

export interface NotesNeeds extends Pick<Broadcasting, "broadcastToWindows"> {
	databaseManager: DatabaseManager;
	noteChanges: NoteChanges;
	autoBrewRunner: Pick<AutoBrewRunner, "beginAnew">;
	recordingChanges: Pick<RecordingChanges, "changed">;
	retranscription: { queue: Pick<TranscriptionJobQueue, "cancel"> };
	liveCallTranscriber: Pick<LiveCallTranscriber, "relayRetract">;
	deletedNotes: DeletedNotes;
	unsavedNotes: UnsavedNotes;
	/** Names the other voice of a conversation of two after the note's participants. */
	labelOneOnOne: (note: NoteItem) => void;
}

export const notesHandlers = (hub: NotesNeeds) => {
	const { databaseManager: store, noteChanges, recordingChanges, deletedNotes, unsavedNotes } = hub;

	// The common end of both ways to append a dictation, once the store has written it. The note's
	// change is reported before the completion events go out, and the brewing is asked for last.
	const appended = (page: ShellPage, noteId: number, result: NoteUpdateResult): NoteUpdateResult => {
		const { success, note } = result;
		// A failed append goes back to the caller as it is, and nobody else hears of it.
		if (!success || !note) return result;
		noteChanges.changed(note);
		// An empty transcript is sent as null, so listeners have one form of "none" to deal with.
		const complete = { noteId, noteTitle: note.title, transcript: note.transcript || null };
		sendEvent(page, "dictation-speaker-complete", complete);
		hub.broadcastToWindows("dictation-speaker-complete", complete);
		noteChanges.brew(note);
		return result;
	};

	/** Summaries come along with their chips. */
	const followChips = (noteId: number, before?: string) => {
		for (const note of store.followBrewChips(noteId, before)) noteChanges.changed(note);
	};
	const updateNote = (id: number, updates: NoteUpdates, options?: { over?: string }): NoteUpdateResult => {
		// Must be read before the write, which replaces it. Updates that leave the content alone
		// skip this extra read.
		const before = updates.content === undefined ? undefined : store.getNote(id)?.content;
		const result = store.updateNote(id, updates, options);
		const { success, note, cascaded = [] } = result;
		if (!success || !note) return result;
		// The over option concerns the content, so it isn't passed on when, say, only the title
		// changes.
		noteChanges.changed(note, updates.content === undefined ? undefined : options?.over);
		if (updates.content !== undefined) followChips(id, before);
		// The store also returns the subnotes that the update took along; each of them is
		// announced as moved.
		for (const subnote of cascaded) noteChanges.moved(subnote);
		if (updates.participants) hub.labelOneOnOne(note);
		return result;
	};

	return {
		getNote: store.getNote,
		getNotes: store.getListedNotes,
		searchNotes: store.searchListedNotes,
		// Only notes listed under "personal" are offered, 20 of them unless the window asks for
		// another number.
		getRecentNotesForPicker: (limit = 20) => store.getListedNotes("personal", limit),
		keepUnsavedNote: (noteId, unsaved) => unsavedNotes.keep(noteId, unsaved),
		getUnsavedNote: (noteId) => unsavedNotes.find(noteId),
		getUnsavedNoteIds: () => unsavedNotes.ids(),
		updateNoteCloudId: store.updateNoteCloudId,
		getSpeakerMappings: store.getSpeakerMappings,
		setSpeakerMapping: store.setSpeakerMapping,
		removeSpeakerMapping: store.removeSpeakerMapping,

		saveNote: (...note) => {
			const saved = store.saveNote(...note);
			noteChanges.added(saved.note);
			// A new note has no earlier content, hence no second argument.
			followChips(saved.note.id);
			return saved;
		},
		createSubnote: (parentId, input) => {
			const created = store.createSubnote(parentId, input);
			if (created.success) noteChanges.added(created.note);
			return created;
		},
		updateNote,
		editNoteTranscript: (id, base, edited) => {
			const stored = store.getNote(id)?.transcript ?? null;
			const recordings = store.getTranscriptionsForNote(id);
			// Worked out from the stored transcript, the recordings and both states of the edit,
			// before anything is written.
			const { transcript, shortened } = editNoteTranscript(stored, recordings, { base, edited });
			// The recordings and the note change in one transaction, so that neither keeps lines
			// which the other has lost.
			const result = store.transaction(() => {
				for (const recording of shortened) store.shortenTranscription(recording.id, recording.text);
				return updateNote(id, { transcript });
			});
			// Runs after the transaction, so the recordings read back here already have their
			// shortened text.
			for (const recording of shortened) {
				recordingChanges.changed(store.getTranscriptionById(recording.id)!);
				// What is just being heard once more would bring the lines back
				const job = store.getActiveTranscriptionJobForTranscription(recording.id);
				if (job?.kind === "retranscribe" || job?.kind === "retry") hub.retranscription.queue.cancel(job.id);
			}
			// Fewer lines than before means that some were removed. A mere change of wording keeps
			// the count and skips all of this.
			if (edited.length < base.length) {
				// Lines are matched by id, not by text: with a, b and c in base and a and c in
				// edited, only b is retracted.
				const left = new Set(edited.map((line) => line.id));
				for (const line of base) if (!left.has(line.id)) hub.liveCallTranscriber.relayRetract(line);
				hub.autoBrewRunner.beginAnew(id);
				deletedNotes.tidyLog();
			}
			return result;
		},
		setNoteParent: (noteId, parentId) => {
			const nested = store.setNoteParent(noteId, parentId);
			// The store may refuse the new parent; then nothing is announced and the window gets
			// the refusal.
			if (nested.success) noteChanges.moved(nested.note);
			return nested;
		},
		deleteNote: (id) => deletedNotes.delete(id),
		restoreNote: (id) => deletedNotes.restore(id),
		forgetDeletedNote: (id) => deletedNotes.forget(id),

		appendDictationToNote: fromPage((page, noteId, text) =>
			appended(page, noteId, store.appendDictationToNote(noteId, text)),
		),
		appendDictationSegmentsToNote: fromPage((page, noteId, segments) =>
			appended(page, noteId, store.appendDictationSegmentsToNote(noteId, segments)),
		),
		// Here the segments are replaced and not appended, so brewRewritten is called in place of
		// brew, and no completion event is sent.
		replaceDictationTranscriptSegments: (noteId, segments) => {
			const result = store.replaceNoteTranscriptSegments(noteId, segments);
			if (result.success && result.note) {
				noteChanges.changed(result.note);
				noteChanges.brewRewritten(result.note);
			}
			return result;
		},
	} satisfies Partial<HandlersOf<typeof notes>>;
};
