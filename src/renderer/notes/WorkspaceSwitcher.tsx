import { ChevronDown } from "lucide-react";
import { useEffect, useState } from "react";
import { useTranslation } from "react-i18next";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { Button } from "#renderer/ui/Button.tsx";
import { Icon } from "#renderer/ui/Icon.tsx";
import { Menu, MenuItem, MenuLine } from "#renderer/ui/Menu.tsx";
import type { WorkspaceItem } from "#types/store.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { openWorkspace, useActiveWorkspaceId } from "./notesStore.ts";

/** Stands in the title bar: which folder the list shows. */
export function WorkspaceSwitcher() {
	const { t } = useTranslation();
	const activeId = useActiveWorkspaceId();
	const [folders, setFolders] = useState<WorkspaceItem[]>([]);
	const load = () =>
		inBackground(logger, "Loading the workspaces", async () => setFolders(await bridge.getFolders()));
	useEffect(load, []);

	const choose = (folderId: number | null) =>
		inBackground(logger, "Loading the notes", openWorkspace(folderId));
	const current = folders.find(({ id }) => id === activeId)?.name ?? t("notes.workspaces.allNotes");
	return (
		<>
			<span className="slash">/</span>
			<Menu
				label={t("notes.workspaces.switcherLabel")}
				onOpenChange={(isOpen) => isOpen && load()}
				trigger={
					<Button
						look="quiet"
						size="sm"
						className="min-w-0 shrink"
						title={current}
						aria-label={`${t("notes.workspaces.switcherLabel")}: ${current}`}
					>
						<span className="truncate">{current}</span>
						<Icon of={ChevronDown} size="sm" />
					</Button>
				}
			>
				<MenuItem isChecked={activeId === null} onSelect={() => choose(null)}>
					{t("notes.workspaces.allNotes")}
				</MenuItem>
				<MenuLine />
				{folders.map(({ id, name }) => (
					<MenuItem key={id} isChecked={id === activeId} onSelect={() => choose(id)}>
						{name}
					</MenuItem>
				))}
			</Menu>
		</>
	);
}
