export interface RecordHotkeyTargetInput {
	dictationTargetNoteId: number | null;
	/** Null while another view is in front. */
	openNoteId: number | null;
	/** Those of the notes above that weren't deleted. */
	existingIds: ReadonlySet<number>;
}
export type RecordHotkeyTarget = { kind: "existing"; noteId: number } | { kind: "new" };

/** Where dictated words would go, too. It never asks: mostly a call in another program is going on. */
export function resolveRecordHotkeyTarget(input: RecordHotkeyTargetInput): RecordHotkeyTarget {
	const { dictationTargetNoteId, openNoteId, existingIds } = input;
	const noteId = [dictationTargetNoteId, openNoteId].find((id) => id !== null && existingIds.has(id));
	return typeof noteId === "number" ? { kind: "existing", noteId } : { kind: "new" };
}
