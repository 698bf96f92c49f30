/*
 * Stores the notes in SQLite: creates, reads, changes and deletes them, and adds dictated words to
 * their transcripts. Changes by a caller go through updateNote, which writes just the listed
 * columns and takes sub-notes along when the folder changes; the transcript methods work out the
 * new text and hand it to the same function. Deleting marks the row instead of removing it, so
 * reads by id still find such a note while the lists leave it out. Steps that belong together,
 * such as moving a note with its sub-notes, share a transaction.
 */
import { randomUUID } from "node:crypto";
import type { MirroredPreferences } from "#helpers/store/preferences.ts";
import { HAS_ENDED, OWNER } from "#helpers/store/recordings/transcriptions.ts";
import { bindable, type StoreContext } from "#helpers/store/storeContext.ts";
import type { ListedNote, NoteItem, NoteType, NoteUpdates } from "#types/store.ts";
import type { NoteDeleteResult, NoteUpdateResult } from "#types/storeResults.ts";
import type { StoredSegment } from "#types/transcript.ts";
import { descendantsOf, type TreeNote } from "#utils/notes/noteTree.ts";
import {
	existingSegmentsFromNoteTranscript,
	isSegmentForm,
	legacyPlainTextSegments,
	serializeTranscriptSegments,
} from "#utils/transcript/storedTranscript.ts";
import { LISTED_COLUMNS } from "./listedColumns.ts";

/**
 * A Record over the keys of NoteUpdates, so that the type check fails when a field is added to
 * that type and not here. The keys are used as column names in the UPDATE.
 */
const changedByWindows: Record<keyof NoteUpdates, true> = {
	title: true,
	content: true,
	enhanced_content: true,
	enhancement_prompt: true,
	enhanced_at_content_hash: true,
	folder_id: true,
	transcript: true,
	calendar_event_id: true,
	participants: true,
	diarization_enabled: true,
	expected_speaker_count: true,
	attached_action_id: true,
	auto_generate_brews: true,
	brew_context_mode: true,
	last_brewed_transcription_at: true,
};
/**
 * The further columns can be set through updateNote too, though they are not part of NoteUpdates.
 */
const writableColumns = [
	...(Object.keys(changedByWindows) as (keyof NoteUpdates)[]),
	"sync_status",
	"deleted_at",
	"client_note_id",
	"cloud_id",
] as const;
type WritableNote = Partial<Pick<NoteItem, (typeof writableColumns)[number]>>;

export type NotesStore = ReturnType<typeof notesStore>;

