import type { DictationDestination } from "#types/settings.ts";

/** Where dictated words go: into a note, or into the application that has the keyboard. */
export interface DictationTarget {
	dictationDestination: DictationDestination;
	/** Also while words are pasted: a recording by hotkey goes there. */
	dictationTargetNoteId: number | null;
	dictationTargetPinned: boolean;
}
export type TargetChange =
	/** Null: the open note was closed. `isUnasked`: nobody has opened it, as when a planned meeting begins. */
	| { kind: "opened"; noteId: number | null; isUnasked?: boolean }
	/** From a list. Null: the choice was cleared. */
	| { kind: "chosen"; noteId: number | null }
	/** By the key, since none was open or chosen. */
	| { kind: "made"; noteId: number }
	| { kind: "deleted"; noteId: number }
	| { kind: "pinned" | "unpinned" }
	| { kind: "redirected"; to: DictationDestination };

/**
 * The one rule for the place of dictated words: they follow what somebody opens or makes, unless a note was pinned or chosen
 * from a list. Nothing that happens by itself moves them.
 */
export function nextTarget(
	target: DictationTarget,
	change: TargetChange,
	openNoteId: number | null,
): DictationTarget {
	const into = (noteId: number | null, isPinned = false): DictationTarget => ({
		...target,
		dictationTargetNoteId: noteId,
		dictationTargetPinned: isPinned,
	});
	const { dictationTargetNoteId: current, dictationTargetPinned: isPinned } = target;
	switch (change.kind) {
		case "opened":
			return isPinned || change.isUnasked ? target : into(change.noteId);
		case "chosen":
			return into(change.noteId, change.noteId !== null);
		case "made":
			return into(change.noteId);
		case "deleted":
			if (change.noteId !== current) return target;
			return into(openNoteId === change.noteId ? null : openNoteId);
		case "pinned":
			return into(current, true);
		case "unpinned":
			return into(openNoteId ?? current);
		case "redirected":
			return { ...into(current ?? openNoteId, isPinned), dictationDestination: change.to };
	}
}
