import type { NoteItem } from "#types/store.ts";

// The open note while it is edited. It follows `setActiveNoteId`, saves by itself, also when the window closes, and
// takes in what others write to the note.

/** With title and body as they are being typed, and its transcript; null while none is open. */
export function useOpenNote(): NoteItem | null {
	throw new Error("The open note isn't built yet");
}
export function onTitleChange(_title: string): void {
	throw new Error("The open note isn't built yet");
}
export function onContentChange(_content: string): void {
	throw new Error("The open note isn't built yet");
}
/** Before anything that reads the stored note, such as an export, and before a note is deleted: the last letters too. */
export async function flushPendingSaves(): Promise<void> {
	throw new Error("The open note isn't built yet");
}
/** For notes that were deleted. */
export function dropPendingSaves(_noteIds: readonly number[]): void {
	throw new Error("The open note isn't built yet");
}
