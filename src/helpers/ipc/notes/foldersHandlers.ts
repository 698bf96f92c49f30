/*
 * Serves the windows' requests about note folders and about the files that mirror the notes on
 * disk. Creating and renaming write to the store first and tell folderChanges only when that
 * succeeded, while deleting is left to folderChanges altogether. Work on the files runs through
 * one helper that turns it into a plain outcome, and showing a file or directory builds on that
 * helper.
 */
import type { folders } from "#bridge/contract/folders.ts";
import type { HandlersOf } from "#bridge/define.ts";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import type { FolderChanges } from "#helpers/notes/folderChanges.ts";
import type { DatabaseManager } from "#helpers/store/databaseManager.ts";
import type { NoteFiles } from "#helpers/store/mirror/noteFiles.ts";
import type { Outcome } from "#types/result.ts";
import type { ShellDialogs, ShellSystem } from "#types/shell.ts";
import { attempt } from "#utils/lib/attempt.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";

export interface FoldersNeeds {
	databaseManager: DatabaseManager;
	folderChanges: FolderChanges;
	noteFiles: NoteFiles;
	dialogs: Pick<ShellDialogs, "openFolder">;
	system: Pick<ShellSystem, "reveal" | "openPath">;
}

/**
 * What run returns is dropped: the outcome tells only whether it got through without throwing.
 */
const carryOut = (failure: string, run: () => unknown): Promise<Outcome> =>
	attempt(debugLogger, { failure, scope: "note-files" }, async () => {
		await run();
		return { success: true };
	});

/** Without success where there is nothing to show. */
async function show(
	failure: string,
	find: () => Promise<string | null>,
	open: (path: string) => Promise<void>,
): Promise<Outcome> {
	// Kept outside the callback, because the outcome of carryOut doesn't tell whether a path was
	// found.
	let path: string | null = null;
	const opened = await carryOut(failure, async () => {
		path = await find();
		if (path) await open(path);
	});
	// Without a path, be it that find gave null or that it threw, the window gets a bare failure.
	// If opening fails, the path is already set and the outcome from attempt is passed on.
	return path ? opened : { success: false };
}

/** Folders, and the directories that hold their notes as Markdown files. */
export const foldersHandlers = (hub: FoldersNeeds) => {
	const { databaseManager: store, folderChanges, noteFiles, system } = hub;

	return {
		getFolders: store.getFolders,
		getFolderNoteCounts: store.getFolderNoteCounts,
		createFolder: (name) => {
			const created = store.createFolder(name);
			if (created.success) folderChanges.added(created.folder);
			return created;
		},
		renameFolder: (id, name) => {
			// Read before the rename, since afterwards the store no longer has the old name to
			// give.
			const oldName = store.getFolderName(id);
			const renamed = store.renameFolder(id, name);
			if (renamed.success) folderChanges.renamed(renamed.folder, oldName);
			return renamed;
		},
		deleteFolder: (id) => folderChanges.deleteFolder(id),

		noteFilesSetEnabled: (isEnabled, customPath, options) =>
			carryOut("Failed to set note-files enabled", () =>
				noteFiles.setEnabled(Boolean(isEnabled), customPath, options ?? {}),
			),
		noteFilesSetPath: (path) => carryOut("Failed to set note-files path", () => noteFiles.setPath(path)),
		noteFilesRebuild: () => carryOut("Failed to rebuild note files", () => noteFiles.rebuild()),
		noteFilesGetChosenFolders: () => noteFiles.chosenFolders(),
		noteFilesGetDefaultPath: () => noteFiles.defaultPath,
		noteFilesPickFolder: async () => {
			try {
				const path = await hub.dialogs.openFolder();
				// A dialog that gives no path counts as canceled.
				return path ? { canceled: false, path } : { canceled: true };
			} catch (error) {
				// The window sees a failed dialog as a canceled one; the reason is found only in
				// the log.
				debugLogger.error("Failed to pick folder", { error: errorMessage(error) }, "note-files");
				return { canceled: true };
			}
		},
		showNoteFile: (noteId) =>
			show(
				"Failed to show note file",
				() => noteFiles.pathOf(noteId),
				(path) => system.reveal(path),
			),
		showFolderInExplorer: (name) =>
			show(
				"Failed to show folder",
				() => noteFiles.folderPath(name),
				(path) => system.openPath(path),
			),
	} satisfies HandlersOf<typeof folders>;
};
