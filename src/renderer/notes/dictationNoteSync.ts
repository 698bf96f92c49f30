import type { Neighbours } from "#renderer/settings/neighbours.ts";
import { getSettings } from "#renderer/settings/settingsStore.ts";
import { getActiveNoteIdValue, type NoteFollowers, setActiveNoteId } from "./notesStore.ts";

// The open note and the target of dictation stay in line, as `nextTarget` says.

export const targetFollowsNote: NoteFollowers = {
	opened: (noteId, isUnasked) => getSettings().changeDictationTarget({ kind: "opened", noteId, isUnasked }),
	deleted: (noteId) => getSettings().changeDictationTarget({ kind: "deleted", noteId }),
};
export const noteFollowsTarget: Neighbours["dictationNotes"] = {
	openNoteId: getActiveNoteIdValue,
	followTarget: (noteId, previous) => {
		if (noteId === null) {
			if (getActiveNoteIdValue() === previous) setActiveNoteId(null);
		} else if (getSettings().dictationDestination === "note") setActiveNoteId(noteId);
	},
};
