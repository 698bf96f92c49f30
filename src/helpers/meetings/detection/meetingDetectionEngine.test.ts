/*
 * Tests when the engine offers a call or planned meeting, when it begins a recording by itself,
 * and what it keeps for later. Each test works at a desk made of the real engine, a test store and
 * fake windows, and plays the microphone listener, the calendar and the recording pages itself.
 * Time is faked, so waits such as the 2.5 seconds after a recording are stepped through exactly.
 * Results are read from the pending notice, the control panel's pending navigation, the notes in
 * the store and the meetings reported as stopped.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { NoteChanges } from "#helpers/notes/noteChanges.ts";
import { FakePage, type FakeWindow } from "#testing/fakeShell.ts";
import { openTestStore } from "#testing/openTestStore.ts";
import { silentLog } from "#testing/silentLog.ts";
import { testWindowManager } from "#testing/testWindowManager.ts";
import type { CalendarCaptureMode, CalendarEvent } from "#types/calendar.ts";
import type { RunningRecording } from "#types/meetings.ts";
import type { CallEvents } from "./audioActivityDetector.ts";
import { MeetingDetectionEngine } from "./meetingDetectionEngine.ts";

const NOW = Date.parse("2027-03-01T10:00:00Z");
const MINUTE = 60_000;

let desk: ReturnType<typeof openDesk>;
// The clock is faked before the desk is built, so that timers the engine sets while starting
// already run on it.
beforeEach(() => {
	vi.useFakeTimers({ now: NOW });
	desk = openDesk();
});
afterEach(() => vi.useRealTimers());

function openDesk() {
	const { store, query } = openTestStore();
	const { manager: windowManager, runningRecordings, shell } = testWindowManager();
	let listener: CallEvents | null = null;
	const dismiss = vi.fn<() => void>();
	const broadcasting = { broadcastToWindows() {}, broadcastNextTurn() {} };
	// Read anew at each question of the engine, so a test can put a meeting under way, or take it
	// away, in the middle.
	const calendar = { activeMeeting: null as CalendarEvent | null };
	const stopped: string[] = [];
	const errorBox = vi.fn<(title: string, text: string) => Promise<void>>(async () => {});
	const engine = new MeetingDetectionEngine({
		...broadcasting,
		windowManager,
		runningRecordings,
		databaseManager: store,
		noteChanges: new NoteChanges({
			...broadcasting,
			databaseManager: store,
			noteFiles: { async write() {}, async remove() {} },
			vectorIndex: { upsertNote() {}, deleteNote() {} },
		}),
		googleCalendarManager: {
			getActiveMeetingState: () => ({ ...calendar, upcomingEvents: store.getUpcomingEvents(15) }),
			// A question mark stands for a meeting that was perhaps part of the recording: "next?"
			// is a guess, "next" is certain.
			onRecordingStopped: (eventId, isPerhaps) => void stopped.push(isPerhaps ? `${eventId}?` : eventId),
		},
		audioActivityDetector: { start: (events) => void (listener = events), stop() {}, dismiss },
		dialogs: { errorBox, isChoosing: () => false },
		log: silentLog,
	});
	// The engine needs the window manager to be built and the manager refers back to the engine,
	// so this link can only be set afterwards.
	windowManager.meetingDetectionEngine = engine;
	engine.start();
	// Does what the microphone listener would do, through the events the engine handed over at its
	// start. Chrome is the one application here that counts as a browser.
	const call = (app: string, appName = app) =>
		listener?.onCall({ app, appName, adHoc: app === "chrome", identity: "", pid: 1, detectedAt: NOW });
	// Counts from the fixed NOW, not from the clock a test has moved on. A negative start is a
	// meeting that is already under way, and each lasts 30 minutes. Of the further fields only the
	// attendees are stored.
	const addEvent = (id: string, startsInMs: number, more: Partial<CalendarEvent> = {}): CalendarEvent => {
		const at = (ms: number) => new Date(NOW + ms).toISOString();
		const [start, end] = [at(startsInMs), at(startsInMs + 30 * MINUTE)];
		query(
			`INSERT INTO calendar_events (id, calendar_id, summary, start_time, end_time, is_all_day, status, attendees)
				VALUES (?, 'work', ?, ?, ?, 0, 'confirmed', ?)`,
			id,
			"Budget",
			start,
			end,
			more.attendees ?? null,
		);
		return store.getCalendarEventById(id)!;
	};
	const newPage = () =>
		new FakePage(
			async () => {},
			() => {},
		);
	// Kept for the whole test, because a recording is begun and ended by its page: the end must
	// come from the same object as the beginning.
	const pages = { controlPanel: newPage(), overlay: newPage() };
	/** A conversation in the control panel, a dictation in the overlay. */
	const record = (
		isOn: boolean,
		by: RunningRecording["by"] = "controlPanel",
		noteId: number | null = null,
	) => {
		// A dictation is also made known to the window manager, whereas a conversation is told to
		// the engine once it is registered. Ending without having begun is allowed and stands for
		// a recording that failed to start.
		if (by === "overlay") windowManager.setDictationActive(isOn);
		const about = { noteId, by, isConversation: by === "controlPanel" };
		if (isOn) {
			runningRecordings.begin(pages[by], about, () => {});
			if (about.isConversation) engine.onConversationBegin(noteId);
		} else engine.onRecordingEnd(by, runningRecordings.end(pages[by]), true);
	};
	/** As the calendar tells it. */
	const begin = async (event: CalendarEvent, mode: CalendarCaptureMode) => {
		// The mark is stored as well as announced, since a meeting that had to wait loses its turn
		// if the mark is gone by then.
		store.setCaptureMode("event", event.id, mode);
		if (mode === "auto") await engine.autoStartCalendarMeeting(event);
		else engine.promptForCalendarMeeting(event);
	};
	// The asynchronous variant also lets promises settle between timers, so pass(0) finishes
	// pending work without moving the clock.
	const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);
	const notes = () => query<{ id: number; title: string }>("SELECT * FROM notes ORDER BY id");
	return {
		engine,
		windowManager,
		runningRecordings,
		shell,
		store,
		calendar,
		stopped,
		dismiss,
		errorBox,
		call,
		endCall: (app: string) => listener?.onCallEnded(app),
		addEvent,
		notes,
		offer: () => windowManager.getPendingNotificationData(),
		/** The meeting whose recording the control panel was asked for. */
		asked: () => windowManager.consumePendingMeetingNoteNavigation()?.event.id,
		record,
		begin,
		pass,
	};
}

