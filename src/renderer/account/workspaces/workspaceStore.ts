/*
 * Holds the account's workspaces, the id of the chosen one, and its members and teams in a zustand
 * store whose cloud calls are passed in. Reads go through one helper that merges a successful
 * answer into the state and logs a failure, so a failed read leaves the earlier data in place. The
 * chosen id is mirrored in localStorage, which is where a new store takes it from. Screens go
 * through the hook, which starts the first load.
 */
import { useEffect } from "react";
import { create } from "zustand";
import { WORKSPACES_ENABLED } from "#config/productFeatures.ts";
import { logger } from "#renderer/app/logger.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import {
	type Team,
	teamsApi,
	type Workspace,
	type WorkspaceApis,
	type WorkspaceMember,
	workspacesApi,
} from "./workspaceApis.ts";

const ACTIVE = "activeWorkspaceId";

interface WorkspaceState {
	workspaces: Workspace[];
	/** They were asked for, whatever came of it. */
	loaded: boolean;
	loading: boolean;
	activeWorkspaceId: string | null;
	/** Of the workspace that was asked for last. */
	members: WorkspaceMember[];
	teams: Team[];
	setActiveWorkspaceId(id: string | null): void;
	refresh(): Promise<void>;
	/** Fails when the cloud does. */
	createWorkspace(name: string): Promise<Workspace>;
	refreshMembers(workspaceId: string): Promise<void>;
	refreshTeams(workspaceId: string): Promise<void>;
	current(): Workspace | null;
}

/** The workspaces of the user's account, and the one they work in. What can't be read again stays as it was. */
export const createWorkspaceStore = (apis: Pick<WorkspaceApis, "workspacesApi" | "teamsApi">) =>
	create<WorkspaceState>((set, get) => {
		// `read` answers with just the fields to change. A rejected read never reaches `set`, and
		// its error ends here, so the promise resolves either way and callers learn of a failure
		// only from the unchanged state.
		const orLog = async (failure: string, read: () => Promise<Partial<WorkspaceState>>) => {
			try {
				set(await read());
			} catch (error) {
				logger.error(failure, errorMessage(error), "workspaces");
			}
		};
		// Writes storage and hands back the matching state change for the caller to merge, which
		// keeps the two in step. Null or an empty id removes the key.
		const keepActive = (id: string | null) => {
			if (id) localStorage.setItem(ACTIVE, id);
			else localStorage.removeItem(ACTIVE);
			return { activeWorkspaceId: id };
		};
		return {
			workspaces: [],
			loaded: false,
			loading: false,
			activeWorkspaceId: localStorage.getItem(ACTIVE),
			members: [],
			teams: [],

			// The members and teams belong to the workspace chosen before, so they are emptied in
			// the same update.
			setActiveWorkspaceId: (id) => set({ ...keepActive(id), members: [], teams: [] }),
			refresh: async () => {
				// A call during a running load returns at once and doesn't wait for that load.
				if (get().loading) return;
				set({ loading: true });
				await orLog("Failed to load workspaces", async () => {
					const workspaces = await apis.workspacesApi.list();
					// The active id is read after the list has arrived, so a choice made meanwhile
					// is the one tested. If the list lacks it, it is dropped from storage and
					// state; otherwise spreading `false` adds nothing.
					const isThere = workspaces.some(({ id }) => id === get().activeWorkspaceId);
					return { workspaces, ...(!isThere && keepActive(null)) };
				});
				// This is set after a failure too, so a screen mounted later doesn't ask again by
				// itself.
				set({ loading: false, loaded: true });
			},
			createWorkspace: async (name) => {
				// Without the helper, a rejection reaches the caller and the list stays untouched.
				const workspace = await apis.workspacesApi.create(name);
				set({ workspaces: [...get().workspaces, workspace] });
				return workspace;
			},
			refreshMembers: (id) =>
				orLog("Failed to load workspace members", async () => ({
					members: await apis.workspacesApi.listMembers(id),
				})),
			refreshTeams: (id) =>
				orLog("Failed to load workspace teams", async () => ({ teams: await apis.teamsApi.list(id) })),
			// Null when nothing is chosen, and also before the first load, when a remembered id
			// has no list to be found in.
			current: () => get().workspaces.find(({ id }) => id === get().activeWorkspaceId) ?? null,
		};
	});
export const useWorkspaceStore = createWorkspaceStore({ workspacesApi, teamsApi });

/** For screens. The cloud is asked once, and only where there are workspaces at all. */
export function useWorkspace() {
	const { workspaces, loaded, refresh, setActiveWorkspaceId, current } = useWorkspaceStore();
	useEffect(() => {
		if (WORKSPACES_ENABLED && !loaded) void refresh();
	}, [loaded, refresh]);
	const active = current();
	return { workspaces, active, role: active?.role ?? null, loaded, setActive: setActiveWorkspaceId, refresh };
}
