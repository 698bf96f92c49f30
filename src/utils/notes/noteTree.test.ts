/*
 * Checks where a note may be nested, how the tree is built and flattened, and the walks up and
 * down. Nearly all of it runs on one list, which mixes sound branches with damaged parent links.
 * So the same damage is met when a move is judged, when the tree is built and when descendants are
 * collected.
 */
import { expect, test } from "vitest";
import {
	ancestorsOf,
	buildNoteTree,
	canCreateChild,
	canNest,
	descendantsOf,
	flattenVisible,
	type TreeNote,
} from "./noteTree.ts";

const note = (id: number, parent_note_id: number | null = null, folder_id: number | null = 1): TreeNote => ({
	id,
	parent_note_id,
	folder_id,
});
// 1 > 2 > 3, a leaf 4, 5 with one child 6, 7 elsewhere, 8 and 9 under each other, 10 under itself, 11 under nobody
const notes = [
	note(1),
	note(2, 1),
	note(3, 2),
	note(4),
	note(5),
	note(6, 5),
	note(7, null, 2),
	note(8, 9),
	note(9, 8),
	note(10, 10),
	note(11, 99),
];

// Three levels are the most: 5 fits under 1 as its child 6 lands on the third, but under 2 that
// child would be on a fourth. The parent "1" is text and still counts as note 1.
test.each([
	["a leaf under a grandchild", 4, 3, "depth"],
	["a leaf under a child", 4, 2, "ok"],
	["a parent under a child", 5, 2, "depth"],
	["a parent under a root", 5, 1, "ok"],
	["a note under its grandchild", 1, 3, "cycle"],
	["a note under itself", 1, "1", "self"],
	["a note of another workspace", 7, 1, "workspace"],
	["under a note that isn't there", 4, 99, "generic"],
	["ids that are none", 4, "x", "generic"],
	["under a damaged link", 4, 8, "depth"],
])("nesting %s", (_case, id, parent, expected) => {
	const verdict = canNest(notes, id, parent);
	expect(verdict.ok ? "ok" : verdict.reason).toBe(expected);
});

test("a new note goes under a root or a child", () => {
	expect([1, 2, 3, null].map((id) => canCreateChild(notes, id))).toEqual([
		{ ok: true },
		{ ok: true },
		{ ok: false, reason: "depth" },
		{ ok: false, reason: "generic" },
	]);
});

test("the tree shows every note, also those with damaged links", () => {
	const { roots, orphanCount } = buildNoteTree(notes);
	expect(orphanCount).toBe(1);
	// Note 5 is collapsed, so 6 gets no row, while the count of its children stays 1.
	const rows = flattenVisible(roots, (id) => id === 5).map((row) => [row.note.id, row.depth, row.childCount]);
	expect(rows).toEqual([
		[1, 0, 1],
		[2, 1, 1],
		[3, 2, 0],
		[4, 0, 0],
		[5, 0, 1],
		[7, 0, 0],
		[8, 0, 0],
		[9, 0, 0],
		[10, 0, 0],
		[11, 0, 0],
	]);
});

test("up and down", () => {
	expect(ancestorsOf(notes, 3).map(({ id }) => id)).toEqual([1, 2]);
	expect(
		descendantsOf([note(1), note(4, 1), note(2, 1), note(3, 2), note(5, 4)], 1).map(({ id }) => id),
	).toEqual([4, 5, 2, 3]);
	// Within a loop the walk ends after coming back to its start, which is then listed last.
	expect(descendantsOf(notes, 8).map(({ id }) => id)).toEqual([9, 8]);
});
