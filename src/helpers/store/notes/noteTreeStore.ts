import type { BrewsStore } from "#helpers/store/brews/brews.ts";
import type { TranscriptionsStore } from "#helpers/store/recordings/transcriptions.ts";
import { contentTables } from "#helpers/store/schema/contentTables.ts";
import type { StoreContext } from "#helpers/store/storeContext.ts";
import type { NoteItem } from "#types/store.ts";
import type { NestResult, SubnoteInput } from "#types/storeResults.ts";
import { canCreateChild, canNest, type TreeNote } from "#utils/notes/noteTree.ts";
import type { NotesStore } from "./notes.ts";

/** What a deleted note's row still has to say. Every other text of it goes, also one that a later version adds. */
const OUTLIVING: readonly string[] = [
	"note_type",
	"calendar_event_id",
	"client_note_id",
	"cloud_id",
	"sync_status",
	"deleted_at",
] satisfies (keyof NoteItem)[];
const mortal = Object.entries(contentTables.notes!.columns).filter(
	([name, type]) => type.startsWith("TEXT") && !OUTLIVING.includes(name),
);
const WORDS = mortal.map(([name]) => name).join(", ");
const NO_WORDS = mortal.map(([, type]) => (type.includes("NOT NULL") ? "''" : "NULL")).join(", ");

export type NoteTreeStore = ReturnType<typeof noteTreeStore>;

