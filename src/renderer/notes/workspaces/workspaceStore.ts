import { createStore } from "zustand/vanilla";
import type { AppBridge } from "#bridge/appBridge.ts";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import {
	getActiveNoteIdValue,
	getActiveWorkspaceIdValue,
	removeNotes,
	showWorkspace,
} from "#renderer/notes/notesStore.ts";
import { dropPendingSaves } from "#renderer/notes/openNote.ts";
import type { Outcome, Saved } from "#types/result.ts";
import type { WorkspaceItem } from "#types/store.ts";
import { settle } from "#utils/lib/settle.ts";
import { findDefaultWorkspace } from "#utils/notes/workspaces.ts";

interface WorkspacesState {
	/** All of them, in their order. */
	workspaces: WorkspaceItem[];
	/** Notes in each; null stands for notes without one. */
	workspaceCounts: ReadonlyMap<number | null, number>;
}
type WorkspacesBridge = Pick<
	AppBridge,
	"getFolders" | "getFolderNoteCounts" | "createFolder" | "renameFolder" | "deleteFolder" | "updateNote"
>;
/** The notes that are shown, as far as workspaces change them. */
interface ShownNotes {
	openNoteId(): number | null;
	activeWorkspaceId(): number | null;
	showWorkspace(workspaceId: number | null): Promise<void>;
	/** They are gone for good. */
	drop(noteIds: readonly number[]): void;
}

export function createWorkspaces(main: WorkspacesBridge, shown: ShownNotes) {
	const store = createStore<WorkspacesState>(() => ({ workspaces: [], workspaceCounts: new Map() }));

	/** What can't be read stays as it was. */
	async function loadWorkspaces(): Promise<WorkspaceItem[]> {
		try {
			const [workspaces, counts] = await Promise.all([main.getFolders(), main.getFolderNoteCounts()]);
			const workspaceCounts = new Map(counts.map(({ folder_id, count }) => [folder_id, count]));
			store.setState({ workspaces, workspaceCounts });
			return workspaces;
		} catch (error) {
			logger.warn("Failed to load workspaces", { error }, "notes");
			return [];
		}
	}
	async function createWorkspace(name: string): Promise<Saved<"folder", WorkspaceItem>> {
		const created = await settle(main.createFolder(name));
		if (created.success) await loadWorkspaces();
		return created;
	}
	async function renameWorkspace(id: number, name: string): Promise<Outcome> {
		const renamed = await settle(main.renameFolder(id, name));
		if (renamed.success) await loadWorkspaces();
		return renamed;
	}
	/** Its notes go with it. */
	async function deleteWorkspace(id: number): Promise<Outcome> {
		const deleted = await settle(main.deleteFolder(id));
		if (!deleted.success) return deleted;
		shown.drop(deleted.noteIds);
		const workspaces = await loadWorkspaces();
		if (shown.activeWorkspaceId() === id) {
			await shown.showWorkspace(findDefaultWorkspace(workspaces)?.id ?? null);
		}
		return deleted;
	}
	/** With its sub notes. Who has one of them open goes along, unless all notes are listed; lists hear of the move as of any other change. */
	async function moveNote(noteId: number, workspaceId: number): Promise<Outcome> {
		const moved = await settle(main.updateNote(noteId, { folder_id: workspaceId }));
		if (!moved.success) return moved;
		const movedIds = [noteId, ...("cascaded" in moved ? (moved.cascaded ?? []) : []).map(({ id }) => id)];
		const openNoteId = shown.openNoteId();
		const isLeavingList = shown.activeWorkspaceId() !== null;
		if (isLeavingList && openNoteId !== null && movedIds.includes(openNoteId))
			await shown.showWorkspace(workspaceId);
		await loadWorkspaces();
		return moved;
	}
	return { store, loadWorkspaces, createWorkspace, renameWorkspace, deleteWorkspace, moveNote };
}

// One for each window.
export const workspaces = createWorkspaces(bridge, {
	openNoteId: getActiveNoteIdValue,
	activeWorkspaceId: getActiveWorkspaceIdValue,
	showWorkspace,
	drop: (noteIds) => {
		dropPendingSaves(noteIds);
		removeNotes(noteIds);
	},
});
