import {
	deleteTranscription,
	type TranscriptionsNeeds,
} from "#helpers/ipc/transcript/transcriptionsHandlers.ts";
import type { NoteChanges } from "#helpers/notes/noteChanges.ts";
import type { NoteType, NoteUpdates } from "#types/store.ts";

export interface CliHub extends TranscriptionsNeeds {
	noteChanges: NoteChanges;
}
interface CliRequest {
	id: number;
	query: URLSearchParams;
	body: Record<string, unknown>;
}
/** Nothing to answer but that it was done. */
export const NO_CONTENT = Symbol("no content");
export interface CliRoute {
	method: string;
	/** ":id" stands for a number. */
	path: string;
	/** 200 when absent. */
	status?: number;
	answer(request: CliRequest): object | typeof NO_CONTENT;
}

export const notFound = (message: string): Error => Object.assign(new Error(message), { code: "NOT_FOUND" });
export const invalid = (message: string): Error => Object.assign(new Error(message), { code: "VALIDATION" });

const list = (data: object[]) => ({ data, has_more: false, next_cursor: null });

/** An absent number takes the default, an unreadable one is the store's to refuse. */
const numberOf = (query: URLSearchParams, name: string, missing: number): number =>
	query.get(name) ? Number(query.get(name)) : missing;

/** The store may also refuse without throwing. */
function written<T>(kind: string, result: { success: boolean; error?: string }, record: T | undefined): T {
	if (!result.success || !record) throw new Error(result.error || `Failed to write ${kind}`);
	return record;
}

/** The first fitting route answers. */
export const cliRoutes = (hub: CliHub): CliRoute[] => {
	const { databaseManager: store, noteChanges } = hub;
	const existing = <T extends { deleted_at: string | null }>(record: T | null, name: string): { data: T } => {
		if (!record || record.deleted_at) throw notFound(`${name} not found`);
		return { data: record };
	};

	return [
		{ method: "GET", path: "/v1/health", answer: () => ({ data: { ok: true, version: 1 } }) },

		{
			method: "GET",
			path: "/v1/notes/list",
			answer: ({ query }) => {
				const folder = numberOf(query, "folder_id", 0) || null;
				return list(
					store.getNotes(query.get("note_type") as NoteType, numberOf(query, "limit", 100), folder),
				);
			},
		},
		{
			method: "GET",
			path: "/v1/notes/search",
			answer: ({ query }) => {
				const wanted = query.get("q") ?? "";
				if (!wanted.trim()) throw invalid("Search query is required");
				return list(store.searchNotes(wanted, numberOf(query, "limit", 20)));
			},
		},
		{ method: "GET", path: "/v1/notes/:id", answer: ({ id }) => existing(store.getNote(id), `Note ${id}`) },
		{
			method: "POST",
			path: "/v1/notes/create",
			status: 201,
			answer: ({ body }) => {
				const { title, content, note_type, source_file, audio_duration_seconds, folder_id } = body;
				const saved = store.saveNote(
					(title ?? "Untitled Note") as string,
					(content ?? "") as string,
					(note_type ?? "personal") as NoteType,
					(source_file ?? null) as string | null,
					(audio_duration_seconds ?? null) as number | null,
					(folder_id ?? null) as number | null,
				);
				const note = written("note", saved, saved.note);
				noteChanges.added(note);
				return { data: note };
			},
		},
		{
			method: "PATCH",
			path: "/v1/notes/:id",
			answer: ({ id, body }) => {
				const result = store.updateNote(id, body as NoteUpdates);
				const note = written("note", result, result.note);
				noteChanges.changed(note);
				for (const moved of result.cascaded ?? []) noteChanges.moved(moved);
				return { data: note };
			},
		},
		{
			method: "DELETE",
			path: "/v1/notes/:id",
			answer: ({ id }) => {
				if (!noteChanges.deleteNote(id).success) throw notFound(`Note ${id} not found`);
				return NO_CONTENT;
			},
		},

		{ method: "GET", path: "/v1/folders/list", answer: () => list(store.getFolders()) },
		{
			method: "POST",
			path: "/v1/folders/create",
			status: 201,
			answer: ({ body }) => {
				const result = store.createFolder(body.name as string);
				return { data: written("folder", result, "folder" in result ? result.folder : undefined) };
			},
		},

		{
			method: "GET",
			path: "/v1/transcriptions/list",
			answer: ({ query }) => list(store.getTranscriptions(numberOf(query, "limit", 50))),
		},
		{
			method: "GET",
			path: "/v1/transcriptions/:id",
			answer: ({ id }) => existing(store.getTranscriptionById(id), `Transcription ${id}`),
		},
		{
			method: "DELETE",
			path: "/v1/transcriptions/:id",
			answer: ({ id }) => {
				if (!deleteTranscription(hub, id).success) throw notFound(`Transcription ${id} not found`);
				return NO_CONTENT;
			},
		},
		{
			method: "DELETE",
			path: "/v1/transcriptions/:id/audio",
			answer: ({ id }) => {
				if (!hub.audioStorageManager.deleteAudio(id).success)
					throw new Error(`Failed to delete audio for transcription ${id}`);
				store.updateTranscriptionAudio(id, { hasAudio: false });
				return NO_CONTENT;
			},
		},
	];
};