test("a call is offered by its name, and recorded by the overlay into a note of its own", async () => {
	const { windowManager, engine, call, offer, notes } = desk;
	// The overlay has to exist before the call is accepted, because its page is where the order to
	// record arrives.
	await windowManager.createMainWindow();
	call("zoom", "Zoom");
	expect(offer()).toMatchObject({ detectionId: "call:zoom", title: "Zoom call started" });
	await engine.handleNotificationResponse("call:zoom", "start");
	const [note] = notes();
	expect(note?.title).toMatch(/^Zoom call — /);
	const overlay = windowManager.mainWindow as FakeWindow;
	expect(overlay.page.sentOn("start-dictation")).toEqual([note?.id]);
	expect([offer(), windowManager.controlPanelWindow]).toEqual([null, null]);
});

test("an accepted call that can't be recorded says why", async () => {
	const { windowManager, engine, call, errorBox } = desk;
	await windowManager.createMainWindow();
	await windowManager.setHotkeyListeningMode(true);
	call("chrome");
	await engine.handleNotificationResponse("call:chrome", "start");
	// The second argument of the error box is its text; the first is the title.
	expect(errorBox.mock.calls[0]?.[1]).toContain("hotkey");
});

test("calls that begin during a recording wait for its end, and only the first is offered", () => {
	const { call, record, offer, endCall } = desk;
	record(true);
	record(true, "overlay");
	call("whatsapp");
	call("zoom");
	call("slack");
	// Whatsapp was first in the queue. With its call over, zoom moves up and is the one offered at
	// the end.
	endCall("whatsapp");
	record(false, "overlay"); // a short one during the call
	// The conversation is still running, so the end of the dictation sets off no offer, however
	// long one waits.
	vi.advanceTimersByTime(MINUTE);
	expect(offer()).toBeNull();
	record(false);
	// The offer comes exactly 2.5 seconds after the last recording has ended: not at 2,499 ms, but
	// one millisecond later.
	vi.advanceTimersByTime(2499);
	expect(offer()).toBeNull();
	vi.advanceTimersByTime(1);
	expect(offer()?.key).toBe("zoom");
	endCall("zoom");
	vi.advanceTimersByTime(MINUTE);
	// Slack doesn't move up either: of the calls that waited, one is offered and the rest are
	// dropped.
	expect(offer()).toBeNull(); // its notice went with the call
});

