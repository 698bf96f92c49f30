import type { ListedNote, WorkspaceItem } from "#types/store.ts";
import { groupBy } from "#utils/lib/groupBy.ts";

export interface WorkspaceGroup {
	/** None for notes without a workspace, or of one that is gone. */
	workspace: WorkspaceItem | undefined;
	notes: ListedNote[];
}

/** Notes without a workspace first, then the workspaces that every store has, then the user's own, in their order. */
export function groupByWorkspace(
	notes: readonly ListedNote[],
	workspaces: readonly WorkspaceItem[],
): WorkspaceGroup[] {
	const byFolder = groupBy(notes, ({ folder_id }) => folder_id ?? null);
	const groups = [...byFolder].map(([folderId, members]) => {
		const workspace = workspaces.find(({ id }) => id === folderId);
		const place = folderId === null ? 0 : workspace?.is_default ? 1 : 2;
		return { workspace, notes: members, place, order: workspace?.sort_order ?? 0 };
	});
	return groups
		.sort((one, other) => one.place - other.place || one.order - other.order)
		.map(({ workspace, notes: members }) => ({ workspace, notes: members }));
}
