// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from "vitest";
import type { AppBridge } from "#bridge/appBridge.ts";
import { standInBridge } from "#renderer/bridge/standInBridge.ts";
import { meetingRecorder } from "#renderer/meetings/meetingRecorder.ts";
import { useMeetingRecordingStore } from "#renderer/meetings/meetingRecordingStore.ts";
import { openNote } from "#renderer/notes/noteRequests.ts";
import {
	getActiveNoteIdValue,
	getActiveWorkspaceIdValue,
	noteFollowers,
	setActiveNoteId,
	setActiveWorkspaceId,
} from "#renderer/notes/notesStore.ts";
import { useSettingsStore } from "#renderer/settings/settingsStore.ts";
import { panel } from "#renderer/windows/panelStore.ts";
import type { CalendarEvent } from "#types/calendar.ts";
import type { MeetingNoteNavigation } from "#types/meetings.ts";
import type { NoteItem, WorkspaceItem } from "#types/store.ts";
import { listenForRequests } from "./panelRequests.ts";

// Vitest lifts this call above the imports. The factory may still name `folders`, since that is
// read only when `getFolders` is called, long after the constant is set. This is the bridge that
// modules import, apart from the one that `open` passes in.
vi.mock("#renderer/app/bridge.ts", () => ({
	bridge: standInBridge({
		getNotes: async () => [],
		getFolders: async () => folders,
		getFolderNoteCounts: async () => [],
	}),
}));
/**
 * Two folders are default ones, so that flag alone doesn't find Personal: a new note must land in
 * 5, not in 3. Work, which isn't a default, is the one that can be opened as a workspace.
 */
const folders = [
	{ id: 3, name: "Meetings", is_default: 1 },
	{ id: 4, name: "Work", is_default: 0 },
	{ id: 5, name: "Personal", is_default: 1 },
] as WorkspaceItem[];
const saveNote = vi.fn<AppBridge["saveNote"]>();
const snapToMeetingMode = vi.fn<AppBridge["snapToMeetingMode"]>();
/**
 * Only watches: the real method still runs, so the view of the panel changes as it would in the
 * application.
 */
const requestRecording = vi.spyOn(panel, "requestRecording");

/** Notes 1 and 2 exist. The hotkey was pressed while the window was loading: the main process keeps one press. */
function open({ presses = 0, meeting = null as MeetingNoteNavigation | null } = {}) {
	// Both requests can be fetched once. Each getter below clears its value before it answers, so
	// a second fetch finds nothing.
	let [isToggled, navigation] = [presses > 0, meeting];
	let tell = () => {};
	listenForRequests(
		standInBridge({
			consumePendingNoteRecordingToggle: async () => {
				const answer = isToggled;
				isToggled = false;
				return answer;
			},
			getPendingMeetingNoteNavigation: async () => {
				const answer = navigation;
				navigation = null;
				return answer;
			},
			// Keeps the listener, so that `open` can play the presses after everything is
			// registered.
			onNoteRecordingTogglePending: (callback) => {
				tell = callback;
				return () => {};
			},
			// Only note 1 belongs to a meeting. An id from 3 up yields null, which is how target 7
			// below stands for a note that is gone.
			getNote: async (id) =>
				id < 3
					? ({
							id,
							folder_id: 4,
							deleted_at: null,
							calendar_event_id: id === 1 ? "standup" : null,
						} as NoteItem)
					: null,
			// The start lies in the past, so `meetingEnd` alone decides whether the meeting still
			// goes on.
			gcalGetEvent: async () => ({
				success: true,
				event: { start_time: "2020-01-01T09:00:00Z", end_time: meetingEnd } as CalendarEvent,
			}),
			getFolders: async () => folders,
			saveNote,
			snapToMeetingMode,
		}),
	);
	// Each press makes the listener fetch again, besides the fetch at the start. With two presses
	// that is three fetches, of which only the first gets true.
	for (let press = 0; press < presses; press++) tell();
}
/**
 * Read when the event is fetched, so a test must set it before the hotkey is handled. `beforeEach`
 * doesn't put it back.
 */
