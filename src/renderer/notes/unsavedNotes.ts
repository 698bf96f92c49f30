import { logger } from "#renderer/app/logger.ts";
import type { UnsavedText } from "#utils/notes/editedText.ts";

// Words that the store hasn't got yet. The page's storage outlives a crash of the page and of the main process.

export interface UnsavedNote {
	title?: UnsavedText;
	content?: UnsavedText;
}
const PREFIX = "unsavedNote.";

export function keepUnsavedNote(noteId: number, unsaved: UnsavedNote): void {
	try {
		localStorage.setItem(PREFIX + noteId, JSON.stringify(unsaved));
	} catch (error) {
		logger.warn("Unsaved words have no copy", error, "notes"); // the storage is full
	}
}
export const forgetUnsavedNote = (noteId: number): void => localStorage.removeItem(PREFIX + noteId);

export function findUnsavedNote(noteId: number): UnsavedNote | null {
	try {
		return JSON.parse(localStorage.getItem(PREFIX + noteId) ?? "null");
	} catch (error) {
		logger.warn("Unsaved words can't be read", error, "notes");
		return null;
	}
}
export const unsavedNoteIds = (): number[] =>
	Object.keys(localStorage)
		.filter((key) => key.startsWith(PREFIX))
		.map((key) => Number(key.slice(PREFIX.length)));
