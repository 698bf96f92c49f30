import type { NoteItem } from "#types/store.ts";

// Notes and summaries that are being written, for those who needn't know whose texts they are. Each enters itself here.

const savers = new Set<() => Promise<unknown>>();
/** `save` resolves once the store has the last words. */
export function onSaveWords(save: () => Promise<unknown>): void {
	savers.add(save);
}
/** Whoever reads stored words next has the last ones, too. */
export const saveWords = (): Promise<unknown> => Promise.all(Array.from(savers, (save) => save()));

type ChangeNote = (
	noteId: number,
	change: (note: NoteItem) => { title?: string; content?: string },
) => Promise<void>;
/** Changes a note beside what is being typed into it (`notes/openNote.ts`, which only the control panel loads). */
export const writtenNotes: { change: ChangeNote } = {
	change: () => Promise.reject(new Error("This window has no notes")),
};
