import { Folder, Plus } from "lucide-react";
import { useEffect, useRef, useState } from "react";
import { useTranslation } from "react-i18next";
import { logger } from "#renderer/app/logger.ts";
import { MenuItem, MenuLabel, MenuLine } from "#renderer/ui/Menu.tsx";
import { MenuNameField, MenuSearch } from "#renderer/ui/MenuFields.tsx";
import { inBackground } from "#utils/lib/inBackground.ts";
import { findsTyped } from "#utils/notes/typedWords.ts";
import { useWorkspaceManagement } from "./useWorkspaceManagement.ts";
import { workspaces as store } from "./workspaceStore.ts";

const SEARCH_THRESHOLD = 5;

interface MoveToWorkspaceProps {
	noteId: number;
	/** Marked, and no target. */
	currentWorkspaceId: number | null;
	/** Stands at each target: why a move there does more than move. */
	hint?: string;
	/** A workspace was named, which closes no menu by itself. */
	onNamed: () => void;
}
/** Entries for a menu with `hasFields`: where a note may go. */
export function MoveToWorkspace({ noteId, currentWorkspaceId, hint, onNamed }: MoveToWorkspaceProps) {
	const { t } = useTranslation();
	const { workspaces, moveNote, createWorkspaceAndMove } = useWorkspaceManagement();
	const [search, setSearch] = useState("");
	const [isNaming, setIsNaming] = useState(false);
	useEffect(() => void store.loadWorkspaces(), []); // other programs may have made some
	const isWanted = findsTyped(search);
	const found = workspaces.filter(({ name }) => isWanted(name));
	const lastMove = useRef<Promise<unknown>>(null);
	/** One after the other: a press on another workspace leaves the name of a new one, and comes last. */
	const move = (work: () => Promise<unknown>) => {
		lastMove.current = Promise.resolve(lastMove.current).then(work);
		inBackground(logger, "Moving a note", lastMove.current);
	};
	const create = (name: string | null) => {
		setIsNaming(false);
		if (name) move(() => createWorkspaceAndMove(noteId, name));
	};
	return (
		<>
			{workspaces.length > SEARCH_THRESHOLD && (
				<>
					<MenuSearch placeholder={t("notes.context.searchWorkspaces")} value={search} onChange={setSearch} />
					<MenuLine />
				</>
			)}
			{found.map(({ id, name }) => (
				<MenuItem
					key={id}
					icon={Folder}
					isChecked={id === currentWorkspaceId}
					isDisabled={id === currentWorkspaceId}
					end={id === currentWorkspaceId ? undefined : hint}
					onSelect={() => move(() => moveNote(noteId, id))}
				>
					{name}
				</MenuItem>
			))}
			{found.length === 0 && <MenuLabel>{t("notes.context.noResults")}</MenuLabel>}
			<MenuLine />
			{isNaming ? (
				<MenuNameField
					label={t("notes.workspaces.workspaceName")}
					onDone={(name) => {
						create(name);
						if (name) onNamed();
					}}
					onLeave={create}
				/>
			) : (
				<MenuItem icon={Plus} staysOpen onSelect={() => setIsNaming(true)}>
					{t("notes.context.newWorkspace")}
				</MenuItem>
			)}
		</>
	);
}
