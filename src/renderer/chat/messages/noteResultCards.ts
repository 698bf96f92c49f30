import type { MessageToolCall } from "#types/chat.ts";
import { recordOf, textOf } from "#utils/chat/loose.ts";

interface NoteResult {
	noteId: number;
	title: string;
}
const WRITES = ["create_note", "update_note"];
const CHANGES = [...WRITES, "copy_to_clipboard"];
const TITLE_IN_RESULT = /^(?:Created|Updated|Retrieved) note: "([^]*)"$/;

/** The notes that an answer has made or changed, each once. */
export function collectNoteResultCards(toolCalls: readonly MessageToolCall[] = []): NoteResult[] {
	const cards = new Map<number, NoteResult>();
	for (const { name, status, metadata, result = "" } of toolCalls) {
		const { id, title } = recordOf(metadata);
		if (status !== "completed" || !WRITES.includes(name) || typeof id !== "number" || cards.has(id)) continue;
		cards.set(id, {
			noteId: id,
			title: textOf(title) || TITLE_IN_RESULT.exec(result)?.[1] || result || "Note",
		});
	}
	return [...cards.values()];
}

export const hasChanged = (toolCalls: readonly MessageToolCall[]): boolean =>
	toolCalls.some(({ name, status }) => CHANGES.includes(name) && status === "completed");

/**
 * Models tell of changes as done that have failed. Whether none has worked, or not the last one: those before it were
 * tried again. What the user has declined needs no word, nor what was asked for twice.
 */
export function findFailedChange(
	toolCalls: readonly MessageToolCall[] = [],
): "nothingChanged" | "partlyChanged" | null {
	const changes = toolCalls.filter(({ name, metadata }) => {
		const { guard } = recordOf(metadata);
		return CHANGES.includes(name) && guard !== "declined" && guard !== "repeat";
	});
	if (changes.at(-1)?.status !== "error") return null;
	return hasChanged(changes) ? "partlyChanged" : "nothingChanged";
}

/** The notes that a step has found or read; those it has written stand in cards. */
export function notesOfStep({ name, metadata }: MessageToolCall): { id: number; title: string }[] {
	const { notes } = recordOf(metadata);
	if (!Array.isArray(notes) || name === "get_note" || WRITES.includes(name)) return [];
	return notes.flatMap((note) => {
		const { id, title } = recordOf(note);
		return typeof id === "number" ? { id, title: textOf(title) } : [];
	});
}

/** What a step has looked for. */
export function queryOfStep({ arguments: json }: MessageToolCall): string {
	try {
		const { query } = recordOf(JSON.parse(json));
		return typeof query === "string" ? query.trim() : "";
	} catch {
		return "";
	}
}
