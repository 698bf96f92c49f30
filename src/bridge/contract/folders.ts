import { as, domain, EXPECTED_NOW, event, request } from "#bridge/define.ts";
import type { Outcome, Result, Saved } from "#types/result.ts";
import type { WorkspaceItem } from "#types/store.ts";
import type { FolderNoteCount } from "#types/storeResults.ts";

/** Folders of notes, and the Markdown copies of the notes on disk. */
export const folders = domain({
	getFolders: request("db-get-folders", as<() => WorkspaceItem[]>()),
	createFolder: request("db-create-folder", as<(name: string) => Saved<"folder", WorkspaceItem>>()),
	renameFolder: request(
		"db-rename-folder",
		as<(id: number, name: string) => Saved<"folder", WorkspaceItem>>(),
	),
	/** Deletes its notes as well. */
	deleteFolder: request("db-delete-folder", as<(id: number) => Result<{ id: number; noteIds: number[] }>>()),
	getFolderNoteCounts: request("db-get-folder-note-counts", as<() => FolderNoteCount[]>()),

	noteFilesSetEnabled: request(
		"note-files-set-enabled",
		as<(enabled: boolean, customPath?: string, options?: { skipRebuild?: boolean }) => Outcome>(),
	),
	/** Once, until a file can be written again. */
	onNoteFilesFailed: event("note-files-failed", as<{ path: string }>(), EXPECTED_NOW),
	noteFilesSetPath: request("note-files-set-path", as<(path: string) => Outcome>()),
	noteFilesRebuild: request("note-files-rebuild", as<() => Outcome>()),
	/** Wherever copies have ever been written, but for our own. */
	noteFilesGetChosenFolders: request("note-files-get-chosen-folders", as<() => string[]>()),
	noteFilesGetDefaultPath: request("note-files-get-default-path", as<() => string>()),
	noteFilesPickFolder: request("note-files-pick-folder", as<() => { canceled: boolean; path?: string }>()),
	showNoteFile: request("show-note-file", as<(noteId: number) => Outcome>()),
	showFolderInExplorer: request("show-folder-in-explorer", as<(folderName: string) => Outcome>()),
});
