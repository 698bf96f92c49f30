/*
 * Shows the active workspace in a menu button and lets the user switch, create, rename and delete
 * workspaces. Lists and counts come from the workspace store, which is loaded on mount and at each
 * opening. One state says which entry is a name field at the moment, so there is at most one.
 * Deleting closes the menu and asks in a dialog, which compares the count with a fresh one before
 * anything is removed.
 */
import { ChevronDown, Plus } from "lucide-react";
import { useEffect, useState } from "react";
import { useTranslation } from "react-i18next";
import { logger } from "#renderer/app/logger.ts";
import { showWorkspace, useActiveWorkspaceId } from "#renderer/notes/notesStore.ts";
import { Button } from "#renderer/ui/Button.tsx";
import { ConfirmDialog } from "#renderer/ui/Dialog.tsx";
import { Icon } from "#renderer/ui/Icon.tsx";
import { Menu, MenuItem, MenuLine } from "#renderer/ui/Menu.tsx";
import { MenuNameField } from "#renderer/ui/MenuFields.tsx";
import { useDialogs } from "#renderer/ui/useDialogs.ts";
import { useViewRequest } from "#renderer/windows/panelStore.ts";
import type { WorkspaceItem } from "#types/store.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { useWorkspaceManagement } from "./useWorkspaceManagement.ts";
import { WorkspaceEntry } from "./WorkspaceEntry.tsx";
import { workspaces as store } from "./workspaceStore.ts";

/**
 * Returns undefined rather than the promise, so it can be given to useEffect, which takes a
 * returned value for a cleanup.
 */
const loadWorkspaces = () => void store.loadWorkspaces();
/**
 * Null stands for the notes of all workspaces.
 */
const choose = (workspaceId: number | null) =>
	inBackground(logger, "Loading the notes of a workspace", showWorkspace(workspaceId));

/** Stands in the title bar: whose notes the list shows. Workspaces are made, renamed and deleted here. */
export function WorkspaceSwitcher() {
	const { t } = useTranslation();
	const activeId = useActiveWorkspaceId();
	const { workspaces, workspaceCounts, ...manage } = useWorkspaceManagement();
	const [isOpen, setIsOpen] = useState(false);
	/** The entry that has turned into a field. */
	const [named, setNamed] = useState<"new" | number | null>(null);
	const { confirmDialog, showConfirmDialog, hideConfirmDialog } = useDialogs();
	useEffect(loadWorkspaces, []);
	const open = (next: boolean) => {
		if (next) loadWorkspaces(); // other windows may have changed them
		setIsOpen(next);
		// Both opening and closing end a naming that was under way, so the menu never opens with
		// an old field.
		setNamed(null);
	};
	useViewRequest("new-folder", () => {
		open(true);
		// Must come after open, which sets this to null; of the two updates the last one counts.
		setNamed("new");
	});

	const create = (name: string | null) => {
		setNamed(null);
		// Null or an empty name just turns the field back into its entry.
		if (!name) return;
		inBackground(logger, "Creating a workspace", async () => {
			const created = await manage.createWorkspace(name);
			// The menu stays open if no workspace came of it; otherwise it closes and the new one
			// is shown.
			if (!created) return;
			setIsOpen(false);
			await showWorkspace(created.id);
		});
	};
	const rename = (id: number, name: string | null) => {
		setNamed(null);
		if (name) inBackground(logger, "Renaming a workspace", manage.renameWorkspace(id, name));
	};
	// The count is what the question names and what the user agrees to. It is taken from the list
	// at the first question and handed over when the question is asked again.
	const askToDelete = (workspace: WorkspaceItem, count = workspaceCounts.get(workspace.id) ?? 0) => {
		const { id, name } = workspace;
		setIsOpen(false);
		showConfirmDialog({
			title: t("notes.workspaces.deleteTitle"),
			description: t(`notes.workspaces.${count > 0 ? "deleteDescription" : "deleteDescriptionEmpty"}`, {
				name,
				count,
			}),
			confirmText: t(count > 0 ? "notes.workspaces.deleteConfirm" : "common.delete"),
			variant: "destructive",
			onConfirm: () =>
				inBackground(logger, "Deleting a workspace", async () => {
					// The list may be old by the time of the answer, so it is loaded anew. The
					// count is then read from the store itself, because the one in this closure
					// belongs to an earlier render.
					await store.loadWorkspaces();
					const now = store.store.getState().workspaceCounts.get(id) ?? 0;
					// Agreed to lose 2 notes and 3 are there now: the question comes again with 3.
					// With 2 or fewer the workspace is deleted.
					if (now > count)
						askToDelete(workspace, now); // nobody has agreed to lose what has come meanwhile
					else await manage.deleteWorkspace(id);
				}),
		});
	};

	// Also the label when the active id isn't in the list, such as before the workspaces have
	// loaded.
	const current = workspaces.find(({ id }) => id === activeId)?.name ?? t("notes.workspaces.allNotes");
	// Counts of 2 and 3 give 5 beside the entry for all notes; a sum of 0 is left out there.
	const total = [...workspaceCounts.values()].reduce((sum, count) => sum + count, 0);
	return (
		<>
			<span className="slash">/</span>
			<Menu
				label={t("notes.workspaces.switcherLabel")}
				hasFields
				isOpen={isOpen}
				onOpenChange={open}
				trigger={
					<Button
						look="quiet"
						size="sm"
						className="min-w-0 shrink"
						aria-label={`${t("notes.workspaces.switcherLabel")}: ${current}`}
					>
						<span className="truncate">{current}</span>
						<Icon of={ChevronDown} size="sm" />
					</Button>
				}
			>
				<MenuItem isChecked={activeId === null} end={total || undefined} onSelect={() => choose(null)}>
					{t("notes.workspaces.allNotes")}
				</MenuItem>
				<MenuLine />
				{workspaces.map((workspace) =>
					named === workspace.id ? (
						<MenuNameField
							key={workspace.id}
							label={t("notes.workspaces.workspaceName")}
							initial={workspace.name}
							onDone={(name) => rename(workspace.id, name)}
							onLeave={(name) => rename(workspace.id, name)}
						/>
					) : (
						<WorkspaceEntry
							key={workspace.id}
							workspace={workspace}
							count={workspaceCounts.get(workspace.id) ?? 0}
							isActive={workspace.id === activeId}
							onChoose={() => choose(workspace.id)}
							onRename={() => setNamed(workspace.id)}
							onDelete={() => askToDelete(workspace)}
						/>
					),
				)}
				<MenuLine />
				{named === "new" ? (
					<MenuNameField label={t("notes.workspaces.workspaceName")} onDone={create} onLeave={create} />
				) : (
					<MenuItem icon={Plus} staysOpen onSelect={() => setNamed("new")}>
						{t("notes.workspaces.createNew")}
					</MenuItem>
				)}
			</Menu>
			{/* Each question is a new one, with the keyboard at its answers */}
			<ConfirmDialog key={confirmDialog.description} {...confirmDialog} onClose={hideConfirmDialog} />
		</>
	);
}
