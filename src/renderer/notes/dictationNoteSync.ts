import { isDictationCaptureInFlight } from "#renderer/dictation/dictationCaptureStore.ts";
import type { Neighbours } from "#renderer/settings/neighbours.ts";
import { getSettings } from "#renderer/settings/settingsStore.ts";
import {
	shouldClearActiveNote,
	shouldNavigateToTarget,
	shouldRetargetDictation,
	type TargetChangeSource,
	type TargetPolicyInput,
} from "#utils/dictation/dictationTargetPolicy.ts";
import { getActiveNoteIdValue, type NoteFollowers, setActiveNoteId } from "./notesStore.ts";

const policyInput = (candidateId: number | null, source: TargetChangeSource): TargetPolicyInput => {
	const settings = getSettings();
	return {
		destination: settings.dictationDestination,
		isPinned: settings.dictationTargetPinned,
		isCapturing: isDictationCaptureInFlight(),
		currentTargetId: settings.dictationTargetNoteId,
		candidateId,
		source,
	};
};

// The open note and the target of dictation stay in line, without surprising anybody who pinned it.

export const targetFollowsNote: NoteFollowers = {
	opened: (noteId) => {
		if (!shouldRetargetDictation(policyInput(noteId, "browse"))) return;
		getSettings().setDictationTargetNoteId(noteId, { source: "browse" });
	},
	deleted: (noteId) => {
		if (getSettings().dictationTargetNoteId !== noteId) return;
		getSettings().setDictationTargetNoteId(null, { source: "explicit" });
		getSettings().setDictationTargetPinned(false);
		targetFollowsNote.opened(getActiveNoteIdValue());
	},
};
export const noteFollowsTarget: Neighbours["dictationNotes"] = {
	openNoteId: getActiveNoteIdValue,
	followTarget: (noteId, previousTargetId, source) => {
		if (noteId !== null) {
			if (shouldNavigateToTarget(policyInput(noteId, source))) setActiveNoteId(noteId);
		} else if (source !== "remote" && shouldClearActiveNote(previousTargetId, getActiveNoteIdValue())) {
			setActiveNoteId(null);
		}
	},
};
