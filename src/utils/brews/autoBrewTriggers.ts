import type { NoteUpdates } from "#types/store.ts";

interface NoteWrite {
	updates: NoteUpdates;
	/** `suppressAutoBrew`: a running recording saves its transcript again and again. */
	options?: { suppressAutoBrew?: boolean };
	/** The end of the recording asks for the brew instead. */
	isRecording?: boolean;
}

/** Whether a change that a window made to a note calls for a new brew: only new words do. */
export const shouldTriggerAutoBrewForNoteUpdate = ({
	updates,
	options,
	isRecording = false,
}: NoteWrite): boolean =>
	Object.hasOwn(updates ?? {}, "transcript") && options?.suppressAutoBrew !== true && !isRecording;
