/*
 * Checks when MeetingTimers begins and ends meetings, with a fake clock and rows in a test store.
 * `openTimers` builds the timers around recorders for what windows are told, which links are
 * opened and what the prompt handler gets. The tests add or change rows, call
 * `scheduleNextMeeting` where the application would, and move the clock. A restart is played by
 * new timers on the same store: what they held in memory is gone, while marks and the lists of
 * stopped meetings remain.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { openTestStore } from "#testing/openTestStore.ts";
import { MeetingTimers } from "./meetingTimers.ts";

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
/** An hour before clocks in Berlin go from 2 to 3. */
const START = Date.parse("2026-03-29T00:00:00Z");
// Date.now() follows the fake clock as well, so each test begins at START.
beforeEach(() => void vi.useFakeTimers({ now: START }));
afterEach(() => void vi.useRealTimers());

/**
 * Passing the store of an earlier call plays a restart; otherwise each call opens its own.
 */
function openTimers(prefs = {}, { store } = openTestStore()) {
	const told: string[] = [];
	const opened: string[] = [];
	const timers = new MeetingTimers({
		databaseManager: store,
		windowManager: {
			notificationPrefs: { notificationsEnabled: true, notifyCalendarReminders: true, ...prefs } as never,
		},
		broadcastToWindows: (channel, ...value) => {
			// Gives lines such as "starting talk auto". The message for an end carries no mode, so
			// trimming leaves "ended talk".
			const { event, captureMode = "" } = value[0] as { event: { id: string }; captureMode?: string };
			told.push([channel.replace("gcal-meeting-", ""), event.id, captureMode].join(" ").trim());
		},
		openExternal: async (url) => void opened.push(url),
	});
	const prompted = vi.fn<(id: string, mode: string) => void>();
	timers.setMeetingPromptHandler((event, mode) => prompted(event.id, mode));
	// A string is stored as it stands, so that offsets and bare dates reach the timers; a number
	// becomes UTC. Adding an id again is how the tests move or prolong a meeting.
	const add = (id: string, start_time: string | number, minutes = 30, more: object = {}) => {
		const start = new Date(start_time);
		// The blanks around the link are deliberate: the tests expect the opened address without
		// them.
		const row = {
			id,
			calendar_id: "work",
			start_time: typeof start_time === "string" ? start_time : start.toISOString(),
			end_time: new Date(start.getTime() + minutes * MINUTE).toISOString(),
			hangout_link: ` https://meet.example/${id} `,
			...more,
		};
		store.upsertCalendarEvents([row]);
	};
	return { timers, store, told, opened, prompted, add };
}
const declined = {
	attendees: JSON.stringify([{ email: "a@example.com", self: true, responseStatus: "declined" }]),
};

// Each row holds the marks, the preferences, further event fields, the mode that windows are told,
// and whether the call is opened and the handler asked. Reminders that are switched off hold back
// "prompt" but not "auto", and windows hear of the start in either case.
test.each([
	["no mark", {}, {}, {}, "silent", false],
	["asked for", { event: "prompt" }, {}, {}, "prompt", true],
	[
		"asked for without reminders",
		{ event: "prompt" },
		{ notifyCalendarReminders: false },
		{},
		"prompt",
		false,
	],
	["recorded without notices", { series: "auto" }, { notificationsEnabled: false }, {}, "auto", true],
	["one of a series left out", { series: "auto", event: "silent" }, {}, {}, "silent", false],
	["a damaged mark", { series: "prompt", event: "always" }, {}, {}, "prompt", true],
	["declined", { series: "auto" }, {}, declined, "silent", false],
	["declined, but marked itself", { event: "auto" }, {}, declined, "auto", true],
])("a meeting starts: %s", (_case, marks, prefs, more, mode, acts) => {
	const { timers, store, told, opened, prompted, add } = openTimers(prefs);
	// A mark for the event is stored under its own id, one for the series under its
	// `recurring_event_id`.
	for (const [scope, mark] of Object.entries(marks))
		store.setCaptureMode(scope as "event", scope === "event" ? "talk" : "weekly", mark as "auto");
	add("talk", START + 5 * MINUTE, 30, { recurring_event_id: "weekly", ...more });
	timers.scheduleNextMeeting();
	// Stops one millisecond short, to show that the meeting starts neither early nor late.
	vi.advanceTimersByTime(5 * MINUTE - 1);
	expect(told).toEqual([]);
	vi.advanceTimersByTime(1);
	expect(told).toEqual([`starting talk ${mode}`]);
	expect(opened).toEqual(acts ? ["https://meet.example/talk"] : []);
	expect(prompted.mock.calls).toEqual(acts ? [["talk", mode]] : []);
	vi.advanceTimersByTime(30 * MINUTE);
	expect(told.slice(1)).toEqual(["ended talk"]);
});