let meetingEnd = "2020-01-01T10:00:00Z";
const asked = () => vi.waitFor(() => expect(requestRecording).toHaveBeenCalled());

beforeEach(() => {
	vi.clearAllMocks();
	// The stores live as long as the module does, so what one test leaves in them would steer the
	// next.
	useMeetingRecordingStore.setState({ isAnnouncing: false, isRecording: false, error: null });
	useSettingsStore.setState({ dictationTargetNoteId: null, dictationTargetPinned: false });
	// The open note counts as a target of its own only in this view.
	panel.show("personal-notes");
	setActiveNoteId(null);
	setActiveWorkspaceId(null);
	// Gives back the folder that was asked for, so the `folderId` of the recording shows where the
	// note was really saved.
	saveNote.mockImplementation(async (_title, _content, _type, _file, _seconds, folder_id) => ({
		success: true,
		note: { id: 9, folder_id } as NoteItem,
	}));
});

test("two presses while the window loads make one new note in Personal", async () => {
	open({ presses: 2 });
	await asked();
	expect(saveNote.mock.calls).toEqual([["Untitled Note", "", "personal", null, null, 5]]);
	expect(requestRecording.mock.calls).toEqual([[{ noteId: 9, folderId: 5, kind: "note", event: null }]]);
	expect(getActiveNoteIdValue()).toBe(9);
});

/**
 * By default note 1 is open, its meeting ended in 2020, and dictation goes into note 2, so 2 wins.
 * Each row changes only what it is about.
 */
const inNotes = { openNote: 1 as number | null, target: 2, isElsewhere: false, end: meetingEnd, cutOff: 0 };
// In the last row the target is gone, the chat hides the open note and its meeting is over.
// Nothing is left, so the note that `saveNote` makes, 9, is expected.
test.each([
	["the note that dictated words go into", {}, 2],
	["the open note, while its meeting goes on", { end: "2099-01-01T10:00:00Z" }, 1],
	["it also when the chat is in front", { end: "2099-01-01T10:00:00Z", isElsewhere: true }, 1],
	["that of a meeting that a crash cut off", { openNote: 2, cutOff: 1, end: "2099-01-01T10:00:00Z" }, 1],
	["the open note, when that one is gone", { target: 7 }, 1],
	["a new note, when another view is open then", { target: 7, isElsewhere: true }, 9],
])("the hotkey records into %s", async (_case, change, expected) => {
	const { openNote, target, isElsewhere, end, cutOff } = { ...inNotes, ...change };
	const recorded = { id: cutOff, title: "Standup", folder_id: 4 };
	// A `cutOff` of 0 stands for no crash; otherwise the store holds the recorded note as it does
	// after a break.
	if (cutOff) useMeetingRecordingStore.setState({ error: { title: "notes.capture.interrupted", recorded } });
	meetingEnd = end;
	setActiveNoteId(openNote);
	useSettingsStore.setState({ dictationTargetNoteId: target });
	if (isElsewhere) panel.show("chat");
	open({ presses: 1 });
	await asked();
	expect(requestRecording.mock.calls[0]?.[0]?.noteId).toBe(expected);
	// Also holds for the rows that began in the chat: the recording brings the notes to the front.
	expect(panel.currentView()).toBe("personal-notes");
});

test("who goes on by the hotkey with a meeting that was cut off dictates into the same note as before", async () => {
	const opened = vi.fn<(id: number | null, isUnasked: boolean) => void>();
	noteFollowers.opened = opened;
	const recorded = { id: 1, title: "Standup", folder_id: 4 };
	useMeetingRecordingStore.setState({ error: { title: "notes.capture.interrupted", recorded } });
	meetingEnd = "2099-01-01T10:00:00Z";
	open({ presses: 1 });
	await asked();
	// True marks the note as opened unasked, because it was chosen for its running meeting.
	expect(opened.mock.calls).toEqual([[1, true]]);
	delete noteFollowers.opened;
});

