import type { WorkspaceItem } from "#types/store.ts";

// Folders of the store, which people see as workspaces.

/** Filled by meetings; people aren't offered it. */
export const MEETINGS_FOLDER_NAME = "Meetings";

export const findDefaultWorkspace = (workspaces: readonly WorkspaceItem[]): WorkspaceItem | undefined =>
	workspaces.find(({ name, is_default }) => name === "Personal" && is_default === 1);

export const offeredWorkspaces = (workspaces: readonly WorkspaceItem[]): WorkspaceItem[] =>
	workspaces.filter(({ name }) => name !== MEETINGS_FOLDER_NAME);

/** In the windows' storage, for the one that makes notes by the key. */
export const OPEN_WORKSPACE = "openWorkspaceId";
