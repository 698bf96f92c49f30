import { Folder } from "lucide-react";
import { useEffect, useRef, useState } from "react";
import { useTranslation } from "react-i18next";
import { MoveToWorkspace } from "#renderer/notes/workspaces/MoveToWorkspace.tsx";
import { useWorkspaceName } from "#renderer/notes/workspaces/useWorkspaceManagement.ts";
import { announce } from "#renderer/ui/announce.ts";
import { Chip } from "#renderer/ui/Chip.tsx";
import { Menu } from "#renderer/ui/Menu.tsx";
import type { NoteItem } from "#types/store.ts";

/** Whose note it is; press it to move the note. */
export function WorkspaceChip({ note }: { note: Pick<NoteItem, "id" | "folder_id"> }) {
	const { t } = useTranslation();
	const name = useWorkspaceName(note.folder_id) ?? t("notes.editor.noWorkspace");
	const [isOpen, setIsOpen] = useState(false);
	const toldName = useRef(name);
	useEffect(() => {
		if (name !== toldName.current) announce(name); // the keyboard was back here before it
		toldName.current = name;
	}, [name]);
	return (
		<Menu
			label={name}
			hasFields
			isOpen={isOpen}
			onOpenChange={setIsOpen}
			trigger={
				<Chip icon={Folder} className="shrink-0">
					<span className="truncate">{name}</span>
				</Chip>
			}
		>
			<MoveToWorkspace
				noteId={note.id}
				currentWorkspaceId={note.folder_id}
				onNamed={() => setIsOpen(false)}
			/>
		</Menu>
	);
}
