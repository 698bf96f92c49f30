import { as, domain, optional, request } from "#bridge/define.ts";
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

	noteFilesSetEnabled: optional(
		request(
			"note-files-set-enabled",
			as<(enabled: boolean, customPath?: string, options?: { skipRebuild?: boolean }) => Outcome>(),
		),
	),
	noteFilesSetPath: optional(request("note-files-set-path", as<(path: string) => Outcome>())),
	noteFilesRebuild: optional(request("note-files-rebuild", as<() => Outcome>())),
	noteFilesGetDefaultPath: optional(request("note-files-get-default-path", as<() => string>())),
	noteFilesPickFolder: optional(
		request("note-files-pick-folder", as<() => { canceled: boolean; path?: string }>()),
	),
	showNoteFile: optional(request("show-note-file", as<(noteId: number) => Outcome>())),
	showFolderInExplorer: optional(request("show-folder-in-explorer", as<(folderName: string) => Outcome>())),
});
