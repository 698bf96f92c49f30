import type { AppBridge } from "#bridge/appBridge.ts";
import { i18n } from "#renderer/app/i18n.ts";
import { panel } from "#renderer/windows/panelStore.ts";
import type { NoteItem } from "#types/store.ts";
import { findDefaultWorkspace, offeredWorkspaces } from "#utils/notes/workspaces.ts";
import {
	getActiveWorkspaceIdValue,
	type OpeningOptions,
	openWorkspace,
	setActiveNoteId,
} from "./notesStore.ts";
import { workspaces } from "./workspaces/workspaceStore.ts";

/**
 * Opens a note in its workspace. One that nobody is offered would hide all other notes, and new ones would go there: then
 * all notes are listed.
 */
export async function openNote(
	noteId: number,
	folderId: number | null,
	purpose?: OpeningOptions,
): Promise<void> {
	panel.show("personal-notes");
	setActiveNoteId(noteId, purpose); // it needn't wait for the list
	if (!folderId) return;
	const offered = offeredWorkspaces(await workspaces.loadWorkspaces());
	await openWorkspace(offered.some(({ id }) => id === folderId) ? folderId : null);
}

/** Its recording was cut off. Whoever goes on with it hasn't asked for a place to dictate into. */
export async function goOnRecording({ id, folder_id }: Pick<NoteItem, "id" | "folder_id">): Promise<void> {
	const opened = openNote(id, folder_id, { isUnasked: true });
	panel.requestRecording({ noteId: id, folderId: folder_id ?? 0, kind: "note", event: null });
	await opened; // the recording doesn't wait for the list
}

/** In the open workspace, else in "Personal", else in the first one. */
export async function createNote(main: Pick<AppBridge, "getFolders" | "saveNote">): Promise<NoteItem | null> {
	const folders = await main.getFolders();
	const folderId = getActiveWorkspaceIdValue() ?? (findDefaultWorkspace(folders) ?? folders[0])?.id ?? null;
	const title = i18n.t("notes.list.untitledNote");
	const saved = await main.saveNote(title, "", "personal", null, null, folderId);
	return saved?.success ? saved.note : null;
}
