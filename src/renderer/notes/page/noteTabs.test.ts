import { expect, test } from "vitest";
import { firstTab, noteTabs, shownTab } from "./noteTabs.ts";

test.each([
	["a new note", false, false, "raw", ["raw"], "raw"],
	["a note with recordings", false, true, "recordings", ["raw", "recordings"], "recordings"],
	["a first recording under way", true, false, "transcript", ["transcript", "raw"], "transcript"],
	["a recording has ended", false, true, "transcript", ["raw", "recordings"], "recordings"],
	["a recording that left nothing has ended", false, false, "transcript", ["raw"], "raw"],
	["the last recording was deleted", false, false, "recordings", ["raw"], "raw"],
] as const)("%s", (_case, isCapturing, hasRecordings, chosen, tabs, shown) => {
	expect(noteTabs({ isCapturing, hasRecordings, hasSummaries: false })).toEqual(tabs);
	expect(shownTab(chosen, tabs)).toBe(shown);
});

test.each([
	["", null, "raw"],
	["\n", "spoken", "recordings"],
	["", "[]", "raw"],
	["written", "spoken", "raw"],
])("a note with the text %j and the transcript %j opens on %s", (content, transcript, tab) => {
	expect(firstTab({ content, transcript })).toBe(tab);
});