test("a call that has waited isn't offered while the recording of a meeting begins", async () => {
	const { call, record, offer, addEvent, begin, pass, asked } = desk;
	record(true);
	call("zoom");
	record(false);
	// Falls into the 2.5 seconds in which zoom would still be waiting for its offer. The meeting
	// wins and the call isn't offered afterwards.
	await begin(addEvent("budget", -MINUTE), "auto");
	await pass(MINUTE / 2);
	expect([asked(), offer()]).toEqual(["budget", null]);
});

test("the call of a recorded meeting isn't offered after it, also when another meeting's note was opened", async () => {
	const { engine, call, record, offer, addEvent } = desk;
	await engine.joinCalendarMeeting(addEvent("budget", -MINUTE).id);
	record(true);
	// Joining a second meeting changes what the control panel is asked to show, but the running
	// recording still belongs to the first, so the call counts as part of it.
	await engine.joinCalendarMeeting(addEvent("next", MINUTE).id);
	call("zoom");
	record(false);
	vi.advanceTimersByTime(MINUTE);
	expect(offer()).toBeNull();
});

test("a notice that nobody answers counts as a no, also for the others", async () => {
	const { call, offer, dismiss, engine } = desk;
	call("zoom");
	call("slack");
	// By then the notice has run out. Slack, which came while zoom was on display, isn't offered
	// after it, and the detector hears one refusal for both.
	await vi.advanceTimersByTimeAsync(32_000);
	expect([offer(), dismiss.mock.calls.length]).toEqual([null, 1]);
	// The detector's dismiss is a mock here, so nothing holds back the next call. In the
	// application the time of that refusal would be weighed first.
	call("zoom"); // the next one
	expect(offer()?.key).toBe("zoom");
	await engine.handleNotificationResponse("call:zoom", "dismiss");
	expect([offer(), dismiss.mock.calls.length]).toEqual([null, 2]);
});

// The limit lies between the two cases: at four minutes the notice takes the meeting's title, at
// six it is named after the application.
test.each([
	["four minutes ahead is this call", 4, "Budget"],
	["six minutes ahead is another one", 6, "zoom call started"],
])("a planned meeting %s", (_case, minutes, title) => {
	desk.addEvent("a", minutes * MINUTE);
	desk.call("zoom");
	expect(desk.offer()?.title).toBe(title);
});

test("notices that are switched off keep nothing from being offered later", () => {
	const { windowManager, call, offer, calendar, addEvent } = desk;
	windowManager.notificationPrefs.notifyMeetingDetection = false;
	// Nothing is remembered of a call that was held back, neither by the switch nor by the active
	// meeting. That is why the same application can still be offered at the end.
	call("zoom");
	expect(offer()).toBeNull();
	windowManager.notificationPrefs.notifyMeetingDetection = true;
	calendar.activeMeeting = addEvent("a", -MINUTE);
	call("zoom"); // the calendar has asked already
	expect(offer()).toBeNull();
	calendar.activeMeeting = null;
	call("zoom");
	expect(offer()).not.toBeNull();
});

