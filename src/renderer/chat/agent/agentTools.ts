import { bridge } from "#renderer/app/bridge.ts";
import { i18n } from "#renderer/app/i18n.ts";
import { linkSources } from "#renderer/chat/messages/linkSources.ts";
import type { NoteSource, NotesAgentScope, NotesAgentToolSchema } from "#types/chat.ts";
import { stripForgedBrewChips } from "#utils/brews/brewChipMarkdown.ts";
import { isRowId, oneLine, recordOf, textOf } from "#utils/chat/loose.ts";
import type { ToolArgs } from "#utils/chat/toolArgs.ts";
import { mendModelMarks } from "#utils/reasoning/modelMarks.ts";
import { withoutFence } from "#utils/reasoning/withoutFence.ts";
import { parseStoreTime } from "#utils/store/parseStoreTime.ts";
import type { AgentToolOutcome, AgentToolSpec } from "./agentLoop.ts";
import { type BodiesRead, keepBrewChips } from "./bodiesRead.ts";
import type { WindowTool } from "./toolRegistry.ts";
import { createToolRegistry } from "./windowTools.ts";

interface ToolsOfTurn {
	question: string;
	scope: NotesAgentScope;
	bodiesRead: BodiesRead;
	/** The notes stay with the user: what a search tells the web is asked for first. */
	isOnDevice: boolean;
	user: { isSignedIn: boolean; gcalConnected: boolean };
}

const MAX_NAME_CHARS = 200;
const MAX_CONTENT_CHARS = 50_000;
/** Of the registry; the main process has better ones for reading. */
const WINDOW_AGENT_TOOL_NAMES = [
	"create_note",
	"update_note",
	"web_search",
	"get_calendar_events",
	"copy_to_clipboard",
];

/** The notes that a result shows. */
export function noteRefsOfToolResult(name: string, data: unknown): NoteSource[] {
	const shown = { get_note: [data], search_notes: recordOf(data).results, list_notes: data }[name];
	return (Array.isArray(shown) ? shown.map(recordOf) : []).flatMap(({ id, title, matched_in }) => {
		const isSpoken = matched_in === "transcript" && ({ isSpoken: true } as const);
		return typeof id === "number" ? { id, title: textOf(title), ...isSpoken } : [];
	});
}

function mainToolDisplay(name: string, data: unknown, notes: readonly NoteSource[]): string {
	const count = name === "list_workspaces" && Array.isArray(data) ? data.length : notes.length;
	switch (name) {
		case "search_notes":
			return i18n.t("chat.harness.tools.searchResult", { count });
		case "get_note":
			return i18n.t("chat.harness.tools.readNote", { title: notes[0]?.title ?? "" });
		case "list_notes":
			return i18n.t("chat.harness.tools.listResult", { count });
		case "list_workspaces":
			return i18n.t("chat.harness.tools.workspacesResult", { count });
		default:
			return i18n.t("chat.harness.tools.done");
	}
}

/** Models compare times with the user's own "today". */
const inLocalTime = (key: string, value: unknown): unknown =>
	key.endsWith("_at") && textOf(value) ? parseStoreTime(textOf(value)).toLocaleString("sv") : value;

/** One of the main process's tools, which read notes. */
const wrapMainAgentTool = (
	{ name, description, parameters }: NotesAgentToolSchema,
	{ question, scope, bodiesRead }: ToolsOfTurn,
): AgentToolSpec => ({
	name,
	description,
	parameters,
	readOnly: true,
	execute: async (args, { maxChars }) => {
		const answer = await bridge
			.notesAgentCallTool(name, args, { scope, maxChars, question })
			.catch(() => null);
		if (!answer) {
			const display = i18n.t("chat.harness.tools.failed");
			return { ok: false, content: "Error: note tools are unavailable", display };
		}
		if (!answer.ok) return { ok: false, content: `Error: ${answer.error}`, display: answer.error };
		const { data } = answer;
		const notes = noteRefsOfToolResult(name, data);
		if (name === "get_note") bodiesRead.add(data, args);
		return {
			ok: true,
			content: JSON.stringify(data, inLocalTime),
			display: mainToolDisplay(name, data, notes),
			noteIds: notes.map(({ id }) => id),
			metadata: { notes, ...(name === "get_note" && notes[0]) },
		};
	},
});

async function isNoteInChatScope(id: unknown, scope: NotesAgentScope): Promise<boolean> {
	if (!isRowId(Number(id))) return false;
	const args = { id: Number(id), include: ["body"] };
	const answer = await bridge.notesAgentCallTool("get_note", args, { scope, maxChars: 0 });
	return answer.ok && Boolean(answer.data);
}

/** A forged chip would become a link to whatever summary has its number, and marks of sources mean nothing outside the chat. */
const withoutMarks = (text: unknown) =>
	linkSources({ content: stripForgedBrewChips(textOf(text)).text, citations: [], callSources: [] });
/** What looks like a mark and stood in the note before is its user's: other programs link notes so. */
function withoutNewMarks(text: string, stored: string): string {
	let [done, next] = ["", ""];
	for (const piece of mendModelMarks(text, stored).split(/(\[\[[^[\]]*\]\])/)) {
		if (!piece.startsWith("[[") || !stored.includes(piece)) next += piece;
		else [done, next] = [done + withoutMarks(next) + piece, ""];
	}
	return done + withoutMarks(next);
}
/** Models wrap whole notes up as a block of Markdown. One that has begun with such a block keeps it. */
const unwrap = (text: string, stored: string): string =>
	/^\s*[`~]{3}/.test(text) && !/^[`~]{3}/.test(stored) ? withoutFence(text, () => false) : text;