export const notesStore = (
	ctx: StoreContext,
	preferences: Pick<MirroredPreferences, "defaultAutoGenerateBrews">,
) => {
	// Does not look at deleted_at: callers that want live notes have to check it themselves.
	const find = (id: number | bigint) => ctx.sql<NoteItem>("SELECT * FROM notes WHERE id = ?").get(id) ?? null;
	const defaultFolder = (name: "Personal" | "Meetings") =>
		ctx.sql<{ id: number }>("SELECT id FROM folders WHERE name = ? AND is_default = 1").get(name) ?? null;

	/** The live notes below a note, depth first; reads none of the others. */
	const subtreeOf = (id: number): TreeNote[] => {
		// UNION drops ids that were seen before, so the recursion ends even if parents should form
		// a circle. The walk stops at a deleted note and does not reach what hangs below it.
		const rows = ctx
			.sql<TreeNote>(
				`WITH RECURSIVE below(id) AS (
					SELECT id FROM notes WHERE parent_note_id = ? AND deleted_at IS NULL
					UNION
					SELECT n.id FROM notes n JOIN below ON n.parent_note_id = below.id WHERE n.deleted_at IS NULL
				) SELECT n.id, n.parent_note_id, n.folder_id FROM below CROSS JOIN notes n ON n.id = below.id ORDER BY n.id`,
			)
			.all(id);
		return descendantsOf(rows, id).filter((note) => note.id !== id);
	};

	/** Sub-notes live in their parent's folder: they come along, and a note that moves alone leaves its parent. */
	const moveWithSubtree = (note: NoteItem, folderId: number): NoteItem[] => {
		// The children still point to this note, so detaching it from its parent leaves the
		// subtree below intact. Its own folder is written by updateNote afterwards.
		if (note.parent_note_id) ctx.sql("UPDATE notes SET parent_note_id = NULL WHERE id = ?").run(note.id);
		return subtreeOf(note.id).map(({ id }) => {
			ctx
				.sql(
					`UPDATE notes SET folder_id = ?, sync_status = 'pending', updated_at = datetime('now') WHERE id = ?`,
				)
				.run(folderId, id);
			return find(id) as NoteItem;
		});
	};

	// Makes one list method for each set of columns. The table has the alias n because
	// LISTED_COLUMNS is written with that prefix.
	const latestBy =
		<T>(columns: string) =>
		(noteType: NoteType | null = null, limit: number = 100, folderId: number | null = null): T[] => {
			// Condition and value are kept in pairs, so the placeholders and the bound values
			// cannot get out of step: ("meeting", 5, 2) binds "meeting", 2 and then the limit 5.
			// Null or 0 means no filter.
			const wanted = [
				...(noteType ? [{ condition: "AND note_type = ?", value: noteType }] : []),
				...(folderId ? [{ condition: "AND folder_id = ?", value: folderId }] : []),
			];
			const conditions = wanted.map(({ condition }) => condition).join(" ");
			return ctx
				.sql<T>(
					`SELECT ${columns} FROM notes n WHERE deleted_at IS NULL ${conditions} ORDER BY updated_at DESC LIMIT ?`,
				)
				.all(...wanted.map(({ value }) => value), limit);
		};

	const updateNote = ctx.attempt(
		"Error updating note",
		"notes",
		(id: number, updates: WritableNote, { over }: { over?: string } = {}): NoteUpdateResult => {
			// over is the content that the caller's change is based on. If the stored one differs,
			// nothing is written; a note that does not exist ends here as well.
			if (over !== undefined && find(id)?.content !== over)
				return { success: false, error: "Note has changed" };
			// undefined leaves a column alone, while null is written. Names that are not in the
			// list are dropped without an error.
			const columns = writableColumns.filter((column) => updates?.[column] !== undefined);
			if (columns.length === 0) return { success: false };
			const set = columns.map((column) => `${column} = ?`).join(", ");
			const cascaded = ctx.transaction(() => {
				const folderId = updates.folder_id;
				// Read before the UPDATE, which would overwrite the old folder and hide that this
				// is a move.
				const before = folderId == null ? null : find(id);
				// Number on both sides, so that 2 and "2" are the same folder. A note without a
				// folder counts as 0 and therefore as moved when it gets one.
				const isMove = folderId != null && before && Number(before.folder_id) !== Number(folderId);
				const carried = isMove ? moveWithSubtree(before, folderId) : [];
				// The placeholders in set and the values both follow the order of columns; the id
				// comes last.
				ctx
					.sql(`UPDATE notes SET ${set}, updated_at = datetime('now') WHERE id = ?`)
					.run(...columns.map((column) => bindable(updates[column])), id);
				return carried;
			});
			// An unknown id shows only here: the UPDATE above just matched no row.
			const note = find(id);
			if (!note) return { success: false, error: "Note not found" };
			return { success: true, note, ...(cascaded.length > 0 && { cascaded }) };
		},
	);

	/** Words for a note that was deleted meanwhile are refused: the speaker must learn that they are not kept. */
	const addToTranscript = (
		noteId: number,
		next: (stored: string) => { transcript: string } | { error: string },
	) => {
		const note = find(noteId);
		if (!note || note.deleted_at) return { success: false as const, error: "Note not found" };
		// next gets the stored transcript trimmed, or an empty string if there is none, and
		// answers either the whole new transcript or the reason for a refusal.
		const result = next((note.transcript ?? "").trim());
		return "error" in result ? { success: false as const, error: result.error } : updateNote(noteId, result);
	};

	return {
		saveNote: ctx.attempt(
			"Error saving note",
			"notes",
			(
				title: string,
				content: string,
				noteType: NoteType = "personal",
				sourceFile: string | null = null,
				audioDuration: number | null = null,
				folderId: number | null = null,
			) => {
				// A folder that is given wins over the type. Without one, meetings go to
				// "Meetings" and other types to "Personal"; if that default folder does not exist,
				// the note is saved without any.
				const folder = folderId || defaultFolder(noteType === "meeting" ? "Meetings" : "Personal")?.id;
				const { lastInsertRowid } = ctx
					.sql(
						`INSERT INTO notes (title, content, note_type, source_file, audio_duration_seconds, folder_id,
							client_note_id, auto_generate_brews) VALUES (?, ?, ?, ?, ?, ?, ?, ?)`,
					)
					.run(
						title,
						content,
						noteType,
						sourceFile,
						audioDuration,
						folder ?? null,
						randomUUID(),
						preferences.defaultAutoGenerateBrews,
					);
				// Read back, so that the answer also has the id and what the database filled in.
				return { success: true as const, note: find(lastInsertRowid) as NoteItem };
			},
		),

		/** Finds deleted notes too. */
		getNote: ctx.attempt("Error getting note", "notes", (id: number) => find(id)),

		/** Without reading what it holds. */
		isLiveNote: ctx.attempt(
			"Error getting note",
			"notes",
			(id: number) =>
				ctx.sql("SELECT 1 FROM notes WHERE id = ? AND deleted_at IS NULL").get(id) !== undefined,
		),

		getNotes: ctx.attempt("Error getting notes", "notes", latestBy<NoteItem>("n.*")),
		/** The same for lists. */
		getListedNotes: ctx.attempt("Error getting notes", "notes", latestBy<ListedNote>(LISTED_COLUMNS)),

		/** For work over all notes, which must neither hold them all in memory nor keep everybody waiting. */
		getNotesAfter: ctx.attempt("Error getting notes", "notes", (afterId: number, limit: number = 500) =>
			ctx
				.sql<NoteItem>("SELECT * FROM notes WHERE id > ? AND deleted_at IS NULL ORDER BY id LIMIT ?")
				.all(afterId, limit),
		),

		/** When each note was last changed, in seconds. Read from an index alone, whatever the notes hold. */
		getNoteTimes: ctx.attempt("Error getting notes", "notes", () =>
			ctx
				.sql<Pick<NoteItem, "id" | "folder_id" | "created_at"> & { changedAt: number }>(
					`SELECT id, folder_id, created_at, unixepoch(updated_at) AS changedAt FROM notes
					WHERE deleted_at IS NULL`,
				)
				.all(),
		),

		updateNote,

		appendDictationToNote: ctx.attempt(
			"Error appending dictation to note",
			"notes",
			(noteId: number, text: string | null) =>
				addToTranscript(noteId, (stored) => {
					const words = String(text ?? "").trim();
					if (!words) return { error: "Empty text" };
					// Plain text stays plain: "one" and "two" become two paragraphs. Only a
					// transcript that is already in segment form gets the words as further
					// segments.
					const segments = isSegmentForm(stored) ? existingSegmentsFromNoteTranscript(stored) : null;
					if (!segments) return { transcript: stored ? `${stored}\n\n${words}` : words };
					return {
						transcript: serializeTranscriptSegments([...segments, ...legacyPlainTextSegments(words)]),
					};
				}),
		),

		appendDictationSegmentsToNote: ctx.attempt(
			"Error appending dictation segments to note",
			"notes",
			(noteId: number, segments: readonly StoredSegment[]) =>
				addToTranscript(noteId, (stored) => {
					const lines = spokenLines(segments);
					if (lines.length === 0) return { error: "No segments to append" };
					// Unlike dictated text, segments turn a plain transcript into segment form, as
					// their sources would have no place in plain text.
					const existing = existingSegmentsFromNoteTranscript(stored);
					return { transcript: serializeTranscriptSegments([...existing, ...lines]) };
				}),
		),

		replaceNoteTranscriptSegments: ctx.attempt(
			"Error replacing note transcript segments",
			"notes",
			(noteId: number, segments: readonly StoredSegment[]) =>
				addToTranscript(noteId, () => {
					// What was stored is ignored here, but a list without any words is refused and
					// so cannot wipe the transcript.
					const lines = spokenLines(segments);
					if (lines.length === 0) return { error: "No segments to save" };
					return { transcript: serializeTranscriptSegments(lines) };
				}),
		),

		/** Its children move up to its own parent. Its recordings go out of sight, but for those that are still being recognised. */
		deleteNote: ctx.attempt(
			"Error deleting note",
			"notes",
			(id: number): NoteDeleteResult =>
				ctx.transaction(() => {
					// Collected before anything changes, since the updates below give these notes
					// another parent.
					const children = ctx
						.sql<{ id: number }>(
							"SELECT id FROM notes WHERE parent_note_id = ? AND deleted_at IS NULL ORDER BY id",
						)
						.all(id);
					// Null for a note at the top level, and undefined for an unknown id; in both
					// cases the children end up at the top.
					const grandparent = ctx
						.sql<{ parent_note_id: number | null }>("SELECT parent_note_id FROM notes WHERE id = ?")
						.get(id)?.parent_note_id;
					const promoted = children.map((child) => {
						ctx
							.sql(
								`UPDATE notes SET parent_note_id = ?, sync_status = 'pending', updated_at = datetime('now')
							WHERE id = ?`,
							)
							.run(grandparent ?? null, child.id);
						return find(child.id) as NoteItem;
					});
					// The condition on deleted_at lets a repeated call change no row: it keeps the
					// first time of deletion and answers success false.
					const { changes } = ctx
						.sql(
							`UPDATE notes SET deleted_at = datetime('now'), updated_at = datetime('now'), sync_status = 'pending'
						WHERE id = ? AND deleted_at IS NULL`,
						)
						.run(id);
					// Has to follow the update of the note, because the recordings take over its
					// deleted_at. Those that were deleted earlier keep their own time.
					ctx
						.sql(
							`UPDATE transcriptions SET deleted_at = n.deleted_at FROM notes n
							WHERE n.id = ? AND ${OWNER} = n.id AND transcriptions.deleted_at IS NULL AND ${HAS_ENDED}`,
						)
						.run(id);
					return { success: changes > 0, id, ...(promoted.length > 0 && { promoted }) };
				}),
		),

		/** Where meeting notes are filed. */
		getMeetingsFolder: ctx.attempt("Error getting meetings folder", "gcal", () => defaultFolder("Meetings")),

		updateNoteCloudId: ctx.attempt(
			"Error updating note cloud_id",
			"database",
			(id: number, cloudId: string | null) => {
				// Leaves updated_at and sync_status as they are, so noting the cloud id does not
				// pass for an edit that is waiting to be synced.
				ctx.sql("UPDATE notes SET cloud_id = ? WHERE id = ?").run(cloudId, id);
				return find(id) ?? undefined;
			},
		),
	};
};

/** Lines as they come from a capture: those without words are dropped, and a recording is named by its number only. */
function spokenLines(segments: readonly StoredSegment[]): StoredSegment[] {
	// Anything that is not a list counts as empty, which the callers answer with their own
	// refusal.
	const lines = Array.isArray(segments) ? segments : [];
	// { text: " four ", transcriptionId: "12" } becomes { text: "four", source: "mic" }: the id is
	// taken out first and put back only if it is an integer, and any source other than "system"
	// counts as the microphone.
	return lines
		.filter((line) => String(line?.text ?? "").trim())
		.map(({ transcriptionId, ...line }) => ({
			...line,
			text: String(line.text).trim(),
			source: line.source === "system" ? "system" : "mic",
			...(Number.isInteger(transcriptionId) && { transcriptionId }),
		}));
}
