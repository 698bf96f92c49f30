import { bridge } from "#renderer/app/bridge.ts";
import { isDictationCaptureInFlight } from "#renderer/dictation/dictationCaptureStore.ts";
import { neighbours, onSettingsReady } from "#renderer/settings/neighbours.ts";
import { getSettings } from "#renderer/settings/settingsStore.ts";
import {
	shouldClearActiveNote,
	shouldNavigateToTarget,
	shouldRetargetDictation,
	type TargetChangeSource,
	type TargetPolicyInput,
} from "#utils/dictation/dictationTargetPolicy.ts";
import { getActiveNoteIdValue, noteFollowers, setActiveNoteId } from "./notesStore.ts";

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

/** Keeps the open note and the target of dictation in line, without surprising anybody who pinned it. */
export function startDictationNoteSync(): void {
	noteFollowers.opened = (noteId) => {
		if (!shouldRetargetDictation(policyInput(noteId, "browse"))) return;
		getSettings().setDictationTargetNoteId(noteId, { source: "browse" });
	};
	noteFollowers.deleted = (noteId) => {
		if (getSettings().dictationTargetNoteId !== noteId) return;
		getSettings().setDictationTargetNoteId(null, { source: "explicit" });
		getSettings().setDictationTargetPinned(false);
	};
	neighbours.dictationNotes = {
		openNoteId: getActiveNoteIdValue,
		followTarget: (noteId, previousTargetId, source) => {
			if (noteId !== null) {
				if (shouldNavigateToTarget(policyInput(noteId, source))) setActiveNoteId(noteId);
			} else if (source !== "remote" && shouldClearActiveNote(previousTargetId, getActiveNoteIdValue())) {
				setActiveNoteId(null);
			}
		},
	};
	onSettingsReady("Telling the main process where dictation goes", () => {
		const { dictationTargetNoteId, dictationTargetPinned, dictationDestination } = getSettings();
		bridge.notifyDictationTargetChanged(dictationTargetNoteId, { pinned: dictationTargetPinned });
		bridge.notifyDictationDestinationChanged(dictationDestination);
	});
}
