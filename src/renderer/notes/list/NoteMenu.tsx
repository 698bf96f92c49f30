/*
 * Builds the entries of a note's menu from the note itself, the other notes and the settings;
 * entries that can't apply are left out rather than disabled. Nesting and detaching share one
 * function from useNoteNesting, with null as the parent for detaching. Deleting goes to
 * useDeleteNote, which offers the undo, so nothing is confirmed here.
 */
import { CornerDownRight, CornerLeftUp, FolderInput, FolderOpen, Trash2 } from "lucide-react";
import { useTranslation } from "react-i18next";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { fileManagerName } from "#renderer/notes/fileManagerName.ts";
import { useNotes } from "#renderer/notes/notesStore.ts";
import { MoveToWorkspace } from "#renderer/notes/workspaces/MoveToWorkspace.tsx";
import { useSettingsStore } from "#renderer/settings/settingsStore.ts";
import { MenuItem, MenuLine, SubMenu } from "#renderer/ui/Menu.tsx";
import type { ListedNote } from "#types/store.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { findNestTargets } from "#utils/notes/noteTree.ts";
import { useDeleteNote } from "./useDeleteNote.ts";
import { useNoteNesting } from "./useNoteNesting.ts";

/** What can be done with a note of the list: entries of a menu with `hasFields`. */
export function NoteMenu({ note, onNamed }: { note: ListedNote; onNamed: () => void }) {
	const { t } = useTranslation();
	const notes = useNotes();
	const hasFiles = useSettingsStore((state) => state.noteFilesEnabled);
	const nest = useNoteNesting();
	const deleteNote = useDeleteNote();
	// Without a possible parent the whole submenu is dropped, as it would open empty. Each
	// target's depth becomes its indent: depth 2 gives 2 × 0.75 = 1.5rem.
	const targets = findNestTargets(notes, note);
	// Compared with null, as in the type; it decides both on the detach entry and on the hint that
	// moving to a workspace detaches the note.
	const isNested = note.parent_note_id !== null;
	// Falls back to "untitled" for an empty title as well as for a parent that isn't among the
	// notes. For a note without a parent the result is meaningless, but it is read only when
	// isNested is true.
	const parent = notes.find(({ id }) => id === note.parent_note_id)?.title || t("notes.list.untitled");
	return (
		<>
			{hasFiles && (
				<>
					<MenuItem
						icon={FolderOpen}
						onSelect={() => inBackground(logger, "Showing a note's file", bridge.showNoteFile(note.id))}
					>
						{t("notes.context.showInFileManager", { manager: fileManagerName() })}
					</MenuItem>
					<MenuLine />
				</>
			)}
			<SubMenu icon={FolderInput} label={t("notes.context.moveToWorkspace")} hasFields>
				<MoveToWorkspace
					noteId={note.id}
					currentWorkspaceId={note.folder_id}
					hint={isNested ? t("notes.tree.detachOnMove", { parent }) : undefined}
					onNamed={onNamed}
				/>
			</SubMenu>
			{targets.length > 0 && (
				<SubMenu icon={CornerDownRight} label={t("notes.tree.nestUnder")}>
					{targets.map(({ note: { id, title }, depth }) => (
						<MenuItem key={id} onSelect={() => nest(note.id, id)}>
							<span style={{ paddingInlineStart: `${depth * 0.75}rem` }}>
								{title || t("notes.list.untitled")}
							</span>
						</MenuItem>
					))}
				</SubMenu>
			)}
			{isNested && (
				<MenuItem icon={CornerLeftUp} onSelect={() => nest(note.id, null)}>
					{t("notes.tree.detach")}
				</MenuItem>
			)}
			<MenuLine />
			<MenuItem icon={Trash2} isDanger onSelect={() => deleteNote(note)}>
				{t("notes.context.delete")}
			</MenuItem>
		</>
	);
}
