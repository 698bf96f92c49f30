/*
 * Defines the six read-only tools and what each may give away. The protocol code checks the
 * arguments against a tool's schema, then calls its handler, which queries the store and copies
 * listed fields into a new object. Lists carry shortened texts and the get tools full ones, so a
 * model searches first and then reads by id. A handler that throws becomes an error result for the
 * model.
 */
import { z } from "zod";
import type { DatabaseManager } from "#helpers/store/databaseManager.ts";
import type { ListedNote, NoteItem, NoteType, TranscriptionItem, WorkspaceItem } from "#types/store.ts";
import { shorten } from "#utils/lib/shorten.ts";
import { defineTool, type Tool } from "./defineTool.ts";
import { noteNotFound } from "./readNote.ts";

/**
 * Names only reading methods, so a tool that tried to write wouldn't compile.
 */
export type McpStore = Pick<
	DatabaseManager,
	| "searchListedNotes"
	| "getListedNotes"
	| "getNote"
	| "getFolders"
	| "getTranscriptions"
	| "getTranscriptionById"
>;

/** What leaves the application, in this order. A column that joins the store later stays inside. */
const NOTE_SUMMARY_FIELDS = ["id", "title", "note_type", "folder_id", "created_at", "updated_at"] as const;
/**
 * `satisfies` makes a renamed or misspelled column fail the type check.
 */
const NOTE_DETAIL_FIELDS = [
	...NOTE_SUMMARY_FIELDS,
	"audio_duration_seconds",
	"content",
	"transcript",
	"enhanced_content",
] as const satisfies (keyof NoteItem)[];
const FOLDER_FIELDS = [
	"id",
	"name",
	"is_default",
	"sort_order",
	"created_at",
	"updated_at",
] as const satisfies (keyof WorkspaceItem)[];
const TRANSCRIPTION_SUMMARY_FIELDS = [
	"id",
	"status",
	"note_id",
	"provider",
	"model",
	"has_audio",
	"audio_duration_ms",
	"created_at",
	"timestamp",
] as const;
const TRANSCRIPTION_DETAIL_FIELDS = [
	...TRANSCRIPTION_SUMMARY_FIELDS,
	"text",
	"error_code",
	"error_message",
] as const satisfies (keyof TranscriptionItem)[];

/**
 * Goes by the list and not by the row. A missing value becomes null, as JSON would drop an
 * undefined one and the field with it.
 */
const pick = <T>(row: T, fields: readonly (keyof T)[]): object =>
	Object.fromEntries(fields.map((field) => [field, row[field] ?? null]));

const SNIPPET_LENGTH = 500;
const snippet = (text: string | null): string => shorten((text ?? "").trim(), SNIPPET_LENGTH);

/**
 * Both measure the trimmed text: 500 letters with spaces around them aren't truncated, 501 are.
 */
const summarizeNote = (note: ListedNote) => ({
	...pick(note, NOTE_SUMMARY_FIELDS),
	snippet: snippet(note.content),
	truncated: (note.content ?? "").trim().length > SNIPPET_LENGTH,
});

/**
 * `usual` only goes into the description; the default itself stands in each handler, and the two
 * must be changed together. A number beyond `max` is refused, not lowered.
 */
const limit = (max: number, usual: number) =>
	z.int().min(1).max(max).optional().describe(`Max results (default ${usual})`);
const nothing = z.object({});

/** What other programs of the user may read. */
export const buildMcpTools = (store: McpStore): Tool[] => [
	defineTool({
		name: "search_notes",
		description:
			"Full-text search the user's notes. Returns matching notes with a short snippet; use get_note to read one in full.",
		argsSchema: z.object({ query: z.string().min(1).describe("Search terms"), limit: limit(50, 20) }),
		handler: ({ query, limit = 20 }) => store.searchListedNotes(query, limit).map(summarizeNote),
	}),
	defineTool({
		name: "list_notes",
		description:
			"List the user's notes, most recently updated first, with a short snippet of each. Use get_note to read one in full.",
		argsSchema: z.object({
			note_type: z.string().optional().describe("Filter by note type, e.g. 'personal'"),
			folder_id: z.int().optional().describe("Filter by folder id"),
			limit: limit(100, 50),
		}),
		// Filters that were left out reach the store as null. The cast checks nothing: any string
		// passes as a note type.
		handler: ({ note_type = null, folder_id = null, limit = 50 }) =>
			store.getListedNotes(note_type as NoteType | null, limit, folder_id).map(summarizeNote),
	}),
	defineTool({
		name: "get_note",
		description: "Read one note in full, including its body, transcript and latest brew.",
		argsSchema: z.object({ id: z.int().describe("Note id") }),
		handler: ({ id }) => {
			// The store may still return a deleted note, so that is checked here and answered like
			// an unknown id.
			const note = store.getNote(id);
			if (!note || note.deleted_at) throw noteNotFound(id);
			return pick(note, NOTE_DETAIL_FIELDS);
		},
	}),
	defineTool({
		name: "list_folders",
		description: "List the user's note folders.",
		argsSchema: nothing,
		handler: () => store.getFolders().map((folder) => pick(folder, FOLDER_FIELDS)),
	}),
	defineTool({
		name: "list_transcriptions",
		description:
			"List recent dictations and recordings with a short snippet of each. A transcription with status 'processing' has no text yet.",
		argsSchema: z.object({ limit: limit(100, 50) }),
		// A recording without text yet gets an empty snippet.
		handler: ({ limit = 50 }) =>
			store.getTranscriptions(limit).map((recording) => ({
				...pick(recording, TRANSCRIPTION_SUMMARY_FIELDS),
				snippet: snippet(recording.text),
			})),
	}),
	defineTool({
		name: "get_transcription",
		description: "Read one transcription in full.",
		argsSchema: z.object({ id: z.int().describe("Transcription id") }),
		handler: ({ id }) => {
			const recording = store.getTranscriptionById(id);
			// Deleted recordings count as not found, as with notes.
			if (!recording || recording.deleted_at) {
				throw Object.assign(new Error(`Transcription ${id} not found`), { code: "NOT_FOUND" });
			}
			return pick(recording, TRANSCRIPTION_DETAIL_FIELDS);
		},
	}),
];
