/*
 * Ties the upload screen to the control panel: a finished note opens in its workspace, run in the
 * background under a name for the log, and the notice opens the panel's settings.
 */
import { logger } from "#renderer/app/logger.ts";
import { openNote } from "#renderer/notes/noteRequests.ts";
import { panel } from "#renderer/windows/panelStore.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { UploadAudioView } from "./UploadAudioView.tsx";

const open = (noteId: number, workspaceId: number | null) =>
	inBackground(logger, "Opening an uploaded note", openNote(noteId, workspaceId));

/** The upload in the control panel. */
export default function UploadView() {
	return <UploadAudioView onNoteCreated={open} onOpenSettings={panel.openSettings} />;
}
