import { bridge } from "#renderer/app/bridge.ts";
import { i18n } from "#renderer/app/i18n.ts";
import { textOf } from "#utils/chat/loose.ts";
import { cutText } from "#utils/lib/cutText.ts";
import { defineWindowTool, fail, number, text } from "./toolRegistry.ts";

/** Makes the folder when there is none of that name. */
async function resolveFolderByName(
	name: string,
): Promise<{ folderId: number; created: boolean } | { error: string }> {
	const find = async () => {
		const folders = await bridge.getFolders();
		return folders.find((folder) => folder.name.toLowerCase() === name.toLowerCase())?.id;
	};
	const existing = await find();
	if (existing !== undefined) return { folderId: existing, created: false };
	const made = await bridge.createFolder(name);
	if (made.success) return { folderId: made.folder.id, created: true };
	const madeElsewhere = await find();
	if (madeElsewhere !== undefined) return { folderId: madeElsewhere, created: false };
	return { error: made.error || `Failed to create folder "${name}"` };
}

const FOUND_NOTES = 5;
const PREVIEW_CHARS = 500;
export const searchNotesTool = defineWindowTool({
	name: "search_notes",
	readOnly: true,
	description:
		"Search the user's notes using semantic search. Understands meaning and context, not just keywords. Returns matching notes with title, date, relevance score, and a preview of content.",
	properties: {
		query: text("The search query to find relevant notes"),
		limit: number("Maximum number of results to return (default 5)"),
	},
	required: ["query"],
	failure: "Failed to search notes",
	run: async (args) => {
		const query = textOf(args.query);
		const limit = typeof args.limit === "number" ? args.limit : FOUND_NOTES;
		const byMeaning = await bridge.semanticSearchNotes(query, limit).catch(() => null);
		const notes = byMeaning ?? (await bridge.searchNotes(query, limit));
		const data = notes.map(({ id, title, created_at, note_type, content, enhanced_content }) => {
			const preview = cutText(enhanced_content || content, PREVIEW_CHARS);
			return { id, title, date: created_at, type: note_type, content: preview };
		});
		if (data.length === 0) return { success: true, data, displayText: `No notes found for "${query}"` };
		const found = `Found ${data.length} note${data.length === 1 ? "" : "s"} for "${query}"`;
		return { success: true, data, displayText: byMeaning ? `${found} (semantic search)` : found };
	},
});

export const getNoteTool = defineWindowTool({
	name: "get_note",
	readOnly: true,
	description: "Get the full content of a specific note by ID. Use search_notes first to find the note ID.",
	properties: { id: number("The note ID to retrieve") },
	required: ["id"],
	failure: "Failed to get note",
	run: async (args) => {
		const note = await bridge.getNote(Number(args.id));
		if (!note) return fail(`Note with ID ${textOf(args.id)} not found`);
		const { id, title, folder_id, created_at, updated_at } = note;
		const content = note.enhanced_content || note.content;
		const data = { id, title, content, type: note.note_type, folder_id, created_at, updated_at };
		return { success: true, data, displayText: `Retrieved note: "${title}"` };
	},
});

export const createNoteTool = defineWindowTool({
	name: "create_note",
	readOnly: false,
	description:
		"Always call list_folders first. Reuse an existing folder whenever one is a reasonable semantic fit for the note's topic (e.g. a story goes into an existing 'Stories' folder), even if the user didn't name it. Only pass a new folder name when nothing existing fits. Creates a note with title, content, and optional folder (auto-created if missing).",
	properties: {
		title: text("The title of the note"),
		content: text("The content of the note"),
		folder: text("Folder name for the note. Created automatically if it does not exist."),
	},
	required: ["title", "content"],
	failure: "Failed to create note",
	run: async (args) => {
		const [title, content, folder] = [textOf(args.title), textOf(args.content), textOf(args.folder)];
		const place = folder ? await resolveFolderByName(folder) : null;
		if (place && "error" in place) return fail(place.error);
		const saved = await bridge.saveNote(title, content, "personal", null, null, place?.folderId ?? null);
		if (!saved.success) return fail("Failed to create note");
		const { id, title: name, folder_id } = saved.note;
		const displayText = i18n.t(`chat.harness.tools.${place?.created ? "createdIn" : "created"}`, {
			title: name,
			folder,
		});
		return { success: true, data: { id, title: name, folder_id }, displayText };
	},
});

export const updateNoteTool = defineWindowTool({
	name: "update_note",
	readOnly: false,
	description:
		"Before moving to a folder, always call list_folders first. Reuse an existing folder whenever one is a reasonable semantic fit for the note's topic, even if the user didn't name it. Only pass a new folder name when nothing existing fits. Updates a note's title, content, or folder (auto-created if missing). Use the note ID from context if provided; otherwise search_notes first.",
	properties: {
		id: number("The note ID to update"),
		title: text("New title for the note (optional)"),
		content: text(
			"The note's whole new text (optional). It replaces the old one: to add or change something, repeat all the rest word for word, or it is lost.",
		),
		folder: text("Folder name to move the note to. Created automatically if it does not exist."),
	},
	required: ["id"],
	failure: "Failed to update note",
	run: async (args) => {
		const id = Number(args.id);
		const [title, content, folder] = [textOf(args.title), textOf(args.content), textOf(args.folder)];
		if (!title && !content && !folder) {
			return fail("At least one of title, content, or folder must be provided");
		}
		const note = await bridge.getNote(id);
		if (!note) return fail(`Note with ID ${id} not found`);
		const place = folder ? await resolveFolderByName(folder) : null;
		if (place && "error" in place) return fail(place.error);
		const changes = {
			...(title && { title }),
			...(content && { content }),
			...(place && { folder_id: place.folderId }),
		};
		const over = args.over === undefined ? undefined : textOf(args.over);
		const updated = await bridge.updateNote(id, changes, { over });
		if (!updated.success) return fail("Failed to update note");
		const name = title || note.title;
		const displayText = i18n.t(`chat.harness.tools.${place?.created ? "movedTo" : "updated"}`, {
			title: name,
			folder,
		});
		return { success: true, data: { id, title: name }, displayText };
	},
});

export const listFoldersTool = defineWindowTool({
	name: "list_folders",
	readOnly: true,
	description:
		"List all available note folders. Use before create_note or update_note to reuse an existing folder instead of creating a near-duplicate.",
	failure: "Failed to list folders",
	run: async () => {
		const data = (await bridge.getFolders()).map(({ id, name }) => ({ id, name }));
		const names = data.map(({ name }) => name).join(", ");
		return { success: true, data, displayText: data.length > 0 ? `Folders: ${names}` : "No folders" };
	},
});
