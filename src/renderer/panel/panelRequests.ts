import type { AppBridge } from "#bridge/appBridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { takeOverChat } from "#renderer/chat/chatRequest.ts";
import { receiveChat } from "#renderer/chat/composer/question.ts";
import { meetingRecorder } from "#renderer/meetings/meetingRecorder.ts";
import { useMeetingRecordingStore } from "#renderer/meetings/meetingRecordingStore.ts";
import { createNote, openNote } from "#renderer/notes/noteRequests.ts";
import { getActiveNoteIdValue } from "#renderer/notes/notesStore.ts";
import { getSettings } from "#renderer/settings/settingsStore.ts";
import { panel } from "#renderer/windows/panelStore.ts";
import type { MeetingNoteNavigation } from "#types/meetings.ts";
import type { NoteItem } from "#types/store.ts";
import { resolveRecordHotkeyTarget } from "#utils/hotkeys/resolveRecordHotkeyTarget.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { joinStops } from "#utils/lib/joinStops.ts";

type RequestsBridge = Pick<
	AppBridge,
	| "onNavigateToNote"
	| "onShowSettings"
	| "onNoteRecordingTogglePending"
	| "onStopRecording"
	| "consumePendingNoteRecordingToggle"
	| "onMeetingNoteNavigationPending"
	| "getPendingMeetingNoteNavigation"
	| "snapToMeetingMode"
	| "chatPanelConsumeHandoff"
	| "onChatPanelHandoffPending"
	| "getNote"
	| "getFolders"
	| "saveNote"
	| "gcalGetEvent"
>;

/**
 * What the rest of the application asks of this window. The main process keeps such requests until they are fetched,
 * so one that came while the window was loading is not lost.
 */
export function listenForRequests(main: RequestsBridge): () => void {
	const run = (label: string, work: () => unknown) => inBackground(logger, label, work);
	const drainRecordingToggle = () =>
		run("The recording hotkey", async () => {
			if (await main.consumePendingNoteRecordingToggle()) await toggleNoteRecording(main);
		});
	const drainMeeting = () =>
		run("Opening a meeting's note", async () => {
			const navigation = await main.getPendingMeetingNoteNavigation();
			if (navigation) await recordMeeting(main, navigation);
		});
	const drainChat = () =>
		run("Taking the chat back", async () => {
			const handoff = receiveChat(await main.chatPanelConsumeHandoff());
			if (handoff) takeOverChat(handoff);
		});
	drainRecordingToggle();
	drainMeeting();
	drainChat();
	return joinStops([
		main.onNavigateToNote(({ noteId, folderId, isSpoken }) => {
			panel.showSpoken(isSpoken ? noteId : null);
			run("Opening a note", () => openNote(noteId, folderId));
		}),
		main.onShowSettings((section) => panel.openSettings(section)),
		main.onNoteRecordingTogglePending(drainRecordingToggle),
		main.onStopRecording(() => run("Ending a recording", () => meetingRecorder.stopRecording())),
		main.onMeetingNoteNavigationPending(drainMeeting),
		main.onChatPanelHandoffPending(drainChat),
	]);
}

async function recordMeeting(main: RequestsBridge, navigation: MeetingNoteNavigation): Promise<void> {
	const { noteId, folderId, event, trigger, isBehindDialog } = navigation;
	// Nobody has asked for it at this moment: whoever works here goes on, and finds the recording above.
	if (trigger === "calendar-auto" && (document.hasFocus() || isBehindDialog)) {
		const noteTitle = (await main.getNote(noteId))?.title ?? event.summary ?? "";
		return meetingRecorder.startRecording({ noteId, noteTitle, folderId, recordingKind: "meeting" });
	}
	// Whoever joins a meeting has asked for its recording, not for a place to dictate into.
	const opened = openNote(noteId, folderId, { isUnasked: trigger !== "hotkey" });
	panel.requestRecording({ noteId, folderId: folderId ?? 0, kind: "meeting", event });
	await opened; // the recording doesn't wait for the list
	const isBesideTheCall = getSettings().meetingHotkeyLayoutMode === "side-panel";
	if (trigger === "hotkey" && isBesideTheCall) await main.snapToMeetingMode();
}

/** People are in the call a little before it begins. */
const EARLY_MS = 15 * 60_000;
async function isMeetingOn(main: RequestsBridge, eventId: string): Promise<boolean> {
	const event = (await main.gcalGetEvent(eventId).catch(() => null))?.event;
	const now = Date.now();
	return event ? Date.parse(event.start_time) - EARLY_MS < now && now < Date.parse(event.end_time) : false;
}
/** The first of these notes whose meeting goes on. */
async function findRunningMeeting(main: RequestsBridge, notes: readonly NoteItem[]): Promise<number | null> {
	for (const { id, calendar_event_id: eventId } of notes)
		if (eventId && (await isMeetingOn(main, eventId))) return id;
	return null;
}

/**
 * Ends a recording, or begins one in the note of a meeting that stands open or was cut off, else dictation's target, else
 * the open note, else a new one.
 */
async function toggleNoteRecording(main: RequestsBridge): Promise<void> {
	const { isAnnouncing, isRecording, error } = useMeetingRecordingStore.getState();
	if (isAnnouncing || isRecording) return meetingRecorder.stopRecording();
	const { dictationTargetNoteId } = getSettings();
	const openNoteId = panel.currentView() === "personal-notes" ? getActiveNoteIdValue() : null;
	// The break may be spent in the chat, and after a crash another note stands open.
	const inMeeting = [getActiveNoteIdValue(), error?.recorded?.id ?? null];
	const wanted = [...new Set([dictationTargetNoteId, ...inMeeting])].filter((id) => id !== null);
	const found = await Promise.all(
		wanted.map(async (id) => (await main.getNote(id).catch(() => null)) ?? null),
	);
	const existing = found.filter((note): note is NoteItem => Boolean(note && !note.deleted_at));
	const perhaps = inMeeting.flatMap((noteId) => existing.filter(({ id }) => id === noteId));
	const meetingNoteId = await findRunningMeeting(main, perhaps);
	const target = resolveRecordHotkeyTarget({
		dictationTargetNoteId,
		openNoteId,
		meetingNoteId,
		existingIds: new Set(existing.map(({ id }) => id)),
	});
	const note =
		target.kind === "existing" ? existing.find(({ id }) => id === target.noteId) : await createNote(main);
	if (!note) return logger.warn("No note could be made for the recording", undefined, "notes");
	const isUnasked = note.id === meetingNoteId; // whoever goes on with a meeting dictates elsewhere
	if (note.id !== openNoteId) await openNote(note.id, note.folder_id, { isUnasked }); // else the list stays as it is
	panel.requestRecording({ noteId: note.id, folderId: note.folder_id ?? 0, kind: "note", event: null });
}
