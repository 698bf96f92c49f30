/*
 * Checks the order of the groups and of the notes within them.
 */
import { expect, test } from "vitest";
import type { ListedNote, WorkspaceItem } from "#types/store.ts";
import { groupByWorkspace } from "./groupByWorkspace.ts";

test("found notes stand under their workspaces", () => {
	// A note's id is its index, so 1 and 6 show that folder 4 keeps the order found.
	const notes = [9, 4, 1, 7, null, 2, 4].map((folder_id, index) => ({ id: index, folder_id }) as ListedNote);
	const workspaces = [
		{ id: 1, name: "Personal", is_default: 1, sort_order: 0 },
		{ id: 2, name: "Meetings", is_default: 1, sort_order: 1 },
		{ id: 4, name: "House", is_default: 0, sort_order: 3 },
		{ id: 7, name: "Work", is_default: 0, sort_order: 2 },
	] as WorkspaceItem[];
	const groups = groupByWorkspace(notes, workspaces);
	// Folder 9 has no workspace: it ranks with the user's own at order 0, before Work at 2 and
	// House at 3.
	expect(groups.map((group) => [group.workspace?.name, ...group.notes.map(({ id }) => id)])).toEqual([
		[undefined, 4],
		["Personal", 2],
		["Meetings", 5],
		[undefined, 0],
		["Work", 3],
		["House", 1, 6],
	]);
});
