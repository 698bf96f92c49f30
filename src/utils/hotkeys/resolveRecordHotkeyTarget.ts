export interface RecordHotkeyTargetInput {
	dictationTargetNoteId: number | null;
	/** Null while another view is in front. */
	openNoteId: number | null;
	/** Of a planned meeting that isn't over, and stands open or was cut off. */
	meetingNoteId: number | null;
	/** Those of the notes above that weren't deleted. */
	existingIds: ReadonlySet<number>;
}
export type RecordHotkeyTarget = { kind: "existing"; noteId: number } | { kind: "new" };

/**
 * Where dictated words would go, too, but whoever comes back from a break goes on with the meeting. It never asks: mostly
 * a call in another program is going on.
 */
export function resolveRecordHotkeyTarget(input: RecordHotkeyTargetInput): RecordHotkeyTarget {
	const { dictationTargetNoteId, openNoteId, meetingNoteId, existingIds } = input;
	const inOrder = [meetingNoteId, dictationTargetNoteId, openNoteId];
	const noteId = inOrder.find((id) => id !== null && existingIds.has(id));
	return typeof noteId === "number" ? { kind: "existing", noteId } : { kind: "new" };
}