const sanitizeAgentToolArgs = (
	{ title, content, text, folder, ...args }: ToolArgs,
	stored: string,
): ToolArgs => ({
	...args,
	...(title !== undefined && { title: oneLine(withoutMarks(title), MAX_NAME_CHARS) }),
	...(content !== undefined && { content: withoutNewMarks(unwrap(textOf(content), stored), stored) }),
	...(text !== undefined && { text: withoutMarks(text) }),
	...(folder !== undefined && { folder: oneLine(textOf(folder), MAX_NAME_CHARS) }),
});

function outcomeOf(result: Awaited<ReturnType<WindowTool["execute"]>>): AgentToolOutcome {
	const display = result.displayText;
	if (!result.success) return { ok: false, content: `Error: ${display}`, display };
	const { data = display } = result;
	const content = typeof data === "string" ? data : JSON.stringify(data);
	const isRecord = data instanceof Object && !Array.isArray(data);
	return { ok: true, content, display, ...(isRecord && { metadata: recordOf(data) }) };
}

const refuseText = (id: string, reason: string | null): AgentToolOutcome | null =>
	reason === null
		? null
		: { ok: false, content: `Error: ${reason}`, display: i18n.t("chat.harness.tools.unchanged", { id }) };

/** Why a note can't be written as the model wants it. Nothing is cut: a note that is written again would lose its end. */
function objectionTo(
	{ id, title, content, folder }: ToolArgs,
	bodiesRead: BodiesRead,
): AgentToolOutcome | null {
	if (textOf(content).length > MAX_CONTENT_CHARS) {
		const advice = "Leave the note's text alone and say so.";
		const reason = `a text of more than ${MAX_CONTENT_CHARS} characters can't be written. ${advice}`;
		return { ok: false, content: `Error: ${reason}`, display: i18n.t("chat.harness.tools.tooLong") };
	}
	if (id === undefined) return null;
	if (!title && !content && !folder) return refuseText(textOf(id), "give a new title, content or folder.");
	return content ? refuseText(textOf(id), bodiesRead.refusalFor(Number(id))) : null;
}

/** Writes notes within the chat's scope, and never over text that the model hasn't seen. */
async function writeNote(tool: WindowTool, given: ToolArgs, turn: ToolsOfTurn): Promise<AgentToolOutcome> {
	const { scope, bodiesRead } = turn;
	const { over: _, ...args } = given;
	const written = textOf(args.content);
	if (tool.name === "update_note") {
		const id = textOf(args.id);
		if (!(await isNoteInChatScope(args.id, scope))) {
			const content = `Error: note ${id} is not in this chat's scope, so it cannot be changed.`;
			const why = scope.kind === "all" ? "noteGone" : "outsideChat";
			return { ok: false, content, display: i18n.t(`chat.harness.tools.${why}`, { id }) };
		}
		const stored = written && (await bridge.getNote(Number(id)));
		if (stored) {
			const refusal = refuseText(id, bodiesRead.refusalFor(stored.id, stored.content));
			if (refusal) return refusal;
			args.content = keepBrewChips(stored.content, written);
			args.over = stored.content;
		}
	}
	const outcome = outcomeOf(await tool.execute(args));
	// Words may have been typed since they were compared.
	const isOutdated = async () => (await bridge.getNote(Number(args.id)))?.content !== args.over;
	if (!outcome.ok && args.over !== undefined && (await isOutdated())) return writeNote(tool, given, turn);
	const { id, title } = outcome.metadata ?? {};
	if (!outcome.ok || typeof id !== "number") return outcome;
	if (written) bodiesRead.addOwn(id, written);
	const metadata = { ...outcome.metadata, notes: [{ id, title: textOf(title) }] };
	return { ...outcome, noteIds: [id], metadata };
}

function wrapWindowAgentTool(tool: WindowTool, turn: ToolsOfTurn): AgentToolSpec {
	const { name, description, parameters, readOnly } = tool;
	const about = {
		name,
		description: description.replaceAll("list_folders", "list_workspaces"),
		parameters,
		readOnly,
		asksFirst: name === "web_search" && turn.isOnDevice,
		clean: (args: ToolArgs) => sanitizeAgentToolArgs(args, turn.bodiesRead.textOf(Number(args.id))),
	};
	if (name !== "create_note" && name !== "update_note") {
		return { ...about, execute: async (args) => outcomeOf(await tool.execute(args)) };
	}
	return {
		...about,
		objection: (args) => objectionTo(args, turn.bodiesRead),
		execute: (args) => writeNote(tool, args, turn),
	};
}

/** Everything that the model may call for one question. */
export async function buildAgentTools(turn: ToolsOfTurn): Promise<AgentToolSpec[]> {
	const schemas = await bridge.notesAgentToolSchemas();
	const registry = createToolRegistry(turn.user);
	return [
		...schemas.map((schema) => wrapMainAgentTool(schema, turn)),
		...WINDOW_AGENT_TOOL_NAMES.flatMap((name) => {
			const tool = registry.get(name);
			return tool ? wrapWindowAgentTool(tool, turn) : [];
		}),
	];
}
