import type { NoteChanges } from "#helpers/notes/noteChanges.ts";
import type { DatabaseManager } from "#helpers/store/databaseManager.ts";
import type { NoteItem } from "#types/store.ts";

/** A script may write thousands of notes within seconds. Windows draw their list for each, and would answer nobody meanwhile. */
const TOGETHER_MS = 2000;
/** As many as a list shows. */
const SHOWN = 50;

interface NewNotesNeeds {
	databaseManager: Pick<DatabaseManager, "getNote">;
	noteChanges: Pick<NoteChanges, "added" | "refresh">;
}

/** Windows hear of the first new note at once, then of the latest of each two seconds; search and note files get them all. */
export class NewNotes {
	/** Null: the next one is the first. */
	private waiting: number[] | null = null;

	constructor(private readonly hub: NewNotesNeeds) {}

	add(note: NoteItem): void {
		if (this.waiting) return void this.waiting.push(note.id);
		this.hub.noteChanges.added(note);
		this._wait();
	}
	private _wait(): void {
		this.waiting = [];
		setTimeout(() => this._tell(), TOGETHER_MS).unref();
	}
	private _tell(): void {
		const { databaseManager, noteChanges } = this.hub;
		const ids = this.waiting ?? [];
		this.waiting = null;
		if (ids.length === 0) return;
		this._wait();
		for (const [index, id] of ids.entries()) {
			const note = databaseManager.getNote(id); // as it is by now
			if (!note || note.deleted_at) continue;
			if (index < ids.length - SHOWN) noteChanges.refresh(note);
			else noteChanges.added(note);
		}
	}
}
