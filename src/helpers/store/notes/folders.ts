/*
 * Keeps the folders that notes are filed in, as rows of a SQLite table. Creating and renaming pass
 * through one name check and answer with the row read back after the write; a refusal is an
 * ordinary answer with success false and a text. Deleting a folder is one transaction that also
 * removes its live notes, and it needs the brews store to release their brews while those notes
 * can still be selected. A folder with a cloud id stays behind as a renamed, marked row, which the
 * folder list leaves out.
 */
import { randomUUID } from "node:crypto";
import type { BrewsStore } from "#helpers/store/brews/brews.ts";
import type { StoreContext } from "#helpers/store/storeContext.ts";
import type { Saved } from "#types/result.ts";
import type { NoteItem, WorkspaceItem } from "#types/store.ts";
import type { FolderNoteCount } from "#types/storeResults.ts";
import { isSafeFolderName } from "#utils/notes/isSafeFolderName.ts";

type FolderAnswer = Saved<"folder", WorkspaceItem>;
const refuse = (error: string) => ({ success: false as const, error });

export type FoldersStore = ReturnType<typeof foldersStore>;

export const foldersStore = (ctx: StoreContext, brews: Pick<BrewsStore, "releaseBrews">) => {
	const find = (id: number | bigint) =>
		ctx.sql<WorkspaceItem>("SELECT * FROM folders WHERE id = ?").get(id) as WorkspaceItem;
	/** Deleted folders count: the name is unique over all rows. */
	const refuseName = (name: string, ownId: number | null): string | null => {
		if (!name) return "Folder name is required";
		if (!isSafeFolderName(name)) return "Folder name contains invalid characters";
		// IS NOT instead of <>, because a new folder has no id yet: comparing with null by <>
		// would match no row, and no name would ever count as taken. With ownId 3, row 3 is
		// skipped, so a folder may keep its own name.
		const isTaken = ctx.sql("SELECT 1 FROM folders WHERE name = ? AND id IS NOT ?").get(name, ownId);
		return isTaken ? "A folder with that name already exists" : null;
	};

	return {
		getFolders: ctx.attempt("Error getting folders", "notes", () =>
			ctx
				.sql<WorkspaceItem>("SELECT * FROM folders WHERE deleted_at IS NULL ORDER BY sort_order, created_at")
				.all(),
		),

		/** Where a note's files go; those without a folder are personal. */
		getFolderName: ctx.attempt("Error getting folder name", "notes", (id: number | null): string =>
			id ? (find(id)?.name ?? "Personal") : "Personal",
		),

		createFolder: ctx.attempt("Error creating folder", "notes", (name: string | null): FolderAnswer => {
			const trimmed = String(name ?? "").trim();
			const refusal = refuseName(trimmed, null);
			if (refusal) return refuse(refusal);
			// An aggregate without GROUP BY yields one row even from an empty table, so the insert
			// happens there too and starts at 1. If the highest sort_order is 1, the new folder
			// gets 2.
			const { lastInsertRowid } = ctx
				.sql(
					`INSERT INTO folders (name, sort_order, client_folder_id, updated_at)
					SELECT ?, coalesce(max(sort_order), 0) + 1, ?, datetime('now') FROM folders`,
				)
				.run(trimmed, randomUUID());
			return { success: true, folder: find(lastInsertRowid) };
		}),

		renameFolder: ctx.attempt(
			"Error renaming folder",
			"notes",
			(id: number, name: string | null): FolderAnswer => {
				const folder = find(id);
				if (!folder) return refuse("Folder not found");
				if (folder.is_default) return refuse("Cannot rename default folders");
				const trimmed = String(name ?? "").trim();
				const refusal = refuseName(trimmed, folder.id);
				if (refusal) return refuse(refusal);
				ctx
					.sql(
						"UPDATE folders SET name = ?, sync_status = 'pending', updated_at = datetime('now') WHERE id = ?",
					)
					.run(trimmed, id);
				return { success: true, folder: find(id) };
			},
		),

		/**
		 * Its notes go with it for good; the answer names them, so that what was made from them can go too, and the notes that
		 * have got summaries of them.
		 */
		deleteFolder: ctx.attempt("Error deleting folder", "notes", (id: number) => {
			const folder = find(id);
			if (!folder) return refuse("Folder not found");
			if (folder.is_default) return refuse("Cannot delete default folders");
			const gone = ctx.transaction(() => {
				// Those that are deleted already can come back as long as a window offers it.
				ctx
					.sql(
						`UPDATE notes SET folder_id = (SELECT id FROM folders WHERE name = 'Personal' AND is_default = 1)
						WHERE folder_id = ? AND deleted_at IS NOT NULL`,
					)
					.run(id);
				// Has to run before the DELETE below: it selects the notes by their folder, and
				// afterwards there would be none to find.
				const heirs = brews.releaseBrews("SELECT id FROM notes WHERE folder_id = ?", id);
				const notes = ctx
					.sql<Pick<NoteItem, "id" | "created_at">>(
						"DELETE FROM notes WHERE folder_id = ? RETURNING id, created_at",
					)
					.all(id);
				// Goes by which notes still exist, so it must follow the DELETE. The names come
				// from this fixed list, since a table name cannot be bound as a parameter.
				for (const table of ["note_brews", "speaker_mappings"])
					ctx.sql(`DELETE FROM ${table} WHERE note_id NOT IN (SELECT id FROM notes)`).run();
				// Folder 3 called "Work" becomes "__deleted_3_Work"; the id in it keeps two
				// deleted folders of the same name apart.
				if (folder.cloud_id) {
					// The old name is free again, and the cloud still learns of the deletion.
					ctx
						.sql(
							`UPDATE folders SET deleted_at = datetime('now'), updated_at = datetime('now'),
								sync_status = 'pending', name = '__deleted_' || id || '_' || name WHERE id = ?`,
						)
						.run(id);
				} else ctx.sql("DELETE FROM folders WHERE id = ?").run(id);
				return { notes, heirs };
			});
			return { success: true as const, id, ...gone };
		}),

		getFolderNoteCounts: ctx.attempt("Error getting folder note counts", "notes", () =>
			ctx
				.sql<FolderNoteCount>(
					"SELECT folder_id, count(*) AS count FROM notes WHERE deleted_at IS NULL GROUP BY folder_id",
				)
				.all(),
		),
	};
};