test("a meeting that is marked while it runs does at once what it would have done at its start", () => {
	const { timers, store, prompted, add } = openTimers();
	add("talk", START);
	add("later", START + HOUR);
	timers.scheduleNextMeeting();
	for (const id of ["talk", "later"]) {
		store.setCaptureMode("event", id, "auto");
		timers.onMeetingMarked(id);
	}
	// Both were marked, but "later" is still an hour away, so its mark has to wait for its start.
	expect(prompted.mock.calls).toEqual([["talk", "auto"]]);
	vi.advanceTimersByTime(2 * HOUR);
	expect(prompted.mock.calls.slice(1)).toEqual([["later", "auto"]]);
});

test("a meeting whose recording was stopped isn't recorded again after a restart, unless it is marked anew or moved", () => {
	const first = openTimers();
	const { store, add } = first;
	store.setCaptureMode("event", "talk", "auto");
	add("talk", START);
	const begunAfterRestart = () => {
		const { timers, prompted, opened } = openTimers({}, { store } as ReturnType<typeof openTestStore>);
		timers.scheduleNextMeeting();
		// Two when the meeting begins by itself, one for the handler and one for the link, and
		// zero when it was stopped. `isRecordedByItself` has to agree with what really happened.
		const count = prompted.mock.calls.length + opened.length;
		expect(timers.isRecordedByItself("talk")).toBe(count > 0);
		return { timers, count };
	};
	expect(begunAfterRestart().count).toBe(2); // as after a crash
	first.timers.onRecordingStopped("talk");
	const { timers, count } = begunAfterRestart();
	expect(count).toBe(0);
	timers.onMeetingMarked("talk");
	expect(begunAfterRestart().count).toBe(2);
	timers.onRecordingStopped("talk");
	// The list of stopped meetings holds id and start together. With the start at 23:59 instead of
	// 00:00 the entry no longer matches, and the meeting counts as a new one.
	add("talk", START - MINUTE);
	expect(begunAfterRestart().count).toBe(2);
});

test("a meeting that was perhaps recorded with another one is only offered after a restart, until it has its answer", () => {
	const { timers, store, add } = openTimers();
	store.setCaptureMode("event", "talk", "auto");
	add("talk", START);
	const afterRestart = () => {
		const next = openTimers({}, { store } as ReturnType<typeof openTestStore>);
		next.timers.scheduleNextMeeting();
		// Links are in the same list, so the single entry expected below also proves that the call
		// wasn't opened again.
		return [...next.prompted.mock.calls, ...next.opened];
	};
	timers.onRecordingStopped("talk", true);
	expect(afterRestart()).toEqual([["talk", "prompt"]]);
	expect(timers.isRecordedByItself("talk")).toBe(false);
	// Without the flag the meeting changes from the list of perhaps recorded ones to that of
	// stopped ones, and the next start does nothing.
	timers.onRecordingStopped("talk");
	expect(afterRestart()).toEqual([]);
});

test("whoever marks a running meeting differently isn't sent into its call again", () => {
	const { timers, store, opened, prompted, add } = openTimers();
	add("talk", START);
	timers.scheduleNextMeeting();
	for (const mode of ["prompt", "auto"] as const) {
		store.setCaptureMode("event", "talk", mode);
		timers.onMeetingMarked("talk");
	}
	// Marking makes the meeting begin anew, so the handler is asked twice, but the opened call is
	// remembered by id and start.
	expect(prompted.mock.calls.map(([, mode]) => mode)).toEqual(["prompt", "auto"]);
	expect(opened).toEqual(["https://meet.example/talk"]);
});

test("meetings start in the order of their moments, whatever their time zones, through the change to summer time", () => {
	const { timers, told, add } = openTimers();
	// This is 02:00 UTC and the next one 01:00 UTC, so comparing the strings would put them in the
	// wrong order. The all-day and the tentative meeting must not show up at all.
	add("two hours", "2026-03-28T22:00:00-04:00", 200);
	add("one hour", "2026-03-29T03:00:00+02:00");
	add("day", "2026-03-29", 1440, { is_all_day: 1 });
	add("perhaps", START + MINUTE, 30, { status: "tentative" });
	timers.scheduleNextMeeting();
	vi.advanceTimersByTime(HOUR);
	expect(told).toEqual(["starting one hour silent"]);
	vi.advanceTimersByTime(HOUR);
	expect(told.slice(1)).toEqual(["ended one hour", "starting two hours silent"]);
	expect(timers.getActiveMeetingState()).toMatchObject({
		activeMeeting: { id: "two hours" },
		activeEvents: [{ id: "two hours" }],
	});
});

