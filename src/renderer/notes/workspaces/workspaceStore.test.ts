import { beforeEach, expect, test, vi } from "vitest";
import type { AppBridge } from "#bridge/appBridge.ts";
import { standInBridge } from "#renderer/bridge/standInBridge.ts";
import type { NoteItem, WorkspaceItem } from "#types/store.ts";
import { createWorkspaces } from "./workspaceStore.ts";

// Importing the store module also builds the window's own store, so what that needs is replaced
// first; vitest hoists these calls above the imports.
vi.mock("#renderer/app/bridge.ts", () => ({ bridge: {} }));
vi.mock("#renderer/notes/openNote.ts", () => ({ dropPendingSaves: () => {} }));

const personal = { id: 1, name: "Personal", is_default: 1 } as WorkspaceItem;
const updateNote = vi.fn<AppBridge["updateNote"]>();
const showWorkspace = vi.fn<(id: number | null) => Promise<void>>();
const drop = vi.fn<(ids: readonly number[]) => void>();
/** Workspace 4 is shown, note 7 is open. */
const open = () =>
	createWorkspaces(
		standInBridge({
			// Only Personal remains after a reload, which makes it the fallback once the shown
			// workspace is deleted.
			getFolders: async () => [personal],
			getFolderNoteCounts: async () => [{ folder_id: 1, count: 2 }],
			deleteFolder: async (id) =>
				id === 1
					? { success: false, error: "Cannot delete default folders" }
					: { success: true, id, noteIds: [7, 8] },
			updateNote,
		}),
		{ openNoteId: () => 7, activeWorkspaceId: () => 4, showWorkspace, drop },
	);
beforeEach(() => void vi.clearAllMocks());

// The last two columns list calls by their arguments: [[[7, 8]]] is one call of drop with the
// single argument [7, 8].
test.each([
	["the shown workspace takes its notes along, and Personal is shown", 4, [[[7, 8]]], [[1]]],
	["another one leaves what is shown", 5, [[[7, 8]]], []],
	["one that stays loses nothing", 1, [], []],
])("deleting %s", async (_case, id, dropped, shown) => {
	await open().deleteWorkspace(id);
	expect([drop.mock.calls, showWorkspace.mock.calls]).toEqual([dropped, shown]);
});

const note = (id: number) => ({ id }) as NoteItem;
// The move goes to workspace 2, so [[2]] means that the view followed and [] that it stayed.
test.each([
	["the open note is followed", 7, { success: true, note: note(7) }, [[2]]],
	["so is its parent", 6, { success: true, note: note(6), cascaded: [note(7)] }, [[2]]],
	["another note is not", 9, { success: true, note: note(9) }, []],
	["nor one that couldn't be moved", 7, { success: false, error: "busy" }, []],
])("moving notes: %s", async (_case, id, answer, shown) => {
	updateNote.mockResolvedValue(answer);
	expect((await open().moveNote(id, 2)).success).toBe(answer.success);
	expect(showWorkspace.mock.calls).toEqual(shown);
});
