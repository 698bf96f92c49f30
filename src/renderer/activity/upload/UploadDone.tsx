/*
 * Shows what came of a finished upload: whether it is whole, how the text begins, which workspace
 * its note is in, and the ways on. The list of workspaces comes from the shared workspace store
 * and is loaded on mounting, while the choice is local state of UploadDone. WorkspaceChoice moves
 * the note first and reports the choice afterwards, and the button that opens the note passes that
 * choice on.
 */
import "#renderer/ui/field.css";
import "#renderer/ui/select.css";
import { Check, ChevronDown, Folder, Plus, TriangleAlert } from "lucide-react";
import { useEffect, useState } from "react";
import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import { NewWorkspaceDialog } from "#renderer/notes/workspaces/NewWorkspaceDialog.tsx";
import { useWorkspaceManagement } from "#renderer/notes/workspaces/useWorkspaceManagement.ts";
import { workspaces } from "#renderer/notes/workspaces/workspaceStore.ts";
import { Button } from "#renderer/ui/Button.tsx";
import { classes } from "#renderer/ui/classes.ts";
import { Icon } from "#renderer/ui/Icon.tsx";
import { Badge } from "#renderer/ui/Marks.tsx";
import { Menu, MenuItem, MenuLine } from "#renderer/ui/Menu.tsx";
import { findDefaultWorkspace, MEETINGS_FOLDER_NAME } from "#utils/notes/workspaces.ts";
import type { UploadAudioViewProps } from "./UploadAudioView.tsx";
import { type UploadState, upload } from "./uploadStore.ts";

interface UploadDoneProps extends Pick<UploadAudioViewProps, "onNoteCreated"> {
	/**
	 * Narrowed to the finished stage, so noteId, text and isIncomplete can be read without a
	 * check.
	 */
	result: Extract<UploadState, { stage: "complete" }>;
}
export function UploadDone({ result, onNoteCreated }: UploadDoneProps) {
	const { noteId, text, isIncomplete } = result;
	const { t } = useTranslation();
	const all = useStore(workspaces.store, (state) => state.workspaces);
	const [chosenId, setChosenId] = useState<number | null>(null);
	// The default isn't put into the state: until somebody chooses, it is looked up at each render
	// and so appears once the list has loaded. Without a choice and without a default this is
	// null.
	const workspaceId = chosenId ?? findDefaultWorkspace(all)?.id ?? null;
	// void makes the effect return undefined; React would take a returned promise for a cleanup
	// function.
	useEffect(() => void workspaces.loadWorkspaces(), []);
	// The workspace menu stays away while the list is empty, and the button that opens the note
	// while there is no note or no handler. The text is cut to 150 characters before the styles
	// clamp it to two lines.
	return (
		<div className="upload-place">
			<span className={classes("upload-ring", isIncomplete && "has-gaps")}>
				<Icon of={isIncomplete ? TriangleAlert : Check} size="lg" />
			</span>
			<b role="status">
				{t(isIncomplete ? "notes.upload.incompleteTitle" : "notes.upload.transcriptionComplete")}
			</b>
			{isIncomplete && (
				<span className="muted small max-w-sm">{t("notes.upload.incompleteDescription")}</span>
			)}
			<p className="mt-1.5 mb-4 line-clamp-2 max-w-108 font-page text-[0.9375rem]/6">{text.slice(0, 150)}</p>
			{all.length > 0 && <WorkspaceChoice noteId={noteId} chosenId={workspaceId} onChoose={setChosenId} />}
			<div className="mt-4 flex gap-2">
				<Button look="quiet" onClick={upload.reset}>
					{t("notes.upload.uploadAnother")}
				</Button>
				{noteId !== null && onNoteCreated && (
					<Button look="primary" onClick={() => onNoteCreated(noteId, workspaceId)}>
						{t("notes.upload.openNote")}
					</Button>
				)}
			</div>
		</div>
	);
}

interface WorkspaceChoiceProps {
	noteId: number | null;
	chosenId: number | null;
	onChoose: (workspaceId: number) => void;
}
/** Moves the note at once. */
function WorkspaceChoice({ noteId, chosenId, onChoose }: WorkspaceChoiceProps) {
	const { t } = useTranslation();
	const { moveNote } = useWorkspaceManagement();
	const all = useStore(workspaces.store, (state) => state.workspaces);
	const [isNaming, setIsNaming] = useState(false);
	// Falls back to the prompt when no workspace in the list has the id, as with null.
	const name = all.find(({ id }) => id === chosenId)?.name ?? t("notes.upload.selectWorkspace");
	const choose = async (workspaceId: number) => {
		// Without a note there is nothing to move and the choice just stands. With one, a move
		// that isn't confirmed leaves the former choice in the menu.
		if (noteId === null || (await moveNote(noteId, workspaceId))) onChoose(workspaceId);
	};
	// The dialog stands beside the menu, so isNaming alone decides how long it stays. A workspace
	// created there goes through choose like a picked one, so the note moves into it as well.
	return (
		<>
			<Menu
				label={t("notes.upload.selectWorkspace")}
				className="w-56"
				trigger={
					<button type="button" className="input select w-56">
						<Icon of={Folder} size="sm" />
						<span className="truncate">{name}</span>
						<Icon of={ChevronDown} size="sm" />
					</button>
				}
			>
				{all.map((workspace) => {
					// Both must hold: a workspace that merely has the same name, without
					// is_default being 1, can still be chosen.
					const isFilledByMeetings = workspace.name === MEETINGS_FOLDER_NAME && workspace.is_default === 1;
					return (
						<MenuItem
							key={workspace.id}
							icon={Folder}
							isChecked={workspace.id === chosenId}
							isDisabled={isFilledByMeetings}
							end={isFilledByMeetings && <Badge>{t("notes.workspaces.soon")}</Badge>}
							onSelect={() => void choose(workspace.id)}
						>
							{workspace.name}
						</MenuItem>
					);
				})}
				<MenuLine />
				<MenuItem icon={Plus} onSelect={() => setIsNaming(true)}>
					{t("notes.upload.newWorkspace")}
				</MenuItem>
			</Menu>
			{isNaming && (
				<NewWorkspaceDialog
					onClose={() => setIsNaming(false)}
					onCreate={(workspaceId) => void choose(workspaceId)}
				/>
			)}
		</>
	);
}
