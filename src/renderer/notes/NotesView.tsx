import "#renderer/windows/frame.css";
import { Plus } from "lucide-react";
import { useEffect, useRef, useState } from "react";
import { useTranslation } from "react-i18next";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { useUnreadBrewCountSync } from "#renderer/brews/useUnreadBrewCountSync.ts";
import { GpuBanner } from "#renderer/catalogue/GpuBanner.tsx";
import { getMissingWizardRoles } from "#renderer/catalogue/modelGate.ts";
import { useSpeechReadiness } from "#renderer/catalogue/useSpeechReadiness.ts";
import { findChatInput } from "#renderer/chat/composer/focusChatInput.ts";
import { rememberAskedNote } from "#renderer/dictation/askedNote.ts";
import { noteStop } from "#renderer/editor/putWords.ts";
import { formatHotkeyLabel } from "#renderer/hotkeys/formatHotkeyLabel.ts";
import { useHotkey } from "#renderer/hotkeys/useHotkey.ts";
import { meetingRecorder } from "#renderer/meetings/meetingRecorder.ts";
import { createNote } from "#renderer/notes/noteRequests.ts";
import { openModelSetup } from "#renderer/reasoning/openModelSetup.ts";
import { useSettingsStore } from "#renderer/settings/settingsStore.ts";
import { Button } from "#renderer/ui/Button.tsx";
import { keepKeys, takeKeptKeys } from "#renderer/ui/keptKeys.ts";
import { findLatestPress } from "#renderer/ui/latestPress.ts";
import { KeyCaps } from "#renderer/ui/Marks.tsx";
import { EmptyState } from "#renderer/ui/Places.tsx";
import { Tooltip } from "#renderer/ui/Tooltip.tsx";
import { useToast } from "#renderer/ui/toasts/ToastProvider.tsx";
import { panel, usePanel, useViewRequest } from "#renderer/windows/panelStore.ts";
import type { NoteItem } from "#types/store.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { joinSentences } from "#utils/lib/joinSentences.ts";
import { FoldedList } from "./list/FoldedList.tsx";
import { listFolds, useListFolds } from "./list/listFolds.ts";
import { NoteList } from "./list/NoteList.tsx";
import {
	getActiveNoteIdValue,
	getActiveWorkspaceIdValue,
	openUnasked,
	openWorkspace,
	restoreLastActiveNote,
	setActiveNoteId,
	useActiveNoteId,
	useIsToBeWritten,
	useNotesState,
} from "./notesStore.ts";
import { useOpenNote } from "./openNote.ts";
import { NotePage } from "./page/NotePage.tsx";
import { useDictationNotices } from "./page/useDictationNotices.ts";
import { NewWorkspaceDialog } from "./workspaces/NewWorkspaceDialog.tsx";
import { workspaces } from "./workspaces/workspaceStore.ts";

const DOUBLE_CLICK_MS = 500;

bridge.answerOpenNoteId((isStop) => {
	if (isStop) noteStop();
	const { activeElement: focused } = document;
	const isField = focused instanceof HTMLInputElement || focused instanceof HTMLTextAreaElement;
	const question = findChatInput(); // it also gets the words when a card or a button beside it has the keyboard
	if (question && (!isField || focused === question)) return "chat";
	const noteId = getActiveNoteIdValue();
	if (noteId !== null && focused?.matches(".note-title")) return `title ${noteId}`;
	return isField ? "field" : noteId;
});

const loadNotes = () =>
	inBackground(logger, "Loading the notes", async () => {
		const isAsked = getActiveNoteIdValue() !== null; // if that note is gone, another one would pass for it
		const known = await workspaces.loadWorkspaces();
		const workspaceId = getActiveWorkspaceIdValue();
		const notes = await openWorkspace(known.some(({ id }) => id === workspaceId) ? workspaceId : null);
		if (isAsked || getActiveNoteIdValue() !== null || restoreLastActiveNote()) return;
		const [latest] = notes;
		if (latest) openUnasked(latest);
	});