test("a planned meeting has one note with its people, however often it is recorded", async () => {
	const { engine, windowManager, addEvent, offer, notes, store } = desk;
	const people = JSON.stringify([{ email: "ada@example.org" }]);
	const event = addEvent("a", 0, { attendees: people });
	engine.promptForCalendarMeeting(event);
	expect(offer()?.title).toBe("Budget");
	await engine.handleNotificationResponse("calendar:a", "start");
	const [note] = notes();
	expect(store.getNote(note!.id)).toMatchObject({ calendar_event_id: "a", participants: people });
	expect(windowManager.consumePendingMeetingNoteNavigation()).toMatchObject({
		noteId: note!.id,
		folderId: store.getMeetingsFolder()?.id,
		trigger: "calendar-join",
	});
	// The question is put again, then answered by joining directly. The join clears the notice and
	// finds the note by its meeting instead of making another.
	engine.promptForCalendarMeeting(event); // after a restart
	expect(await engine.joinCalendarMeeting("a")).toEqual({ success: true });
	expect([offer(), notes().length]).toEqual([null, 1]);
	expect(await engine.joinCalendarMeeting("gone")).toMatchObject({ success: false });
});

test("what the user has marked begins as soon as a dictation has ended", async () => {
	const { addEvent, begin, record, pass, asked, offer } = desk;
	record(true, "overlay");
	await begin(addEvent("to record", 0), "auto");
	await begin(addEvent("to ask for", 0), "prompt");
	// Both meetings are five minutes old by now and still wait, as a dictation holds back
	// recordings and questions alike.
	await pass(5 * MINUTE);
	expect([asked(), offer()]).toEqual([undefined, null]);
	record(false, "overlay");
	await pass(2500);
	// The one marked for recording goes first. The other has to wait until that recording is over
	// too, although its question was due at the same time.
	expect([asked(), offer()]).toEqual(["to record", null]);
	record(true);
	await pass(5 * MINUTE);
	record(false);
	await pass(2500);
	expect([asked(), offer()?.key]).toEqual([undefined, "to ask for"]);
});

test.each(["auto", "prompt"] as const)(
	"whoever goes from one planned meeting into the next is asked at once, and after the stop (%s)",
	async (mode) => {
		const { engine, addEvent, begin, record, pass, asked, offer, notes, windowManager } = desk;
		// Stopping for real would go through the page, which then reports the end. The mock
		// reports it at once, so that the engine goes on as after a real stop.
		const stop = vi.spyOn(desk.runningRecordings, "stop").mockImplementation(() => record(false));
		await engine.joinCalendarMeeting(addEvent("before", -30 * MINUTE).id);
		expect(asked()).toBe("before");
		// The note's id ties the recording to the meeting "before"; without it the engine couldn't
		// tell whose recording this is.
		record(true, "controlPanel", notes()[0]!.id);
		await begin(addEvent("next", 0), mode);
		expect(offer()?.key).toBe("next");
		await pass(MINUTE); // who is on the way from call to call doesn't see it
		// The notice has run out unanswered, but nothing was begun over the running recording
		// either. The question comes back after the stop.
		expect([offer(), asked()]).toEqual([null, undefined]);
		record(false);
		await pass(2500);
		// The first meeting was certainly recorded. The next one began during that recording and
		// wasn't answered, so it is reported as perhaps recorded.
		expect([asked(), offer()?.key, desk.stopped]).toEqual([undefined, "next", ["before", "next?"]]);
		windowManager.dismissMeetingNotification();

		record(true, "controlPanel", notes()[0]!.id);
		await begin(addEvent("third", 0), mode);
		// A yes during a recording ends that recording first and then asks for the new one.
		// "third" therefore never counts as stopped along with the old one.
		await engine.handleNotificationResponse("calendar:third", "start");
		await pass(0);
		expect([stop.mock.calls.length, asked()]).toEqual([1, "third"]);
		expect(desk.stopped).not.toContain("third");
	},
);

// Three meetings claim the same moment, but one recording can run. The first gets it; the others
// become questions, one after the other, each 2.5 seconds after the event that made room for it.
test("of meetings that are marked for it and begin together the others are offered once each as soon as the first is recorded", async () => {
	const { engine, addEvent, begin, record, pass, offer, notes } = desk;
	for (const id of ["a", "b", "c"]) await begin(addEvent(id, 0), "auto");
	expect(offer()).toBeNull(); // nobody could stop the first one yet
	const [note] = notes();
	record(true, "controlPanel", note!.id);
	await begin(desk.store.getCalendarEventById("a")!, "auto"); // marked once more
	await pass(2500);
	expect(offer()?.key).toBe("b");
	await engine.handleNotificationResponse("calendar:b", "dismiss");
	await pass(2500);
	expect(offer()?.key).toBe("c");
	await pass(MINUTE);
	expect(offer()).toBeNull();
	record(false);
	// Recording into the same note again must not bring back b, which was declined, or c, whose
	// notice ran out.
	record(true, "controlPanel", note!.id); // after a break
	await pass(MINUTE);
	expect(offer()).toBeNull();
});

