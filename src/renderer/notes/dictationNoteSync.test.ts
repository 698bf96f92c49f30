// @vitest-environment happy-dom
import { expect, test } from "vitest";
import { openTestWindow } from "#testing/openTestWindow.ts";

test("dictation leaves a pinned note that is deleted for the open one", async () => {
	const { getSettings } = await openTestWindow({ notifyDictationTargetChanged: () => {} });
	const { neighbours } = await import("#renderer/settings/neighbours.ts");
	const { noteFollowers, removeNotes, setActiveNoteId } = await import("./notesStore.ts");
	const { noteFollowsTarget, targetFollowsNote } = await import("./dictationNoteSync.ts");
	Object.assign(noteFollowers, targetFollowsNote);
	neighbours.dictationNotes = noteFollowsTarget;
	getSettings().setDictationDestination("note");
	getSettings().setDictationTargetNoteId(7);
	setActiveNoteId(5);
	expect(getSettings()).toMatchObject({ dictationTargetNoteId: 7, dictationTargetPinned: true });
	removeNotes([7]);
	expect(getSettings()).toMatchObject({ dictationTargetNoteId: 5, dictationTargetPinned: false });
});