// The first call sets workspace 4, so the null after the second shows that it was cleared and not
// merely never set.
test("a note opens in its workspace, but with all notes where that one isn't offered", async () => {
	await openNote(1, 4);
	expect(getActiveWorkspaceIdValue()).toBe(4);
	await openNote(2, 3);
	expect([getActiveNoteIdValue(), getActiveWorkspaceIdValue()]).toEqual([2, null]);
});

// Note 1 lies in folder 4. Opening it again would switch the workspace to 4, so null proves that
// this step was left out.
test("the hotkey leaves the list as it is when its note is open already", async () => {
	setActiveNoteId(1);
	open({ presses: 1 });
	await asked();
	expect(getActiveWorkspaceIdValue()).toBeNull();
});

test.each(["isAnnouncing", "isRecording"])(
	"the hotkey ends a recording that %s, and opens nothing",
	async (is) => {
		// Replaced, so that no real recording has to be running for the call to be seen.
		const stop = vi.spyOn(meetingRecorder, "stopRecording").mockResolvedValue();
		useMeetingRecordingStore.setState({ [is]: true });
		open({ presses: 1 });
		await vi.waitFor(() => expect(stop).toHaveBeenCalledOnce());
		expect(requestRecording).not.toHaveBeenCalled();
	},
);

// Either reason is enough by itself. In the second row the window has no focus, and only
// `isBehindDialog` tells that someone is busy there.
test.each([
	["works in the window", true, false],
	["chooses a file for it", false, true],
])(
	"whoever %s stays there when a planned meeting begins by itself",
	async (_case, hasFocus, isBehindDialog) => {
		const start = vi.spyOn(meetingRecorder, "startRecording").mockResolvedValue();
		vi.spyOn(document, "hasFocus").mockReturnValueOnce(hasFocus);
		setActiveNoteId(1);
		const event = { id: "standup", summary: "Standup" } as MeetingNoteNavigation["event"];
		open({ meeting: { noteId: 2, folderId: 4, event, trigger: "calendar-auto", isBehindDialog } });
		await vi.waitFor(() => expect(start).toHaveBeenCalled());
		expect(start.mock.calls[0]?.[0]).toMatchObject({ noteId: 2, recordingKind: "meeting" });
		// The recording runs in note 2 while note 1 stays open.
		expect(getActiveNoteIdValue()).toBe(1);
	},
);

// Only the hotkey counts as asking for the note; joining from the calendar reports it as unasked.
test.each([
	["hotkey", false],
	["calendar-join", true],
] as const)("the note of a meeting by %s gets no dictations: %s", async (trigger, isUnasked) => {
	const opened = vi.fn<(id: number | null, isUnasked: boolean) => void>();
	noteFollowers.opened = opened;
	const event = { id: "standup" } as MeetingNoteNavigation["event"];
	open({ meeting: { noteId: 2, folderId: null, event, trigger } });
	await asked();
	expect(opened.mock.calls).toEqual([[2, isUnasked]]);
	delete noteFollowers.opened;
});

// The window moves only if both hold: the hotkey was the trigger and the layout is the side panel.
// The other rows each break one of them.
test.each([
	["hotkey", "side-panel", 1],
	["hotkey", "full-width", 0],
	["calendar-join", "side-panel", 0],
] as const)("a meeting by %s, shown %s, moves beside the call %i times", async (trigger, layout, times) => {
	useSettingsStore.setState({ meetingHotkeyLayoutMode: layout });
	const event = { id: "standup" } as MeetingNoteNavigation["event"];
	open({ meeting: { noteId: 2, folderId: null, event, trigger } });
	await asked();
	// The move comes after the note has opened, whereas the recording is requested before that, so
	// `asked` returns too early to count the moves.
	await new Promise((next) => setTimeout(next)); // the notes are read first
	// A missing folder is passed on as 0.
	expect(requestRecording).toHaveBeenCalledWith({ noteId: 2, folderId: 0, kind: "meeting", event });
	expect(snapToMeetingMode).toHaveBeenCalledTimes(times);
});
