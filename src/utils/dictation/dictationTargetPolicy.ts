import type { DictationDestination } from "#types/settings.ts";

/** "browse": a note was merely opened; "explicit": the user chose the target; "remote": another window's target changed. */
export type TargetChangeSource = "browse" | "explicit" | "remote";
export interface TargetPolicyInput {
	destination: DictationDestination;
	isPinned: boolean;
	/** A dictation runs in this window: its words must not change their way. Once their note is gone, they have none. */
	isCapturing: boolean;
	currentTargetId: number | null;
	candidateId: number | null;
	source: TargetChangeSource;
}

export function shouldRetargetDictation(input: TargetPolicyInput): boolean {
	if (input.destination !== "note" || input.candidateId === input.currentTargetId) return false;
	const isKept = input.isPinned || (input.isCapturing && input.currentTargetId !== null);
	return input.source !== "browse" || !isKept;
}

/** Only a choice made by the user opens a note: a change from another window never moves what this one shows. */
export const shouldNavigateToTarget = ({ source, destination, candidateId }: TargetPolicyInput): boolean =>
	source === "explicit" && destination === "note" && candidateId !== null;

export const shouldClearActiveNote = (
	previousTargetId: number | null,
	activeNoteId: number | null,
): boolean => previousTargetId !== null && activeNoteId === previousTargetId;
