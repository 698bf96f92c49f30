import "#renderer/panel/frame.css";
import { Plus } from "lucide-react";
import { useEffect, useState } from "react";
import { useTranslation } from "react-i18next";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { createNote } from "#renderer/panel/panelRequests.ts";
import { panel, usePanel, useViewRequest } from "#renderer/panel/panelStore.ts";
import { GpuBanner } from "#renderer/panel/status/GpuBanner.tsx";
import { useSpeechReadiness } from "#renderer/panel/status/useSpeechReadiness.ts";
import { Button } from "#renderer/ui/Button.tsx";
import { EmptyState } from "#renderer/ui/Places.tsx";
import { useToast } from "#renderer/ui/toasts/ToastProvider.tsx";
import { inBackground } from "#utils/lib/inBackground.ts";
import { NoteList } from "./NoteList.tsx";
import { NotePage } from "./NotePage.tsx";
import {
	getActiveWorkspaceIdValue,
	openWorkspace,
	restoreLastActiveNote,
	setActiveNoteId,
	useActiveNoteId,
	useNotes,
} from "./notesStore.ts";
import { useOpenNote } from "./openNote.ts";

/** The list of notes and the open one. */
export default function NotesView() {
	const { t } = useTranslation();
	const notes = useNotes();
	const activeNoteId = useActiveNoteId();
	const note = useOpenNote();
	const waiting = useSpeechReadiness();
	const [createdId, setCreatedId] = useState<number | null>(null);
	const openNewNote = () =>
		inBackground(logger, "A new note", async () => {
			const created = await createNote(bridge);
			if (!created) return;
			setCreatedId(created.id);
			setActiveNoteId(created.id);
		});
	useEffect(() => {
		inBackground(logger, "Loading the notes", async () => {
			await openWorkspace(getActiveWorkspaceIdValue());
			restoreLastActiveNote();
		});
	}, []);
	useViewRequest("new-note", openNewNote);
	useRecordingRequest();

	return (
		<>
			<NoteList notes={notes} activeNoteId={activeNoteId} onCreate={openNewNote} />
			<main className="sheet flex flex-col">
				<GpuBanner />
				{activeNoteId === null ? (
					<EmptyState
						className="h-full"
						title={t("notes.empty.noNoteOpenTitle")}
						description={
							waiting ? `${waiting.title}. ${waiting.description}` : t("notes.empty.noNoteOpenDescription")
						}
						action={
							<Button icon={Plus} className="mt-3" onClick={openNewNote}>
								{t("notes.sidebar.newNote")}
							</Button>
						}
					/>
				) : (
					note && <NotePage key={note.id} note={note} takesFocus={note.id === createdId} />
				)}
			</main>
		</>
	);
}

/** Recording straight into a note comes with a later version: the note is open, and dictation can go into it. */
function useRecordingRequest(): void {
	const { t } = useTranslation();
	const { toast } = useToast();
	const request = usePanel((state) => state.recordingRequest);
	useEffect(() => {
		if (!request) return;
		panel.requestRecording(null);
		toast({
			title: t("notes.capture.unavailableTitle"),
			description: t("notes.capture.unavailableDescription"),
			duration: 8000,
		});
	}, [request, toast, t]);
}
