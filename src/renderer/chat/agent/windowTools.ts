import { bridge } from "#renderer/app/bridge.ts";
import { recordOf, textOf } from "#utils/chat/loose.ts";
import type { ToolArgs } from "#utils/chat/toolArgs.ts";
import { cutText } from "#utils/lib/cutText.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { readUpcomingEvents } from "./calendarTool.ts";
import { ToolRegistry, type WindowTool, type WindowToolResult } from "./toolRegistry.ts";

const fail = (displayText: string): WindowToolResult => ({ success: false, displayText });
const text = (description: string) => ({ type: "string", description });
const number = (description: string) => ({ type: "number", description });
const objectOf = (properties: Record<string, object>, required: string[] = []) => ({
	type: "object",
	properties,
	required,
	additionalProperties: false,
});
/** What is thrown within a tool is its answer, after these words. */
const reporting =
	(failure: string, run: (args: ToolArgs) => Promise<WindowToolResult>): WindowTool["execute"] =>
	(args) =>
		run(args).catch((error: unknown) => fail(`${failure}: ${errorMessage(error)}`));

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

const createNote: WindowTool = {
	name: "create_note",
	readOnly: false,
	description:
		"Always call list_folders first. Reuse an existing folder whenever one is a reasonable semantic fit for the note's topic (e.g. a story goes into an existing 'Stories' folder), even if the user didn't name it. Only pass a new folder name when nothing existing fits. Creates a note with title, content, and optional folder (auto-created if missing).",
	parameters: objectOf(
		{
			title: text("The title of the note"),
			content: text("The content of the note"),
			folder: text("Folder name for the note. Created automatically if it does not exist."),
		},
		["title", "content"],
	),
	execute: reporting("Failed to create note", async (args) => {
		const [title, content, folder] = [textOf(args.title), textOf(args.content), textOf(args.folder)];
		const place = folder ? await resolveFolderByName(folder) : null;
		if (place && "error" in place) return fail(place.error);
		const saved = await bridge.saveNote(title, content, "personal", null, null, place?.folderId ?? null);
		if (!saved.success) return fail("Failed to create note");
		const { note } = saved;
		const where = place?.created ? ` in new folder "${folder}"` : "";
		return {
			success: true,
			data: { id: note.id, title: note.title, folder_id: note.folder_id },
			displayText: `Created note: "${note.title}"${where}`,
		};
	}),
};

const updateNote: WindowTool = {
	name: "update_note",
	readOnly: false,
	description:
		"Before moving to a folder, always call list_folders first. Reuse an existing folder whenever one is a reasonable semantic fit for the note's topic, even if the user didn't name it. Only pass a new folder name when nothing existing fits. Updates a note's title, content, or folder (auto-created if missing). Use the note ID from context if provided; otherwise search_notes first.",
	parameters: objectOf(
		{
			id: number("The note ID to update"),
			title: text("New title for the note (optional)"),
			content: text("New content for the note (optional)"),
			folder: text("Folder name to move the note to. Created automatically if it does not exist."),
		},
		["id"],
	),
	execute: reporting("Failed to update note", async (args) => {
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
		const updated = await bridge.updateNote(id, changes);
		if (!updated.success) return fail("Failed to update note");
		const where = place?.created ? ` (moved to new folder "${folder}")` : "";
		const name = title || note.title;
		return { success: true, data: { id, title: name }, displayText: `Updated note: "${name}"${where}` };
	}),
};

const SHOWN_CHARS = 100;
const copyToClipboard: WindowTool = {
	name: "copy_to_clipboard",
	readOnly: false,
	description: "Copy text to the user's system clipboard.",
	parameters: objectOf({ text: text("The text to copy to the clipboard") }, ["text"]),
	execute: reporting("Failed to copy to clipboard", async (args) => {
		const copied = textOf(args.text);
		const written = await bridge.writeClipboard(copied);
		if (!written.success) return fail(`Failed to copy to clipboard: ${written.error ?? ""}`);
		const shown = copied.length > SHOWN_CHARS ? `${cutText(copied, SHOWN_CHARS)}...` : copied;
		return { success: true, displayText: `Copied to clipboard: "${shown}"` };
	}),
};

const HITS = 5;
const HIT_CHARS = 500;
const webSearch: WindowTool = {
	name: "web_search",
	readOnly: true,
	description:
		"Search the web for current information. Returns relevant web results with titles, URLs, and article text.",
	parameters: objectOf(
		{ query: text("The search query"), numResults: number("Number of results to return (default 5)") },
		["query"],
	),
	execute: reporting("Web search failed", async ({ query, numResults }) => {
		const count = typeof numResults === "number" ? numResults : HITS;
		const found = await bridge.agentWebSearch(textOf(query), count);
		if (!found.success) return fail(`Web search failed: ${found.error}`);
		const data = (Array.isArray(found.results) ? found.results : []).map((hit) => {
			const { title, url, text: body, publishedDate } = recordOf(hit);
			const start = cutText(textOf(body), HIT_CHARS);
			return { title: textOf(title), url: textOf(url), text: start, publishedDate: publishedDate ?? null };
		});
		return { success: true, data, displayText: `Found web results for "${textOf(query)}"` };
	}),
};

const getCalendarEvents: WindowTool = {
	name: "get_calendar_events",
	readOnly: true,
	description:
		"Get upcoming Google Calendar events for a given time range. Returns event summaries, times, and locations.",
	parameters: objectOf({
		timeRange: {
			type: "string",
			enum: ["today", "tomorrow", "week"],
			description: 'Time range to fetch events for (default "today")',
		},
	}),
	execute: reporting("Failed to fetch calendar events", async ({ timeRange }) => {
		const range = textOf(timeRange) || "today";
		const events = await readUpcomingEvents(range, new Date());
		if (!events) return fail("Failed to fetch calendar events");
		const count = `${events.length} event${events.length === 1 ? "" : "s"}`;
		const displayText = events.length > 0 ? `Found ${count} for ${range}` : `No events found for ${range}`;
		return { success: true, data: events, displayText };
	}),
};

/** What this window can do for the agent. */
export function createToolRegistry(user: { isSignedIn: boolean; gcalConnected: boolean }): ToolRegistry {
	const registry = new ToolRegistry();
	registry.register(createNote);
	registry.register(updateNote);
	registry.register(copyToClipboard);
	if (user.isSignedIn) registry.register(webSearch);
	if (user.gcalConnected) registry.register(getCalendarEvents);
	return registry;
}