test("the question about a meeting goes once its note is recorded into: a late yes would end that", async () => {
	const { engine, addEvent, begin, record, pass, offer, notes, runningRecordings } = desk;
	await engine.joinCalendarMeeting(addEvent("a", 0).id);
	// The meeting was joined but nothing was ever recorded, so it is asked about again.
	await begin(desk.store.getCalendarEventById("a")!, "prompt"); // after a crash
	await pass(MINUTE);
	expect(offer()?.key).toBe("a");
	const stop = vi.spyOn(runningRecordings, "stop");
	// The recording goes into the note the question is about, which settles it. The yes that
	// follows finds no question and must leave the recording alone.
	record(true, "controlPanel", notes()[0]!.id);
	await engine.handleNotificationResponse("calendar:a", "start");
	expect([offer(), stop.mock.calls.length]).toEqual([null, 0]);
});

test("whoever quits has stopped the recording of a meeting, and perhaps of one that began meanwhile", async () => {
	const { engine, addEvent, begin, record, notes } = desk;
	await engine.joinCalendarMeeting(addEvent("a", 0).id);
	record(true, "controlPanel", notes()[0]!.id);
	await begin(addEvent("b", 0), "auto");
	// Quitting reports like a normal stop: a was recorded into its own note, while b only began
	// during that time.
	engine.stop();
	expect(desk.stopped).toEqual(["a", "b?"]);
});

test("a meeting that began during a conversation of the user's own is only offered after it", async () => {
	const { store, addEvent, begin, record, pass, asked, offer } = desk;
	// This note belongs to no planned meeting. The engine can't know whether the conversation was
	// already the meeting, so it asks although the mark was for recording without a question.
	record(true, "controlPanel", store.saveNote("Early in the call", "").note.id);
	await begin(addEvent("a", 0), "auto");
	record(false);
	record(true, "overlay"); // a sentence changes nothing
	record(false, "overlay");
	await pass(2500);
	expect([asked(), offer()?.key, desk.stopped]).toEqual([undefined, "a", ["a?"]]);
});

// The changes are functions because the table is built before any desk exists; they look at desk
// when the test runs.
test.each<[string, (event: CalendarEvent) => unknown]>([
	["is over", () => desk.pass(30 * MINUTE)],
	["was cancelled", ({ id }) => desk.store.removeCalendarEvents("work", [id])],
	["isn't marked any more", ({ id }) => desk.store.clearCaptureMode("event", id)],
])("a meeting that has waited doesn't begin when it %s", async (_case, change) => {
	const { addEvent, begin, record, pass, asked, offer } = desk;
	record(true);
	const event = addEvent("a", 0);
	await begin(event, "auto");
	await change(event);
	record(false);
	// Whether the meeting still qualifies is judged when its turn comes, not when it began to
	// wait. The first case lets exactly its 30 minutes go by.
	await pass(MINUTE);
	expect([asked(), offer()]).toEqual([undefined, null]);
});

test("a meeting that is recorded already when it begins isn't recorded again after that", async () => {
	const { engine, addEvent, begin, record, pass, asked, notes } = desk;
	const early = addEvent("a", MINUTE);
	await engine.joinCalendarMeeting("a");
	expect(asked()).toBe("a");
	record(true, "controlPanel", notes()[0]!.id);
	await pass(MINUTE);
	// The meeting's own start arrives while its note is being recorded into, and counts as done.
	await begin(early, "auto");
	await pass(10 * MINUTE);
	record(false);
	await pass(MINUTE);
	// Twelve minutes have gone by and the meeting runs until minute 31, so it isn't its end that
	// prevents a second recording. It is reported as certain, without a question mark.
	expect([asked(), desk.stopped]).toEqual([undefined, ["a"]]);
});

