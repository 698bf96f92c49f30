import { expect, test } from "vitest";
import { type DictationTarget, nextTarget, type TargetChange } from "./dictationTargetPolicy.ts";

const following: DictationTarget = {
	dictationDestination: "note",
	dictationTargetNoteId: 1,
	dictationTargetPinned: false,
};
const pinned = { dictationTargetPinned: true };
const none = { dictationTargetNoteId: null };
const pasting = { dictationDestination: "paste" } as const;

/** Note 1 has the words, note 2 is open. */
test.each<[string, Partial<DictationTarget>, TargetChange, noteId: number | null, isPinned: boolean]>([
	["somebody opens a note", {}, { kind: "opened", noteId: 3 }, 3, false],
	["somebody opens a note while words are pasted", pasting, { kind: "opened", noteId: 3 }, 3, false],
	["somebody opens a note beside the pinned one", pinned, { kind: "opened", noteId: 3 }, 1, true],
	["somebody closes the open note", {}, { kind: "opened", noteId: null }, null, false],
	["a planned meeting opens its note", {}, { kind: "opened", noteId: 3, isUnasked: true }, 1, false],
	["the key makes a note", none, { kind: "made", noteId: 3 }, 3, false],
	["a note is chosen from a list", {}, { kind: "chosen", noteId: 3 }, 3, true],
	["another one is chosen in place of the pinned one", pinned, { kind: "chosen", noteId: 3 }, 3, true],
	["the choice is cleared", pinned, { kind: "chosen", noteId: null }, null, false],
	["it is pinned", {}, { kind: "pinned" }, 1, true],
	["the pin is taken away", pinned, { kind: "unpinned" }, 2, false],
	["the pinned note is deleted", pinned, { kind: "deleted", noteId: 1 }, 2, false],
	["another note is deleted", pinned, { kind: "deleted", noteId: 3 }, 1, true],
	[
		"the open note is deleted, which had them",
		{ dictationTargetNoteId: 2 },
		{ kind: "deleted", noteId: 2 },
		null,
		false,
	],
	["words go into notes again", { ...pasting, ...pinned }, { kind: "redirected", to: "note" }, 1, true],
	[
		"words go into notes, and none was ever opened",
		{ ...pasting, ...none },
		{ kind: "redirected", to: "note" },
		2,
		false,
	],
])("when %s", (_case, before, change, noteId, isPinned) => {
	expect(nextTarget({ ...following, ...before }, change, 2)).toEqual({
		dictationDestination: change.kind === "redirected" ? change.to : (before.dictationDestination ?? "note"),
		dictationTargetNoteId: noteId,
		dictationTargetPinned: isPinned,
	});
});
