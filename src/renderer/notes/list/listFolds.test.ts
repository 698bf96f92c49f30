// @vitest-environment happy-dom
import { beforeEach, expect, test } from "vitest";
import { createListFolds } from "./listFolds.ts";

// createListFolds reads localStorage when it is called, so folds left by one test would leak into
// the next.
beforeEach(() => localStorage.clear());

test.each([true, false])("focus mode brings the list back as it was, folded: %s", (isFolded) => {
	// Has to be stored before the folds are created, as it is read only then.
	localStorage.setItem("listCollapsed", String(isFolded));
	const folds = createListFolds();
	folds.toggleFocusMode();
	expect(folds.store.getState().isFolded).toBe(true);
	folds.toggleFocusMode();
	expect(localStorage.getItem("listCollapsed")).toBe(String(isFolded));
});

test.each([
	['[3, "x", 4.5, 7]', [3, 7]],
	["{}", []],
	["[", []],
])("of the stored %s the notes %j are folded", (stored, expected) => {
	localStorage.setItem("notes.collapsedParents", stored);
	expect([...createListFolds().store.getState().foldedParents]).toEqual(expected);
});

test("what is folded is there after a restart", () => {
	const folds = createListFolds();
	// The set grows to 1, 2, 3, and the second 2 takes that note out again. Unfolding 3 leaves 1,
	// which a newly created instance reads from storage.
	for (const id of [1, 2, 3, 2]) folds.toggleParent(id);
	folds.unfoldParent(3);
	expect([...createListFolds().store.getState().foldedParents]).toEqual([1]);
});
