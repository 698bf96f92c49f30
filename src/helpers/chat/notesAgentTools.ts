import { z } from "zod";
import { problemOf } from "#helpers/notes/rowSchemas.ts";
import type { NotesAgentToolContext, NotesAgentToolResult, NotesAgentToolSchema } from "#types/chat.ts";
import type { ListedNote } from "#types/store.ts";
import { parseEventTime } from "#utils/activity/localDays.ts";
import { stripBrewChipsFromContent } from "#utils/brews/brewChipMarkdown.ts";
import { EXCERPT_LENGTH } from "#utils/chat/agentSearch.ts";
import { errorCode, errorMessage } from "#utils/lib/errorMessage.ts";
import { parseStoreTime } from "#utils/store/parseStoreTime.ts";
import { searchNotes } from "./agentNoteSearch.ts";
import { defineTool, type Tool, toolInputSchema } from "./defineTool.ts";
import {
	brewHistory,
	isInScope,
	type NotesReader,
	normalizeScope,
	noteSummary,
	type ReadScope,
	shownName,
} from "./noteRecords.ts";
import { readNote } from "./readNote.ts";
import { renderTranscript } from "./renderTranscript.ts";
import { fit, resolveMaxChars, takeWithin } from "./resultBudget.ts";

/** What never comes from the model: the notes that the chat may read, how long an answer may be, and the user's question. */
export interface ReadContext {
	scope: ReadScope;
	maxChars: number;
	question?: string;
}
export type NotesAgentTool = Tool<ReadContext>;

const id = z.coerce.number().int().positive();
const MAX_LISTED = 500;

/** What the notes agent reads with. None of them changes anything. */
export const buildNotesAgentTools = (store: NotesReader): NotesAgentTool[] => [
	defineTool({
		name: "search_notes",
		description:
			"Search the user's notes by topic. Matches note titles, note text, brews (AI summaries generated earlier from a note) and transcripts. Returns the best notes first, each with where it matched and a short excerpt. Excerpts are not enough to answer from: call get_note on every note you rely on.",
		argsSchema: z.object({
			query: z.string().min(1).describe("Topic words, e.g. 'payment processor decision'"),
			limit: z.int().min(1).max(12).optional().describe("Max results (default 6)"),
		}),
		handler: (args, context: ReadContext) => searchNotes(store, args, context),
	}),
	defineTool({
		name: "get_note",
		description:
			"Read one note: its text, every brew (AI summaries of the note, newest first, each named after the task that produced it) and its transcript as 'Speaker: text' lines. Long sections are shortened and marked truncated. A transcript is the primary record; a brew is a summary of it.",
		argsSchema: z.object({
			id: id.describe("Note id from search_notes or list_notes"),
			include: z
				.array(z.enum(["body", "brews", "transcript"]))
				.optional()
				.describe("Sections to return (default all)"),
			brew_ids: z
				.array(id)
				.optional()
				.describe("Only these brews, by the ids an earlier get_note returned (default all)"),
		}),
		handler: (args, context: ReadContext) => readNote(store, args, context),
	}),
	defineTool({
		name: "list_notes",
		description:
			"List notes, most recently updated first, with their brew names and whether they have a transcript. Use it to see what exists before reading; use get_note to read one.",
		argsSchema: z.object({
			updated_since: z
				.string()
				.optional()
				.describe("ISO date; only notes updated on or after it, e.g. '2026-09-01'"),
			limit: z.int().min(1).max(100).optional().describe("Max results (default 30)"),
		}),
		handler: ({ updated_since = "", limit = 30 }, { scope, maxChars }: ReadContext) => {
			const since = parseEventTime(updated_since).getTime();
			const isRecent = (note: ListedNote) =>
				Number.isNaN(since) || parseStoreTime(note.updated_at).getTime() >= since;
			const found = notesOf(store, scope).filter((note) => isInScope(note, scope) && isRecent(note));
			return takeWithin(describeNotes(store, found.slice(0, limit)), maxChars);
		},
	}),
	defineTool({
		name: "list_workspaces",
		description: "List the user's workspaces (groups of notes) with their ids.",
		argsSchema: z.object({}),
		handler: (_args, { scope }: ReadContext) => {
			// Beside chosen notes their names are needed, too: for a note that is to be saved
			const isAllowed = (folderId: number) =>
				scope.kind === "workspace"
					? folderId === scope.folderId
					: scope.kind === "all" || scope.noteIds.length > 0;
			return store
				.getFolders()
				.filter((folder) => isAllowed(folder.id))
				.map(({ id, name, is_default }) => ({ id, name: shownName(name), is_default: Boolean(is_default) }));
		},
	}),
];

function notesOf(store: NotesReader, scope: ReadScope): ListedNote[] {
	if (scope.kind === "attached") return scope.noteIds.flatMap((id) => store.getNote(id) ?? []);
	return store.getListedNotes(null, MAX_LISTED, scope.kind === "workspace" ? scope.folderId : null);
}

/** One by one: whatever doesn't fit the answer isn't read. */
function* describeNotes(store: NotesReader, notes: readonly ListedNote[]) {
	const folders = store.getFolders();
	for (const note of notes) {
		yield {
			...noteSummary(note, folders),
			brews: brewHistory(store, note).map(({ name }) => name),
			has_transcript: renderTranscript(store.getNote(note.id)?.transcript ?? null) !== "",
			excerpt: fit(stripBrewChipsFromContent(note.content).replace(/\s+/g, " "), EXCERPT_LENGTH).text,
		};
	}
}

export const toolSchemas = (tools: readonly NotesAgentTool[]): NotesAgentToolSchema[] =>
	tools.map((tool) => ({
		name: tool.name,
		description: tool.description,
		parameters: toolInputSchema(tool),
		readOnly: true,
	}));

/** Never throws: a failure is a text for the model. A note out of scope is one that doesn't exist. */
export function callNotesAgentTool(
	tools: readonly NotesAgentTool[],
	name: string,
	args: unknown,
	context?: Partial<NotesAgentToolContext> | null,
): NotesAgentToolResult {
	const tool = tools.find((one) => one.name === name);
	if (!tool) return { ok: false, error: `Unknown tool: ${name}` };
	const { data, error } = tool.argsSchema.safeParse(args ?? {});
	if (error) return { ok: false, error: `Invalid arguments for ${name}: ${problemOf(error)}` };
	try {
		const scope = normalizeScope(context?.scope);
		const maxChars = resolveMaxChars(context?.maxChars);
		return { ok: true, data: tool.handler(data, { scope, maxChars, question: context?.question }) };
	} catch (failure) {
		const message = errorMessage(failure);
		return { ok: false, error: errorCode(failure) === "NOT_FOUND" ? message : `${name} failed: ${message}` };
	}
}
