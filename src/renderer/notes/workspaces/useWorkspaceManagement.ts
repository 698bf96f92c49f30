/*
 * Connects React components to the window's shared workspace store. One hook hands out the offered
 * list, the note counts and the operations; the other resolves a single name. Each operation
 * awaits the store's outcome and passes it through one helper, which raises a toast only on
 * failure. After a success the store reloads its lists itself, so components see the change
 * through their subscription and need no returned data.
 */
import { useEffect, useMemo } from "react";
import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import { useToast } from "#renderer/ui/toasts/ToastProvider.tsx";
import type { Outcome } from "#types/result.ts";
import type { WorkspaceItem } from "#types/store.ts";
import { offeredWorkspaces } from "#utils/notes/workspaces.ts";
import { workspaces as store } from "./workspaceStore.ts";

/** Why the store refuses a name. */
const REFUSALS: Partial<Record<string, "nameTaken" | "nameInvalid">> = {
	"A folder with that name already exists": "nameTaken",
	"Folder name contains invalid characters": "nameInvalid",
};

/** The workspaces people choose from, and what can be done with them. What is refused is told in a toast. */
export function useWorkspaceManagement() {
	const { t } = useTranslation();
	const { toast } = useToast();
	const { workspaces, workspaceCounts } = useStore(store.store);
	// Memoized so that each operation keeps its identity until t or toast changes, and can stand
	// in a dependency list.
	const operations = useMemo(() => {
		const tell = <T extends Outcome>(title: string, answer: T): T => {
			if (answer.success) return answer;
			// An error that isn't listed is shown untranslated, in the words that came with it.
			const refusal = REFUSALS[answer.error ?? ""];
			const description = refusal ? t(`notes.workspaces.${refusal}`) : answer.error;
			toast({ title, description, variant: "destructive" });
			return answer;
		};
		const moveNote = async (noteId: number, workspaceId: number): Promise<boolean> =>
			tell(t("notes.editor.saveFailed"), await store.moveNote(noteId, workspaceId)).success;
		const createWorkspace = async (name: string): Promise<WorkspaceItem | null> => {
			const created = tell(t("notes.workspaces.couldNotCreate"), await store.createWorkspace(name));
			return created.success ? created.folder : null;
		};
		return {
			moveNote,
			createWorkspace,
			createWorkspaceAndMove: async (noteId: number, name: string): Promise<void> => {
				const created = await createWorkspace(name);
				// A failed creation has been told already, so the move is skipped and no second
				// toast appears.
				if (created) await moveNote(noteId, created.id);
			},
			renameWorkspace: async (id: number, name: string): Promise<void> => {
				tell(t("notes.workspaces.couldNotRename"), await store.renameWorkspace(id, name));
			},
			deleteWorkspace: async (id: number): Promise<void> => {
				tell(t("notes.workspaces.couldNotDelete"), await store.deleteWorkspace(id));
			},
		};
	}, [t, toast]);
	return {
		workspaces: useMemo(() => offeredWorkspaces(workspaces), [workspaces]),
		workspaceCounts,
		...operations,
	};
}

/** Also of one that isn't offered. */
export function useWorkspaceName(workspaceId: number | null): string | undefined {
	// Selects the bare string, so a reload of the list re-renders the caller only if this name
	// changes.
	const name = useStore(
		store.store,
		({ workspaces }) => workspaces.find(({ id }) => id === workspaceId)?.name,
	);
	const isNew = workspaceId !== null && name === undefined;
	// If the load doesn't bring the id, both dependencies stay as they are and nothing asks again,
	// so a deleted workspace causes no endless loading.
	useEffect(() => {
		if (isNew) void store.loadWorkspaces(); // another window or a script has made it
	}, [isNew, workspaceId]);
	return name;
}
