/*
 * Defines the clipboard, web search and calendar tools and puts them, with the note tools, into a
 * registry for an agent. Each `run` here turns its loosely typed arguments into text or a default,
 * asks the bridge or the calendar reader, and returns either `fail(...)` or a success object with
 * a short `displayText`. Search and calendar also hand back `data`. No state is kept between
 * calls.
 */
import { bridge } from "#renderer/app/bridge.ts";
import { i18n } from "#renderer/app/i18n.ts";
import { recordOf, textOf } from "#utils/chat/loose.ts";
import { cutText } from "#utils/lib/cutText.ts";
import { readUpcomingEvents } from "./calendarTool.ts";
import {
	createNoteTool,
	getNoteTool,
	listFoldersTool,
	searchNotesTool,
	updateNoteTool,
} from "./noteTools.ts";
import { defineWindowTool, fail, number, ToolRegistry, text } from "./toolRegistry.ts";

const SHOWN_CHARS = 100;
const copyToClipboardTool = defineWindowTool({
	name: "copy_to_clipboard",
	readOnly: false,
	description: "Copy text to the user's system clipboard.",
	properties: { text: text("The text to copy to the clipboard") },
	required: ["text"],
	failure: "Failed to copy to clipboard",
	run: async (args) => {
		const copied = textOf(args.text);
		const written = await bridge.writeClipboard(copied);
		if (!written.success) return fail(`Failed to copy to clipboard: ${written.error ?? ""}`);
		// The clipboard has the whole text by now; this shortens just the message. 100 characters
		// are shown as they are, 101 are cut and get the dots.
		const shown = copied.length > SHOWN_CHARS ? `${cutText(copied, SHOWN_CHARS)}...` : copied;
		return { success: true, displayText: `Copied to clipboard: "${shown}"` };
	},
});

const HITS = 5;
const HIT_CHARS = 500;
const webSearchTool = defineWindowTool({
	name: "web_search",
	readOnly: true,
	description:
		"Search the web for current information. Returns relevant web results with titles, URLs, and article text.",
	properties: {
		query: text("The search query"),
		numResults: number("Number of results to return (default 5)"),
	},
	required: ["query"],
	failure: "Web search failed",
	run: async ({ query, numResults }) => {
		// A missing count, or one sent as text such as "3", becomes 5. Any number goes on
		// unchanged, 0 too.
		const count = typeof numResults === "number" ? numResults : HITS;
		const found = await bridge.agentWebSearch(textOf(query), count);
		if (!found.success) return fail(`Web search failed: ${found.error}`);
		// Results that aren't a list count as none: the call still succeeds, with empty `data`.
		const data = (Array.isArray(found.results) ? found.results : []).map((hit) => {
			const { title, url, text: body, publishedDate } = recordOf(hit);
			const start = cutText(textOf(body), HIT_CHARS);
			// A missing date becomes null, since a key that is undefined would vanish from JSON.
			return { title: textOf(title), url: textOf(url), text: start, publishedDate: publishedDate ?? null };
		});
		const displayText = i18n.t("chat.harness.tools.foundOnWeb", { query: textOf(query) });
		return { success: true, data, displayText };
	},
});

const getCalendarEventsTool = defineWindowTool({
	name: "get_calendar_events",
	readOnly: true,
	description:
		"Get upcoming Google Calendar events for a given time range. Returns event summaries, times, and locations.",
	properties: {
		timeRange: {
			type: "string",
			enum: ["today", "tomorrow", "week"],
			description: 'Time range to fetch events for (default "today")',
		},
	},
	failure: "Failed to fetch calendar events",
	run: async ({ timeRange }) => {
		const range = textOf(timeRange) || "today";
		const events = await readUpcomingEvents(range, new Date());
		// No list at all is a failure. An empty list is truthy, so it passes and succeeds with the
		// text for no results.
		if (!events) return fail("Failed to fetch calendar events");
		const displayText =
			events.length > 0
				? i18n.t("agentMode.tools.calendarEvents", { count: events.length })
				: i18n.t("agentMode.tools.noResults");
		return { success: true, data: events, displayText };
	},
});

/** What this window can do for an agent. */
export function createToolRegistry(user: { isSignedIn: boolean; gcalConnected: boolean }): ToolRegistry {
	const registry = new ToolRegistry();
	const always = [
		searchNotesTool,
		getNoteTool,
		createNoteTool,
		updateNoteTool,
		listFoldersTool,
		copyToClipboardTool,
	];
	for (const tool of always) registry.register(tool);
	// The flags are read once, here. Signed in without a calendar gives seven tools, the six above
	// and the search; a registry made earlier doesn't gain any from a later sign-in.
	if (user.isSignedIn) registry.register(webSearchTool);
	if (user.gcalConnected) registry.register(getCalendarEventsTool);
	return registry;
}
