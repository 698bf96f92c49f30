/*
 * Draws one workspace as a menu entry, with its note count or, while the pointer or the keyboard
 * is on it, buttons in the count's place. The wrapper around the entry watches pointer, focus and
 * keys, and decides when the buttons exist. Renaming and deleting are left to the parent through
 * callbacks; showing the folder goes straight to the bridge.
 */
import { FolderOpen, type LucideIcon, Pencil, Trash2 } from "lucide-react";
import { type KeyboardEvent, type SyntheticEvent, useState } from "react";
import { useTranslation } from "react-i18next";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { fileManagerName } from "#renderer/notes/fileManagerName.ts";
import { useSettingsStore } from "#renderer/settings/settingsStore.ts";
import { BareIconButton } from "#renderer/ui/Button.tsx";
import { MenuItem } from "#renderer/ui/Menu.tsx";
import { Tooltip } from "#renderer/ui/Tooltip.tsx";
import type { WorkspaceItem } from "#types/store.ts";
import { inBackground } from "#utils/lib/inBackground.ts";

interface WorkspaceEntryProps {
	workspace: WorkspaceItem;
	count: number;
	isActive: boolean;
	onChoose: () => void;
	onRename: () => void;
	onDelete: () => void;
}
export function WorkspaceEntry(props: WorkspaceEntryProps) {
	const { workspace, count, isActive, onChoose, onRename, onDelete } = props;
	const { t } = useTranslation();
	const hasFiles = useSettingsStore((state) => state.noteFilesEnabled);
	// The default workspace can be neither renamed nor deleted, by button or by key.
	const isOwn = !workspace.is_default;
	/** Its buttons take the place of the count. Those of 300 entries kept the menu from opening for a second. */
	const [isChosen, setIsChosen] = useState(false);
	// Reserves the buttons' width even while the count is shown, so the entry doesn't shift when
	// they appear. With files on and an own workspace that is 3 tools, or 4.5rem; the default
	// workspace without files reserves nothing.
	const toolCount = (hasFiles ? 1 : 0) + (isOwn ? 2 : 0);
	const showFolder = () =>
		inBackground(logger, "Showing a workspace's folder", bridge.showFolderInExplorer(workspace.name));
	/** Keyboards have no way to the buttons, but these. */
	const press = (event: KeyboardEvent) => {
		// False for the default workspace and undefined for other keys. Both leave the event
		// alone, so the menu can still use it.
		const act = isOwn && { F2: onRename, Delete: onDelete }[event.key];
		if (!act) return;
		event.preventDefault();
		act();
	};
	return (
		<div
			className="contents"
			role="none"
			onKeyDown={press}
			onPointerEnter={() => setIsChosen(true)}
			onPointerLeave={() => setIsChosen(false)}
			onFocus={() => setIsChosen(true)}
			// A button that is pressed takes the keyboard from its entry, and must still be there when it is let go
			onBlur={({ currentTarget, relatedTarget }) => setIsChosen(currentTarget.contains(relatedTarget))}
		>
			<MenuItem
				isChecked={isActive}
				onSelect={onChoose}
				end={
					<span
						className="flex h-6 items-center justify-end [&_.btn]:size-6"
						style={{ minWidth: `${toolCount * 1.5}rem` }}
					>
						{(!isChosen || toolCount === 0) && (count || undefined)}
						{isChosen && hasFiles && (
							<Tool
								icon={FolderOpen}
								label={t("notes.context.showInFileManager", { manager: fileManagerName() })}
								act={showFolder}
							/>
						)}
						{isChosen && isOwn && (
							<>
								<Tool icon={Pencil} label={t("notes.context.rename")} hotkey="F2" act={onRename} />
								<Tool icon={Trash2} label={t("notes.context.delete")} hotkey="Delete" act={onDelete} />
							</>
						)}
					</span>
				}
			>
				{workspace.name}
			</MenuItem>
		</div>
	);
}

/**
 * The hotkey is only shown and read out here; the key itself is handled by the entry's wrapper.
 */
interface ToolProps {
	icon: LucideIcon;
	label: string;
	hotkey?: string;
	act: () => void;
}
/** Pressing it doesn't press the entry around it. */
function Tool({ icon, label, hotkey, act }: ToolProps) {
	// Mouse up is held back as well as click, so that neither reaches the handlers of the entry in
	// which the button lies.
	const keep = (event: SyntheticEvent) => event.stopPropagation();
	return (
		<Tooltip content={label} shortcut={hotkey}>
			<BareIconButton
				icon={icon}
				label={hotkey ? `${label} (${hotkey})` : label} // read with the entry
				tabIndex={-1}
				onMouseUp={keep}
				onClick={(event) => {
					keep(event);
					act();
				}}
			/>
		</Tooltip>
	);
}
