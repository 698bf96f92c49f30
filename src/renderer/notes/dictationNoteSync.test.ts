// @vitest-environment happy-dom
import { beforeEach, expect, test } from "vitest";
import { openTestWindow } from "#testing/openTestWindow.ts";

beforeEach(() => localStorage.clear());

/** Note 7 is pinned, note 5 is open. */
async function openPanel() {
	const { getSettings, applySettingUpdate } = await openTestWindow({
		notifyDictationTargetChanged: () => {},
	});
	const { neighbours } = await import("#renderer/settings/neighbours.ts");
	const { noteFollowers, removeNotes, setActiveNoteId } = await import("./notesStore.ts");
	const { noteFollowsTarget, targetFollowsNote } = await import("./dictationNoteSync.ts");
	Object.assign(noteFollowers, targetFollowsNote);
	neighbours.dictationNotes = noteFollowsTarget;
	getSettings().setDictationDestination("note");
	getSettings().setDictationTargetNoteId(7);
	setActiveNoteId(5);
	expect(getSettings()).toMatchObject({ dictationTargetNoteId: 7, dictationTargetPinned: true });
	return { getSettings, applySettingUpdate, removeNotes, setActiveNoteId };
}

test("dictation leaves a pinned note that is deleted for the open one", async () => {
	const { getSettings, removeNotes } = await openPanel();
	removeNotes([7]);
	expect(getSettings()).toMatchObject({ dictationTargetNoteId: 5, dictationTargetPinned: false });
});

test("dictation goes into the open note as soon as the pin is taken away in the icon's menu", async () => {
	const { getSettings, applySettingUpdate } = await openPanel();
	applySettingUpdate({ key: "dictationTargetPinned", value: false });
	applySettingUpdate({ key: "dictationTargetNoteId", value: 7, source: "pin" });
	expect(getSettings().dictationTargetNoteId).toBe(5);
});

test("a note that has opened by itself gets no dictation until somebody writes there", async () => {
	const { getSettings, setActiveNoteId } = await openPanel();
	getSettings().setDictationTargetPinned(false);
	setActiveNoteId(9, { isUnasked: true });
	expect([getSettings().dictationTargetNoteId, localStorage.getItem("lastActiveNoteId")]).toEqual([5, "5"]);
	setActiveNoteId(9);
	expect(getSettings().dictationTargetNoteId).toBe(9);
});
