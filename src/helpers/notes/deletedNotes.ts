import { debugLogger } from "#helpers/app/debugLogger.ts";
import type { DatabaseManager } from "#helpers/store/databaseManager.ts";
import type { NoteFiles } from "#helpers/store/mirror/noteFiles.ts";
import type { RecordingChanges } from "#helpers/transcript/recordingChanges.ts";
import type { Saved } from "#types/result.ts";
import type { NoteItem } from "#types/store.ts";
import type { NoteDeleteResult } from "#types/storeResults.ts";
import { findUnsummarised } from "#utils/brews/input/resolveAutoBrewScope.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import type { NoteChanges } from "./noteChanges.ts";

/** Between two pieces the windows get their answers. */
const TIDY_PAUSE_MS = 20;
/** Somebody reads the store. */
const READ_PAUSE_MS = 1000;

interface DeletedNotesNeeds {
	databaseManager: Pick<
		DatabaseManager,
		| "emptyDeletedNotes"
		| "emptyLog"
		| "forgetFormerWords"
		| "getDeletedNotes"
		| "getNote"
		| "getRecordingTimes"
		| "restoreNote"
		| "showRecordingsOfDeletedNotes"
	>;
	noteChanges: Pick<NoteChanges, "added" | "changed" | "moved" | "brew" | "deleteNote">;
	recordingChanges: Pick<RecordingChanges, "deleteTranscriptions">;
	noteFiles: Pick<NoteFiles, "forget">;
}

/** As it was, with the sub-notes that took its place. */
interface DeletedNote {
	note: NoteItem;
	childIds: number[];
}

/**
 * A deleted note can be brought back for as long as a window offers that, and its recordings are only out of sight. Then
 * all of it goes for good, sound and words: people were recorded there who believe them deleted. Only summaries whose chips
 * were copied into other notes stay, in those.
 */
export class DeletedNotes {
	private readonly restorable = new Map<number, DeletedNote>();
	private tidying: NodeJS.Timeout | undefined;
	private emptying: NodeJS.Timeout | undefined;

	constructor(private readonly hub: DeletedNotesNeeds) {
		// After a crash nobody offers anything any more.
		inBackground(debugLogger, "Emptying deleted notes", () => this._empty());
	}

	delete(id: number): NoteDeleteResult {
		const note = this.hub.databaseManager.getNote(id);
		const deleted = this.hub.noteChanges.deleteNote(id);
		const childIds = (deleted.promoted ?? []).map((child) => child.id);
		if (deleted.success && note) this.restorable.set(id, { note, childIds });
		return deleted;
	}
	restore(id: number): Saved<"note", NoteItem> {
		const deleted = this.restorable.get(id);
		const restored = deleted && this.hub.databaseManager.restoreNote(deleted.note, deleted.childIds);
		if (!restored) return { success: false, error: "Note not found" };
		this.restorable.delete(id);
		this._keepNested(deleted);
		this.hub.noteChanges.added(restored.note);
		for (const child of restored.children) this.hub.noteChanges.moved(child);
		// Their summary may have been due meanwhile.
		const unread = findUnsummarised(this.hub.databaseManager.getRecordingTimes(id));
		if (unread.length > 0) this.hub.noteChanges.brew(restored.note);
		return { success: true, note: restored.note };
	}
	/** Notes that were one in the other and are both deleted can come back in any order. */
	private _keepNested({ note: { id, parent_note_id: parentId }, childIds }: DeletedNote): void {
		this.restorable.get(Number(parentId))?.childIds.push(id);
		for (const child of childIds.map((childId) => this.restorable.get(childId)))
			if (child?.note.parent_note_id === parentId) child.note = { ...child.note, parent_note_id: id };
	}
	/** Nobody offers to bring it back any more. */
	forget(id: number): void {
		this.restorable.delete(id);
		this._empty(id);
	}

	/** Of all deleted notes without an id. */
	private _empty(noteId?: number): void {
		const ids = this.hub.databaseManager.showRecordingsOfDeletedNotes(noteId);
		if (ids.length > 0) this.hub.recordingChanges.deleteTranscriptions(ids);
		const { heirs, hadWords } = this.hub.databaseManager.emptyDeletedNotes(noteId);
		for (const heir of heirs) this.hub.noteChanges.changed(heir);
		if (hadWords) this.tidyIndex();
		const gone = this.hub.databaseManager.getDeletedNotes(noteId);
		inBackground(debugLogger, "Deleting the files of deleted notes", this.hub.noteFiles.forget(gone));
	}
	/** Words that were deleted can be read in the store's files for a while: those of notes also in the search index. */
	tidyIndex(): void {
		clearTimeout(this.tidying);
		this.tidying = setTimeout(() => {
			if (this.hub.databaseManager.forgetFormerWords()) this.tidyIndex();
			else this.tidyLog();
		}, TIDY_PAUSE_MS).unref();
	}
	tidyLog(pauseMs = TIDY_PAUSE_MS): void {
		clearTimeout(this.emptying);
		this.emptying = setTimeout(() => {
			if (!this.hub.databaseManager.emptyLog()) this.tidyLog(READ_PAUSE_MS);
		}, pauseMs).unref();
	}
}