test("a meeting that was cancelled or moved doesn't start at its old time", () => {
	const { timers, store, told, add } = openTimers();
	add("gone", START + MINUTE);
	add("moved", START + 2 * MINUTE);
	timers.scheduleNextMeeting();
	// The timers aren't told of either change. The one set for "gone" still fires, finds no such
	// meeting in the store and schedules anew.
	store.removeCalendarEvents("work", ["gone"]);
	add("moved", START + HOUR);
	vi.advanceTimersByTime(HOUR - 1);
	expect(told).toEqual([]);
	vi.advanceTimersByTime(1);
	expect(told).toEqual(["starting moved silent"]);
});

test("a meeting that lasts for weeks ends when it ends", () => {
	const { timers, told, add } = openTimers();
	// Forty days are more than setTimeout can hold, about 24.8 days; a single timer would fire at
	// once and end the meeting right after its start.
	add("fair", START - MINUTE, 40 * 1440);
	timers.scheduleNextMeeting();
	vi.advanceTimersByTime(39 * 24 * HOUR);
	expect(told).toEqual(["starting fair silent"]);
	vi.advanceTimersByTime(24 * HOUR);
	expect(told).toEqual(["starting fair silent", "ended fair"]);
});

test("after a sleep, the meeting that ended meanwhile is over and the running one starts", () => {
	const { timers, told, add } = openTimers();
	add("before", START - MINUTE);
	add("during", START + HOUR, 120);
	timers.scheduleNextMeeting();
	vi.setSystemTime(START + 2 * HOUR); // timers stand still
	// By now it is 02:00: "before" ended at 00:29 and "during" has run since 01:00. One call has
	// to catch up on both, the end first.
	timers.scheduleNextMeeting();
	expect(told).toEqual(["starting before silent", "ended before", "starting during silent"]);
});

test("a meeting that began by a clock that was ahead begins when it is time, also if that recording was stopped", () => {
	const { timers, store, prompted, opened, add } = openTimers();
	store.setCaptureMode("event", "talk", "auto");
	add("talk", START + 2 * MINUTE);
	vi.setSystemTime(START + 10 * MINUTE);
	timers.scheduleNextMeeting();
	timers.onRecordingStopped("talk");
	vi.setSystemTime(START);
	// The start is two minutes ahead again, far beyond the tolerated ten seconds, so the earlier
	// start, the opened call and the noted stop are all forgotten.
	timers.scheduleNextMeeting(); // as soon as the clock is put right
	vi.advanceTimersByTime(2 * MINUTE - 1);
	expect([prompted.mock.calls.length, opened.length]).toEqual([1, 1]);
	vi.advanceTimersByTime(1);
	expect([prompted.mock.calls.length, opened.length]).toEqual([2, 2]);
});

test("a clock that is ahead for a moment doesn't begin a stopped recording again", () => {
	const { timers, store, prompted, add } = openTimers();
	for (const [id, start] of [
		["talk", START - MINUTE],
		["later", START + 2 * HOUR],
	] as const) {
		store.setCaptureMode("event", id, "auto");
		add(id, start);
	}
	timers.onRecordingStopped("talk");
	vi.setSystemTime(START + 2 * HOUR);
	// By this clock "talk" is long over, yet its entry must survive the rewriting of the list.
	// Once the clock is back, "later" lies ahead and loses its entry, while "talk" keeps its own.
	timers.onRecordingStopped("later");
	vi.setSystemTime(START);
	timers.scheduleNextMeeting();
	expect(prompted.mock.calls).toEqual([]);
	vi.advanceTimersByTime(2 * HOUR);
	expect(prompted.mock.calls).toEqual([["later", "auto"]]);
});

// The last column lists what windows are told after the first start.
test.each([
	["prolonged", START - MINUTE, 180, ["ended talk"]],
	["moved to the afternoon", START + 6 * HOUR, 60, ["ended talk", "starting talk silent", "ended talk"]],
	["said to have begun earlier", START - HOUR, 120, ["ended talk"]],
])(
	"a meeting that is %s while it runs begins no second time before its new moment",
	(_case, start, minutes, later) => {
		const { timers, told, add } = openTimers();
		add("talk", START - MINUTE, 60);
		timers.scheduleNextMeeting();
		add("talk", start, minutes);
		// The meeting counts as begun at START. A new start at or before that moment keeps it
		// running; one six hours later ends it now and lets it begin again then.
		timers.scheduleNextMeeting(); // as after each reading
		const ends = start + minutes * MINUTE;
		// One millisecond before the new end, everything but the last message must have come. The
		// hour after that shows that nothing follows it.
		vi.advanceTimersByTime(ends - START - 1);
		expect(told).toEqual(["starting talk silent", ...later.slice(0, -1)]);
		vi.advanceTimersByTime(HOUR);
		expect(told.slice(1)).toEqual(later);
	},
);