test("of two meetings at the same time the second is offered when the first has its answer", async () => {
	const { engine, addEvent, begin, record, pass, offer } = desk;
	for (const id of ["a", "b", "c"]) await begin(addEvent(id, 0), "prompt");
	record(true, "overlay"); // a question that stands there isn't replaced after a dictation
	record(false, "overlay");
	await pass(2500);
	expect(offer()?.key).toBe("a");
	await engine.handleNotificationResponse("calendar:a", "dismiss");
	expect(offer()).toBeNull(); // the click may have been a double one
	// The same 2.5 seconds as after a recording separate two questions, so that a second click
	// can't answer the next one.
	await pass(2500);
	expect(offer()?.key).toBe("b");
	// Long enough for b to run out unanswered and for the pause after it, which brings up c.
	await pass(35_000);
	expect(offer()?.key).toBe("c");
});

test("a call that begins while a meeting is recorded is that meeting", async () => {
	const { addEvent, begin, call, record, pass, offer } = desk;
	await begin(addEvent("a", 0), "auto");
	// Between the request and the open microphone no recording is registered yet, but the call is
	// already taken for the meeting.
	call("zoom"); // before the microphone is open
	record(true);
	call("teams");
	record(false);
	await pass(MINUTE);
	expect(offer()).toBeNull();
	// With the meeting over, a new call is again offered at once.
	call("slack");
	expect(offer()?.key).toBe("slack");
});

test("a call that is accepted during a dictation is recorded after it", async () => {
	const { windowManager, engine, call, record, pass } = desk;
	await windowManager.createMainWindow();
	call("zoom");
	record(true, "overlay");
	await engine.handleNotificationResponse("call:zoom", "start");
	const { page } = windowManager.mainWindow as FakeWindow;
	// The yes is kept while the dictation runs and carried out 2.5 seconds after its end.
	expect(page.sentOn("start-dictation")).toEqual([]);
	record(false, "overlay");
	await pass(2500);
	expect(page.sentOn("start-dictation")).toHaveLength(1);
});

test("a meeting whose recording can't start keeps nothing else from being offered", async () => {
	const { addEvent, begin, call, record, pass, offer } = desk;
	await begin(addEvent("a", -MINUTE), "auto");
	// The end of a recording that never began tells the engine that the attempt failed, and frees
	// it for zoom.
	record(false); // that is how a window tells
	call("zoom");
	await pass(2500);
	expect(offer()?.key).toBe("zoom");
	await begin(addEvent("b", -MINUTE), "auto");
	// Here no window reports anything. After a minute the engine no longer counts the meeting as
	// beginning, so slack is offered.
	await pass(MINUTE); // this one says nothing
	call("slack");
	expect(offer()?.key).toBe("slack");
});

test("while a required update is missing, no meeting is recorded or offered", async () => {
	const { windowManager, engine, addEvent, begin, asked, offer, errorBox } = desk;
	windowManager.setForceUpdateLock(true);
	await begin(addEvent("a", 0), "auto");
	await begin(addEvent("b", 0), "prompt");
	// What the calendar sets off is dropped without a word. Joining by hand, further down, does
	// show an error, since the user is waiting for something to happen.
	expect([asked(), offer(), errorBox.mock.calls]).toEqual([undefined, null, []]);
	await engine.joinCalendarMeeting("b");
	expect([asked(), errorBox.mock.calls.length]).toEqual([undefined, 1]);
});

test("the hotkey joins what is under way, else begins a meeting without a name", async () => {
	const { engine, windowManager, addEvent, notes } = desk;
	await engine.startManualMeeting();
	// The event began a minute ago, so the second press finds it under way and makes its note,
	// where the first found nothing.
	addEvent("a", -MINUTE);
	await engine.startManualMeeting();
	// Titles end in a dash and a changing part, which is cut off before comparing.
	expect(notes().map(({ title }) => title.replace(/ — .*/, ""))).toEqual(["Untitled Note", "Budget"]);
	expect(windowManager.consumePendingMeetingNoteNavigation()).toMatchObject({ trigger: "hotkey" });
});
