import type { DatabaseManager } from "#helpers/store/databaseManager.ts";
import type { NoteFiles } from "#helpers/store/mirror/noteFiles.ts";
import { afterAnswer, type Broadcasting } from "#helpers/windows/broadcast.ts";
import type { NoteItem } from "#types/store.ts";
import type { NoteDeleteResult } from "#types/storeResults.ts";

/** Speaker names and repairs rewrite a transcript several times in a row; one brew comes after the last. */
const REWRITE_BREW_DELAY_MS = 25_000;
/** A workspace may have had 100,000 notes. What windows hear and ask meanwhile would stand in line behind all of them. */
const TOLD_AT_ONCE = 100;
const TELLING_PAUSE_MS = 20;

interface NoteChangesNeeds extends Pick<Broadcasting, "broadcastNextTurn"> {
	databaseManager: Pick<DatabaseManager, "deleteNote">;
	noteFiles: Pick<NoteFiles, "write" | "remove">;
	/** Search by meaning; does nothing until it is ready. */
	vectorIndex: { upsertNote(note: NoteItem): unknown; deleteNote(id: number): unknown };
}

/**
 * What follows a written note, whoever wrote it: windows hear of it, search and note files are brought up to date, new
 * words are brewed. All of it comes after the writer's answer and can't change it.
 */
export class NoteChanges {
	/** Runs only for notes that brew on their own, after its usual delay when none is given. Made later than this. */
	autoBrewRunner: { scheduleFromNote(note: NoteItem, delayMs?: number): unknown } = { scheduleFromNote() {} };

	constructor(private readonly hub: NoteChangesNeeds) {}

	added(note: NoteItem): void {
		this.hub.broadcastNextTurn("note-added", note);
		this.refresh(note);
	}
	/** `replaced`: see `onNoteUpdated`. */
	changed(note: NoteItem, replaced?: string): void {
		this.hub.broadcastNextTurn("note-updated", replaced === undefined ? note : { ...note, replaced });
		this.refresh(note);
	}
	/** To another folder or parent; its words are the same. */
	moved(note: NoteItem): void {
		this.hub.broadcastNextTurn("note-updated", note);
		this._copy(note);
	}

	/** Search and note files, where windows know already. */
	refresh(note: NoteItem): void {
		if (note.deleted_at) return;
		afterAnswer("Indexing a note", () => this.hub.vectorIndex.upsertNote(note));
		this._copy(note);
	}
	/** After words were added; after the usual delay. */
	brew(note: NoteItem, delayMs?: number): void {
		if (!note.deleted_at) this.autoBrewRunner.scheduleFromNote(note, delayMs);
	}
	brewRewritten(note: NoteItem): void {
		this.brew(note, REWRITE_BREW_DELAY_MS);
	}

	deleteNote(id: number): NoteDeleteResult {
		const deleted = this.hub.databaseManager.deleteNote(id);
		if (!deleted.success) return deleted;
		this.deleted([id]);
		for (const child of deleted.promoted ?? []) this.moved(child);
		afterAnswer("Deleting a note's files", () => this.hub.noteFiles.remove(id));
		return deleted;
	}
	/** Note files are the caller's. */
	deleted(ids: readonly number[]): void {
		for (const id of ids.slice(0, TOLD_AT_ONCE)) {
			this.hub.broadcastNextTurn("note-deleted", { id });
			afterAnswer("Taking a note out of the index", () => this.hub.vectorIndex.deleteNote(id));
		}
		const others = ids.slice(TOLD_AT_ONCE);
		if (others.length > 0) setTimeout(() => this.deleted(others), TELLING_PAUSE_MS).unref();
	}

	private _copy(note: NoteItem): void {
		if (!note.deleted_at) afterAnswer("Writing a note's files", () => this.hub.noteFiles.write(note));
	}
}
