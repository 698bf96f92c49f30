import type { DatabaseManager } from "#helpers/store/databaseManager.ts";
import type { NotesAgentScope } from "#types/chat.ts";
import type { ListedNote, NoteBrew, NoteItem, WorkspaceItem } from "#types/store.ts";
import { oneLine } from "#utils/chat/loose.ts";

export type NotesReader = Pick<
	DatabaseManager,
	"getNote" | "getListedNotes" | "getFolders" | "getShownBrews" | "getSpeakerMappings" | "searchNotesForAgent"
>;

/** One note is a list of one, and a scope that nobody can make sense of has none. */
export type ReadScope = Exclude<NotesAgentScope, { kind: "note" }>;

export function normalizeScope(scope: unknown): ReadScope {
	if (scope == null) return { kind: "all" };
	const { kind, folderId, noteId, noteIds } = scope as Partial<Record<string, unknown>>;
	if (kind === "all") return { kind };
	if (kind === "workspace" && Number.isInteger(folderId)) return { kind, folderId: folderId as number };
	const listed = kind === "note" ? [noteId] : kind === "attached" && Array.isArray(noteIds) ? noteIds : [];
	return { kind: "attached", noteIds: listed.filter((id) => Number.isInteger(id)) };
}

type Placed = Pick<NoteItem, "id" | "folder_id" | "deleted_at">;
export function isInScope<N extends Placed>(note: N | null, scope: ReadScope): note is N {
	if (!note || note.deleted_at) return false;
	if (scope.kind === "workspace") return note.folder_id === scope.folderId;
	return scope.kind === "all" || scope.noteIds.includes(note.id);
}

/** They come from invitations and other programs too, and stand beside every result. */
const MAX_NAME_CHARS = 200;
export const shownName = (name: string): string => oneLine(name, MAX_NAME_CHARS);

/** Field by field: a column that joins the store later doesn't reach a model unnoticed. */
export const noteSummary = (note: ListedNote, folders: readonly WorkspaceItem[]) => ({
	id: note.id,
	title: shownName(note.title),
	note_type: note.note_type,
	workspace_id: note.folder_id,
	workspace: folders.filter(({ id }) => id === note.folder_id).map(({ name }) => shownName(name))[0] ?? null,
	parent_note_id: note.parent_note_id,
	created_at: note.created_at,
	updated_at: note.updated_at,
});

type AgentBrew = Pick<NoteBrew, "created_at" | "source_transcription_id" | "content"> & {
	/** Null: from the days when a note had one summary, without a row of its own. */
	id: number | null;
	name: string;
};

/** The newest first. */
export function brewHistory(store: Pick<NotesReader, "getShownBrews">, note: ListedNote): AgentBrew[] {
	const brews = store.getShownBrews(note);
	const content = note.enhanced_content ?? "";
	if (brews.length === 0 && content.trim()) {
		return [
			{ id: null, name: "Summary", created_at: note.updated_at, source_transcription_id: null, content },
		];
	}
	return brews.map(({ id, action_name: name, created_at, source_transcription_id, content }) => ({
		id,
		name,
		created_at,
		source_transcription_id,
		content,
	}));
}
