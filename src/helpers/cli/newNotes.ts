import type { NoteChanges } from "#helpers/notes/noteChanges.ts";
import type { DatabaseManager } from "#helpers/store/databaseManager.ts";
import type { NoteItem } from "#types/store.ts";

/** A script may write thousands of notes within seconds. Windows draw their list for each, and would answer nobody meanwhile. */
const TOGETHER_MS = 2000;
/** As many as the list of a workspace shows. */
const SHOWN = 50;

interface NewNotesNeeds {
	databaseManager: Pick<DatabaseManager, "getNote">;
	noteChanges: Pick<NoteChanges, "added" | "refresh">;
}

/** Windows hear of the first new note at once, then of each workspace's latest of two seconds; search and note files get them all. */
export class NewNotes {
	/** By workspace. Null: the next one is the first. */
	private waiting: Map<number | null, number[]> | null = null;

	constructor(private readonly hub: NewNotesNeeds) {}

	add(note: NoteItem): void {
		if (this.waiting) {
			const ids = this.waiting.get(note.folder_id) ?? [];
			ids.push(note.id);
			return void this.waiting.set(note.folder_id, ids);
		}
		this.hub.noteChanges.added(note);
		this._wait();
	}
	private _wait(): void {
		this.waiting = new Map();
		setTimeout(() => this._tell(), TOGETHER_MS).unref();
	}
	private _tell(): void {
		const { databaseManager, noteChanges } = this.hub;
		const workspaces = [...(this.waiting?.values() ?? [])];
		this.waiting = null;
		if (workspaces.length === 0) return;
		this._wait();
		for (const ids of workspaces) {
			for (const [index, id] of ids.entries()) {
				const note = databaseManager.getNote(id); // as it is by now
				if (!note || note.deleted_at) continue;
				if (index < ids.length - SHOWN) noteChanges.refresh(note);
				else noteChanges.added(note);
			}
		}
	}
}
