export interface RecordHotkeyTargetInput {
	dictationTargetNoteId: number | null;
	dictationTargetPinned: boolean;
	/** Null while another view is in front. */
	openNoteId: number | null;
	/** Those of the notes above that weren't deleted. */
	existingIds: ReadonlySet<number>;
}
export type RecordHotkeyTarget = { kind: "existing"; noteId: number } | { kind: "new" };

/** Where a recording started by hotkey goes. It never asks: mostly a call in another program is going on. */
export function resolveRecordHotkeyTarget(input: RecordHotkeyTargetInput): RecordHotkeyTarget {
	const { dictationTargetNoteId, dictationTargetPinned, openNoteId, existingIds } = input;
	const inOrder = [dictationTargetPinned ? dictationTargetNoteId : null, openNoteId, dictationTargetNoteId];
	const noteId = inOrder.find((id) => id !== null && existingIds.has(id));
	return typeof noteId === "number" ? { kind: "existing", noteId } : { kind: "new" };
}