export const noteTreeStore = (
	ctx: StoreContext,
	notes: Pick<NotesStore, "getNote" | "saveNote">,
	recordings: Pick<TranscriptionsStore, "showRecordingsOfDeletedNotes">,
	brews: Pick<BrewsStore, "releaseBrews">,
) => {
	/**
	 * All that the rules look at: the live notes above the new parent, and those below the note. CROSS JOIN looks up just
	 * these; left to itself, SQLite reads the index of all notes.
	 */
	const relativesOf = (noteId: number | null, parentId: number): TreeNote[] =>
		ctx
			.sql<TreeNote>(
				`WITH RECURSIVE above(id) AS (
					SELECT ? UNION SELECT n.parent_note_id FROM notes n JOIN above ON n.id = above.id
					WHERE n.parent_note_id IS NOT NULL AND n.deleted_at IS NULL
				), below(id) AS (
					SELECT ? UNION SELECT n.id FROM notes n JOIN below ON n.parent_note_id = below.id
					WHERE n.deleted_at IS NULL
				)
				SELECT n.id, n.parent_note_id, n.folder_id
				FROM (SELECT id FROM above UNION SELECT id FROM below) relative CROSS JOIN notes n ON n.id = relative.id
				WHERE n.deleted_at IS NULL ORDER BY n.id`,
			)
			.all(parentId, noteId);
	const isLive = (note: NoteItem | null): note is NoteItem => note !== null && note.deleted_at === null;

	const setNoteParent = ctx.attempt(
		"Error setting note parent",
		"notes",
		(noteId: number, parentId: number | null = null): NestResult => {
			if (!isLive(notes.getNote(noteId))) return { success: false, reason: "generic" };
			if (parentId !== null) {
				const verdict = canNest(relativesOf(noteId, Number(parentId)), noteId, parentId);
				if (!verdict.ok) return { success: false, reason: verdict.reason };
			}
			ctx
				.sql(
					`UPDATE notes SET parent_note_id = ?, sync_status = 'pending', updated_at = datetime('now')
					WHERE id = ?`,
				)
				.run(parentId === null ? null : Number(parentId), noteId);
			return { success: true, note: notes.getNote(noteId) as NoteItem };
		},
	);

	return {
		/** null detaches the note. */
		setNoteParent,

		/**
		 * Undoes a deletion: the note is where it was, if its parent is still there, and has the sub-notes again that are
		 * still where the deletion moved them. Null when it is gone for good.
		 */
		restoreNote: ctx.attempt(
			"Error restoring note",
			"notes",
			({ id, parent_note_id, updated_at }: NoteItem, childIds: readonly number[]) =>
				ctx.transaction(() => {
					if (!notes.getNote(id)?.deleted_at) return null;
					recordings.showRecordingsOfDeletedNotes(id);
					ctx
						.sql(
							`UPDATE notes SET deleted_at = NULL, sync_status = 'pending', updated_at = ?, parent_note_id =
								(SELECT p.id FROM notes p WHERE p.id = ? AND p.folder_id IS notes.folder_id AND p.deleted_at IS NULL)
							WHERE id = ?`,
						)
						.run(updated_at, parent_note_id, id);
					const children = childIds
						.filter((childId) => notes.getNote(childId)?.parent_note_id === parent_note_id)
						.map((childId) => setNoteParent(childId, id));
					return {
						note: notes.getNote(id) as NoteItem,
						children: children.flatMap((nested) => (nested.success ? nested.note : [])),
					};
				}),
		),

		/**
		 * Of this deleted note, or of all, only a row without a word stays: other computers have to hear of the deletion.
		 * Summaries that another note still shows go on there. Answers those notes, and whether there were any words.
		 */
		emptyDeletedNotes: ctx.attempt("Error emptying deleted notes", "notes", (noteId: number | null = null) =>
			ctx.transaction(() => {
				const deleted = "SELECT id FROM notes WHERE deleted_at > '' AND id = coalesce(?, id)";
				const heirs = brews.releaseBrews(deleted, noteId);
				ctx.sql(`DELETE FROM speaker_mappings WHERE note_id IN (${deleted})`).run(noteId);
				const { changes } = ctx
					.sql(
						`UPDATE notes SET (${WORDS}) = (${NO_WORDS})
						WHERE id IN (${deleted}) AND concat(${WORDS}) <> ''`,
					)
					.run(noteId);
				return { heirs, hadWords: changes > 0 };
			}),
		),

		/** Without an id, all of them. */
		getDeletedNotes: ctx.attempt("Error getting deleted notes", "notes", (noteId: number | null = null) =>
			ctx
				.sql<Pick<NoteItem, "id" | "created_at">>(
					"SELECT id, created_at FROM notes WHERE deleted_at > '' AND id = coalesce(?, id)",
				)
				.all(noteId),
		),

		createSubnote: ctx.attempt(
			"Error creating sub note",
			"notes",
			(parentId: number, input: Partial<SubnoteInput> = {}): NestResult => {
				const parent = notes.getNote(parentId);
				if (!isLive(parent)) return { success: false, reason: "generic" };
				const brewId = input.sourceBrewId == null ? null : Number(input.sourceBrewId);
				// A window knows its latest notes only, and offers to make it once more
				const made = ctx
					.sql<NoteItem>(
						"SELECT * FROM notes WHERE parent_note_id = ? AND source_brew_id = ? AND deleted_at IS NULL",
					)
					.get(parent.id, brewId);
				if (made) return { success: true, note: made };
				const verdict = canCreateChild(relativesOf(null, parent.id), parent.id);
				if (!verdict.ok) return { success: false, reason: verdict.reason };
				const id = ctx.transaction(() => {
					const { note } = notes.saveNote(
						String(input.title ?? "").trim() || "Untitled Note",
						String(input.content ?? ""),
						parent.note_type || "personal",
						null,
						null,
						parent.folder_id,
					);
					ctx
						.sql("UPDATE notes SET parent_note_id = ?, source_brew_id = ? WHERE id = ?")
						.run(parent.id, brewId, note.id);
					return note.id;
				});
				return { success: true, note: notes.getNote(id) as NoteItem };
			},
		),

		/** Marks of older releases, which kept such notes from being brewed. */
		clearAllSpeakerReviewHolds: (): number =>
			ctx
				.sql(
					`UPDATE notes SET speaker_review_state = NULL, speaker_review_state_at = NULL
					WHERE speaker_review_state IS NOT NULL`,
				)
				.run().changes,
	};
};
