import type { DatabaseManager } from "#helpers/store/databaseManager.ts";
import type { NoteFiles } from "#helpers/store/mirror/noteFiles.ts";
import type { RecordingChanges } from "#helpers/transcript/recordingChanges.ts";
import { afterAnswer } from "#helpers/windows/broadcast.ts";
import type { WorkspaceItem } from "#types/store.ts";
import type { DeletedNotes } from "./deletedNotes.ts";
import type { NoteChanges } from "./noteChanges.ts";

interface FolderChangesNeeds {
	databaseManager: Pick<DatabaseManager, "getFolderName" | "deleteFolder" | "getEndedRecordings">;
	noteFiles: Pick<NoteFiles, "createFolder" | "renameFolder" | "removeFolder" | "forget">;
	deletedNotes: Pick<DeletedNotes, "tidyIndex">;
	noteChanges: Pick<NoteChanges, "changed" | "deleted">;
	recordingChanges: Pick<RecordingChanges, "deleteTranscriptions">;
}

/**
 * What follows a written folder, whoever wrote it: note files and search are brought up to date after the writer's answer.
 * Windows aren't told; they read their folders again themselves.
 */
export class FolderChanges {
	constructor(private readonly hub: FolderChangesNeeds) {}

	added({ name }: WorkspaceItem): void {
		afterAnswer("Creating a folder of files", () => this.hub.noteFiles.createFolder(name));
	}
	renamed({ name }: WorkspaceItem, oldName: string): void {
		afterAnswer("Renaming a folder of files", () => this.hub.noteFiles.renameFolder(oldName, name));
	}

	/** Its notes go with it, and what was recorded into them. */
	deleteFolder(id: number) {
		const name = this.hub.databaseManager.getFolderName(id);
		const deleted = this.hub.databaseManager.deleteFolder(id);
		if (!deleted.success) return deleted;
		const { notes, heirs } = deleted;
		const noteIds = notes.map((note) => note.id);
		this.hub.noteChanges.deleted(noteIds);
		for (const heir of heirs) this.hub.noteChanges.changed(heir);
		this.hub.recordingChanges.deleteTranscriptions(this.hub.databaseManager.getEndedRecordings(noteIds));
		afterAnswer("Deleting a folder of files", async () => {
			await this.hub.noteFiles.removeFolder(name, notes);
			await this.hub.noteFiles.forget(notes);
		});
		if (notes.length > 0) this.hub.deletedNotes.tidyIndex();
		return { success: true as const, id, noteIds };
	}
}