/** The list of notes and the open one. */
export default function NotesView() {
	const { t } = useTranslation();
	const { toast } = useToast();
	const activeNoteId = useActiveNoteId();
	const note = useOpenNote();
	const hasNothingOpen = useNotesState() !== "loading" && activeNoteId === null; // the last note opens with the list
	const waiting = useSpeechReadiness();
	const isPasted = useSettingsStore((settings) => settings.dictationDestination === "paste");
	const { hotkey } = useHotkey();
	const { isFolded } = useListFolds();
	const isToBeWritten = useIsToBeWritten();
	const [needsWorkspace, setNeedsWorkspace] = useState(false);
	const lastMade = useRef<{ at: number; note: ReturnType<typeof makeNote> }>(null);
	const makeNote = async () => {
		const hasWorkspace = (await bridge.getFolders()).length > 0;
		setNeedsWorkspace(!hasWorkspace);
		return hasWorkspace ? createNote(bridge) : null;
	};
	const openNewNote = () => {
		keepKeys();
		const askedAt = findLatestPress();
		const now = performance.now();
		const isDoubleClick = lastMade.current && now - lastMade.current.at < DOUBLE_CLICK_MS;
		if (!isDoubleClick) lastMade.current = { at: now, note: makeNote() };
		inBackground(logger, "A new note", async () => {
			let note: NoteItem | null = null;
			try {
				note = (await lastMade.current?.note) ?? null;
			} catch (error) {
				const detail = errorMessage(error);
				toast({ title: t("notes.list.createFailed"), detail, variant: "destructive" });
				throw error;
			} finally {
				if (!note) takeKeptKeys(); // there is nothing to write into
			}
			if (!note) return;
			rememberAskedNote(note.id, askedAt);
			setActiveNoteId(note.id, { isToBeWritten: true });
		});
	};
	useEffect(loadNotes, []);
	useUnreadBrewCountSync();
	useViewRequest("new-note", openNewNote);
	useViewRequest("toggle-list", listFolds.toggleList);
	useViewRequest("toggle-focus", listFolds.toggleFocusMode);
	useRecordingRequest(note);
	useDictationNotices();

	return (
		<>
			{isFolded ? <FoldedList /> : <NoteList onCreate={openNewNote} onRetry={loadNotes} />}
			{needsWorkspace && (
				<NewWorkspaceDialog onClose={() => setNeedsWorkspace(false)} onCreate={openNewNote} />
			)}
			<main
				className="sheet flex flex-col"
				// Whoever writes in a note that has opened by itself has made it theirs, but not who only ends its recording.
				onFocus={({ target }) =>
					target.isContentEditable && activeNoteId !== null && setActiveNoteId(activeNoteId)
				}
			>
				<GpuBanner />
				{hasNothingOpen ? (
					<EmptyState
						className="h-full"
						title={t("notes.empty.noNoteOpenTitle")}
						description={
							waiting ? (
								joinSentences(waiting.title, waiting.description)
							) : isPasted ? (
								t("notes.empty.blankNote")
							) : (
								<>
									{t("notes.empty.noNoteOpenDescription")}
									<span className="mt-3 flex justify-center">
										<KeyCaps keys={formatHotkeyLabel(hotkey).split("+")} isJoined />
									</span>
								</>
							)
						}
						action={
							<span className="cluster mt-3 justify-center">
								{waiting?.isModelMissing && (
									<Button onClick={() => openModelSetup(getMissingWizardRoles(true), "gate")}>
										{t("modelErrors.openSetup")}
									</Button>
								)}
								<Tooltip
									content={t("notes.sidebar.newNote")}
									shortcut={formatHotkeyLabel("CommandOrControl+N")}
									side="bottom"
								>
									<Button look="primary" icon={Plus} onClick={openNewNote}>
										{t("notes.sidebar.newNote")}
									</Button>
								</Tooltip>
							</span>
						}
					/>
				) : (
					note && (
						<NotePage key={note.id} note={note} takesFocus={isToBeWritten && note.id === activeNoteId} />
					)
				)}
			</main>
		</>
	);
}

/** Waits until the note is there. Whoever has gone to another one meanwhile isn't recorded later, when nobody expects it. */
function useRecordingRequest(note: NoteItem | null): void {
	const request = usePanel((state) => state.recordingRequest);
	const activeNoteId = useActiveNoteId();
	useEffect(() => {
		if (!request) return;
		const isOpen = note?.id === request.noteId;
		if (isOpen || activeNoteId !== request.noteId) panel.requestRecording(null);
		if (!isOpen) return;
		const { id: noteId, title: noteTitle, folder_id } = note;
		const folderId = folder_id ?? (request.folderId || null);
		inBackground(
			logger,
			"Recording into a note",
			meetingRecorder.startRecording({ noteId, noteTitle, folderId, recordingKind: request.kind }),
		);
	}, [request, note, activeNoteId]);
}
