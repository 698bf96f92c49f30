import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { openTestStore, tokensInMemory } from "#testing/openTestStore.ts";
import { startGoogle } from "#testing/standInGoogle.ts";
import { GoogleCalendarManager } from "./googleCalendarManager.ts";

const MINUTE = 60_000;
const DAY = 1440 * MINUTE;
const START = Date.parse("2026-03-02T08:00:00Z");
const ANN = "ann@example.com";

let google: Awaited<ReturnType<typeof startGoogle>>;
beforeEach(async () => {
	google = await startGoogle();
	google.calendars[ANN] = { primary: true, events: [] };
	// Only these are faked. `setImmediate` stays real, and `until` needs that to let requests and
	// promises finish while the clock stands still.
	vi.useFakeTimers({
		toFake: ["Date", "setTimeout", "clearTimeout", "setInterval", "clearInterval"],
		now: START,
	});
});
afterEach(async () => {
	vi.useRealTimers();
	await google.stop();
});

/** Google answers in real time, whatever the clock says. */
async function until(isSo: () => boolean): Promise<void> {
	// Turns are counted instead of time, because the faked clock would never reach a deadline by
	// itself.
	for (let turn = 0; !isSo(); turn++) {
		if (turn > 100_000) throw new Error("It never came");
		await new Promise(setImmediate);
	}
}
function openManager(accounts = [ANN], provider: "direct" | "supabase" = "direct") {
	const { store, query } = openTestStore({ calendarTokens: tokensInMemory() });
	// The token outlives the longest test, which runs for 29 days, so that it's renewed only where
	// a test brings that about.
	const account = {
		access_token: "access",
		refresh_token: "again",
		expires_at: START + 100 * DAY,
		scope: "s",
	};
	for (const google_email of accounts) store.saveGoogleTokens({ ...account, google_email, provider });
	const told: [channel: string, value: unknown][] = [];
	const manager = new GoogleCalendarManager({
		databaseManager: store,
		windowManager: { notificationPrefs: {} as never },
		// Of the arguments that follow the channel only the first is kept.
		broadcastToWindows: (channel, ...value) => void told.push([channel, value[0]]),
		openExternal: async () => {},
		google: google.addresses,
		env: { GOOGLE_CALENDAR_CLIENT_ID: "client" },
	});
	// Counts messages, which isn't quite the same as readings: `setPrimaryOnly` sends one of its
	// own after its reading. Tests that go on from there take the count afterwards and wait for
	// more than that.
	const passes = () => told.filter(([channel]) => channel === "gcal-events-synced").length;
	/** Starts, and waits for the first reading. */
	const started = async () => {
		manager.start();
		await until(() => passes() === 1);
	};
	return { manager, store, query, told, passes, started };
}
const at = (time: number) => ({ dateTime: new Date(time).toISOString() });
const event = (id: string, start: number, more: object = {}) => ({
	id,
	start: at(start),
	end: at(start + 30 * MINUTE),
	...more,
});
const eventRequests = () => google.asked.filter(({ path }) => path.endsWith("/events"));

test("all pages of a busy calendar arrive, then only changes", async () => {
	for (let index = 0; index < 600; index++) google.change(ANN, event(`e${index}`, START + index * MINUTE));
	google.change(ANN, { id: "day", start: { date: "2026-03-04" }, end: { date: "2026-03-05" } });
	const attendees = [{ email: ANN, self: true, responseStatus: "declined" }, { email: "bob@example.com" }];
	// Replaces the e1 of the loop, so 600 timed meetings and one whole day make 601 events from
	// 602 changes.
	google.change(ANN, event("e1", START + DAY, { attendees, recurringEventId: "series", summary: "Moved" }));
	const { manager, store, started } = openManager();
	await started();
	expect(store.getAllEvents()).toHaveLength(601);
	expect(store.getCalendarEventById("day")).toMatchObject({ is_all_day: 1, start_time: "2026-03-04" });
	const moved = store.getCalendarEventById("e1");
	expect(moved).toMatchObject({ recurring_event_id: "series", attendees_count: 2, status: "confirmed" });
	expect(JSON.parse(moved?.attendees ?? "")).toEqual([
		{ email: ANN, displayName: null, responseStatus: "declined", self: true },
		{ email: "bob@example.com", displayName: null, responseStatus: null, self: false },
	]);
	// 601 events at 250 a page take three requests, the last of which brings 101.
	expect(eventRequests().map(({ values }) => values.get("pageToken"))).toEqual([null, "250", "500"]);

	google.change(ANN, { ...event("e2", START), status: "cancelled" });
	google.change(ANN, event("new", START + DAY));
	google.asked.length = 0;
	// The second call joins the reading of the first, so one request is made. Its sync token is
	// 602, the number of changes before the first reading.
	await Promise.all([manager.syncEvents(), manager.syncEvents()]);
	expect(eventRequests().map(({ values }) => values.toString())).toEqual(["singleEvents=true&syncToken=602"]);
	expect([store.getCalendarEventById("e2"), store.getCalendarEventById("new")?.id]).toEqual([null, "new"]);
});

test("a forgotten sync token costs one whole reading, after which cancelled meetings are gone", async () => {
	for (const id of ["stays", "goes"]) google.change(ANN, event(id, START + DAY));
	const { manager, store, started } = openManager();
	await started();
	// Put into the store directly, and ended before the clock starts. A whole reading doesn't
	// bring it, yet that mustn't count as cancelled.
	store.upsertCalendarEvents([
		{ id: "over", calendar_id: ANN, start_time: "2026-02-27T08:00:00Z", end_time: "2026-02-27T09:00:00Z" },
	]);
	google.change(ANN, { ...event("goes", START), status: "cancelled" });
	google.forgotten = 3;
	google.asked.length = 0;
	await manager.syncEvents();
	// The first request still carries the sync token and has no `timeMin`. Once it's refused, the
	// second one asks for the whole period.
	expect(eventRequests().map(({ values }) => values.has("timeMin"))).toEqual([false, true]);
	expect(store.getAllEvents().map(({ id }) => id)).toEqual(["over", "stays"]);
});

test("after four weeks, across the change to summer time, the weekly meeting is still there", async () => {
	// Wednesdays at 10 in Berlin
	for (let week = 0; week < 9; week++) {
		const isSummer = week >= 4;
		// Ten o'clock in Berlin is 09:00 UTC until 25 March and 08:00 UTC from 1 April, so the
		// last five meetings move back by an hour.
		const start = Date.parse("2026-03-04T09:00:00Z") + week * 7 * DAY - (isSummer ? 60 * MINUTE : 0);
		google.change(ANN, event(`week${week}`, start));
	}
	const { store, passes, started } = openManager();
	await started();
	// The meetings of 4, 11, 18 and 25 March. The fifth starts on 1 April at 08:00, exactly 30
	// days after START, and isn't read yet.
	expect(store.getAllEvents()).toHaveLength(4);
	for (let day = 1; day <= 29; day++) {
		// Setting the clock fires no timer. The two minutes that follow do, so each day gets one
		// reading, as if the computer had been asleep in between.
		vi.setSystemTime(START + day * DAY);
		const before = passes();
		vi.advanceTimersByTime(2 * MINUTE);
		await until(() => passes() > before);
	}
	const coming = store.getCalendarEventsInRange("2026-04-01T00:00:00Z", "2026-04-29T00:00:00Z");
	expect(coming.map(({ start_time }) => start_time.slice(5, 16))).toEqual([
		"04-01T08:00",
		"04-08T08:00",
		"04-15T08:00",
		"04-22T08:00",
	]);
	// The first reading and one for each of the 29 days. Without these whole readings the period
	// would stay where it was on the first day, and the meetings of April would be absent.
	expect(eventRequests().filter(({ values }) => values.has("timeMin"))).toHaveLength(30);
});

test("what has more than 20 pages keeps what came and loses nothing", async () => {
	google.change(ANN, event("first", START + DAY));
	const { manager, store, started } = openManager();
	await started();
	// With the change to "first" these are 5002 changes, and 20 pages of 250 hold 5000. That
	// change is the last one and doesn't come through.
	for (let index = 0; index < 5001; index++) google.change(ANN, event(`e${index}`, START + index * 1000));
	google.change(ANN, event("first", START + 2 * DAY));
	await manager.syncEvents();
	// 5000 new meetings and the old "first", which keeps its former start because an unfinished
	// reading removes nothing.
	expect(store.getAllEvents()).toHaveLength(5001);
	expect(store.getCalendarEventById("first")?.start_time).toBe(at(START + DAY).dateTime);
});

test("a refused token is renewed once; other refusals cost only that calendar", async () => {
	google.calendars["team@example.com"] = { events: [] };
	google.change(ANN, event("mine", START + DAY));
	google.change("team@example.com", event("ours", START + DAY));
	// From here on Google refuses the stored access token, so the first request has to fail, fetch
	// a new token and be repeated.
	google.tokens.clear();
	const { manager, store, passes, started } = openManager();
	await started();
	expect(google.asked.map(({ path }) => path).slice(0, 3)).toEqual([
		"/users/me/calendarList",
		"/token",
		"/users/me/calendarList",
	]);
	// Only the calendar of ANN is refused. Its meeting must stay in the store, as a refusal says
	// nothing about what was cancelled.
	google.refusals[`/calendars/${encodeURIComponent(ANN)}`] = 429;
	await manager.setPrimaryOnly(false);
	expect(store.getAllEvents().map(({ id }) => id)).toEqual(["mine", "ours"]);
	const before = passes();
	vi.advanceTimersByTime(2 * MINUTE); // as often as ever
	await until(() => passes() > before);
	// Now every path is refused, the list of calendars included. The reading has to come to its
	// end all the same, with both meetings kept.
	google.refusals = { "/": 503 };
	manager.start(); // the next day, without a network
	await until(() => passes() > before + 1);
	expect(store.getAllEvents()).toHaveLength(2);
	// Needs no answer from Google: the meetings of calendars that are no longer selected are
	// removed from the store itself.
	await manager.setPrimaryOnly(true);
	expect(store.getAllEvents().map(({ id }) => id)).toEqual(["mine"]);
});

test("a meeting that one calendar loses stays with the other", async () => {
	const BOB = "bob@example.com";
	const { manager, store, started } = openManager([ANN, BOB]);
	google.calendars[BOB] = { primary: true, events: [] };
	const meeting = event("both", START + DAY);
	for (const calendar of [ANN, BOB]) google.change(calendar, meeting);
	await started();
	// Both calendars hold the same event id, but the store shows one row, which names a single
	// calendar as its owner.
	const owner = () => store.getCalendarEventById("both")?.calendar_id;
	expect(owner()).toBe(BOB);
	google.change(ANN, { ...meeting, status: "cancelled" });
	await manager.syncEvents();
	expect(owner()).toBe(BOB);
	// A change that arrives makes its calendar the owner. When ANN then loses the meeting, it has
	// to go back to BOB, although BOB's calendar reports no change.
	google.change(ANN, meeting);
	await manager.syncEvents();
	expect(owner()).toBe(ANN);
	google.change(ANN, { ...meeting, status: "cancelled" });
	await manager.syncEvents();
	expect(owner()).toBe(BOB);
});

test("a meeting that is missing from a whole reading of one calendar stays with the other", async () => {
	const BOB = "bob@example.com";
	const { manager, store, started } = openManager([ANN, BOB]);
	google.calendars[BOB] = { primary: true, events: [] };
	for (const calendar of [ANN, BOB]) google.change(calendar, event("both", START + 3 * DAY));
	await started();
	google.calendars[BOB].events = []; // no change tells of it
	// Zero makes the last whole reading seem long ago, so BOB's next one is whole. Only by that
	// can the missing meeting be noticed.
	store.setAppMeta(`gcal_whole_reading:${BOB}`, 0); // its turn comes before the other one's
	for (let pass = 0; pass < 2; pass++) await manager.syncEvents();
	expect(store.getCalendarEventById("both")?.calendar_id).toBe(ANN);
});

test("a meeting that was cancelled during a sleep doesn't begin; the others wait ten seconds for Google at most", async () => {
	const { manager, told, passes, started } = openManager();
	for (const id of ["cancelled", "stays"]) google.change(ANN, event(id, START + 60 * MINUTE));
	await started();
	const begun = () =>
		told.flatMap(([channel, value]) =>
			channel === "gcal-meeting-starting" ? (value as { event: { id: string } }).event.id : [],
		);
	google.change(ANN, { ...event("cancelled", START), status: "cancelled" });
	// Puts the clock five minutes past the start without firing the timer of the meeting, as a
	// sleep would.
	vi.setSystemTime(START + 65 * MINUTE);
	google.isUnreachable = true; // a network takes some seconds to come back
	const before = passes();
	manager.onWakeFromSleep();
	await until(() => passes() > before);
	expect(begun()).toEqual([]);
	google.isUnreachable = false;
	await until(() => {
		// One millisecond for each turn lets real answers arrive between the steps. A single jump
		// of ten seconds would end the waiting before Google had said that the first meeting is
		// cancelled.
		vi.advanceTimersByTime(1);
		return begun().length > 0;
	});
	expect(begun()).toEqual(["stays"]);

	google.change(ANN, event("late", START + 120 * MINUTE));
	await manager.syncEvents();
	// Requests hang from here on instead of failing, so only the time limit can let the meeting
	// begin.
	google.onRequest = () => new Promise(() => {});
	vi.setSystemTime(START + 125 * MINUTE);
	manager.start();
	vi.advanceTimersByTime(9999);
	expect(begun()).toEqual(["stays"]);
	vi.advanceTimersByTime(1);
	expect(begun()).toEqual(["stays", "late"]);
});

test("an account that is removed while its calendar is read leaves nothing behind", async () => {
	google.change(ANN, event("late", START + DAY));
	const { manager, store, query, told, started } = openManager();
	await started();
	google.forgotten = 1;
	google.asked.length = 0;
	google.onRequest = () => {
		// The first request carries the refused sync token, the second is the whole reading. The
		// account goes while that one is open, so its answer arrives for an account that no longer
		// exists.
		if (eventRequests().length === 2) manager.disconnect(); // the whole reading
	};
	await manager.syncEvents();
	expect([store.getAllEvents(), store.getGoogleCalendars(), store.getGoogleAccounts()]).toEqual([[], [], []]);
	// Keys with an address in them belong to an account, such as the time of its last whole
	// reading, and have to go with it.
	expect(query("SELECT * FROM app_meta WHERE key LIKE '%@%'")).toEqual([]);
	expect(told).toContainEqual(["gcal-connection-changed", { accounts: [] }]);
	google.asked.length = 0;
	vi.advanceTimersByTime(DAY);
	manager.syncOnFocus();
	expect(google.asked).toEqual([]);
});

test("focus starts a reading every half minute at most; a store that fails is asked less and less often", async () => {
	const { manager, store, passes, started } = openManager();
	await started();
	for (const seconds of [0, 10, 31]) {
		vi.setSystemTime(START + 100_000 + seconds * 1000);
		manager.syncOnFocus();
		await manager.syncEvents();
	}
	// One reading from the start and one from each turn: `syncEvents` joins what the focus began
	// at 0 and 31 seconds.
	expect(passes()).toBe(4); // 10 s later only the test itself asked

	// A failure here rejects the whole reading, unlike one of a single calendar, and so lengthens
	// the interval.
	const asked = vi.spyOn(store, "getSelectedCalendars").mockImplementation(() => {
		throw new Error("disk I/O error");
	});
	// Each failure doubles the two minutes. The fifth wait would be 32 and is cut to 30, where it
	// stays.
	for (const minutes of [2, 4, 8, 16, 30, 30]) {
		asked.mockClear();
		vi.advanceTimersByTime(minutes * MINUTE - 1);
		expect(asked).not.toHaveBeenCalled();
		vi.advanceTimersByTime(1);
		expect(asked).toHaveBeenCalledTimes(1);
		await until(() => true);
		// Lets the rejection reach its handler, which sets the longer interval. Moving the clock
		// sooner would still run on the old one.
		await new Promise(setImmediate);
	}
});

test("an account of the hosted sign-in is renewed by a window, or goes", async () => {
	const { manager, store, told } = openManager([]);
	google.tokens.add("hosted").add("fresh");
	google.change(ANN, event("mine", START + DAY));
	// The expiry has passed by a millisecond, so it isn't stored. One hour from now takes its
	// place.
	const tokens = { email: ANN, accessToken: "hosted", refreshToken: null, expiresAt: START - 1 };
	expect(await manager.linkSupabaseGoogleAccount(tokens)).toEqual({ email: ANN });
	expect(store.getGoogleTokens()).toMatchObject({ provider: "supabase", expires_at: START + 60 * MINUTE });
	expect(store.getAllEvents()).toHaveLength(1);

	const isAsked = () => told.at(-1)?.[0] === "gcal-request-supabase-refresh";
	// Four minutes before the hour is over the token already counts as due for renewal.
	vi.setSystemTime(START + 56 * MINUTE);
	const renewed = manager.syncEvents();
	await until(isAsked);
	const [, asked] = told.at(-1) as [string, { requestId: string }];
	// An answer to a request that nobody made must change nothing.
	manager.answerRefresh("unknown", null);
	manager.answerRefresh(asked.requestId, { accessToken: "fresh" });
	await renewed;
	expect(store.getGoogleTokens()).toMatchObject({ access_token: "fresh", provider: "supabase" });

	vi.setSystemTime(START + 3 * 60 * MINUTE);
	const lost = manager.syncEvents();
	await until(isAsked);
	// No window answers this time, so the request runs out. The windows first hear which account
	// is lost, while it's still listed, and then that it's gone.
	vi.advanceTimersByTime(15_000);
	await lost;
	expect(told.filter(([channel]) => channel === "gcal-connection-changed").slice(-2)).toEqual([
		[
			"gcal-connection-changed",
			{ accounts: [{ email: ANN, provider: "supabase" }], needsReconnect: true, email: ANN },
		],
		["gcal-connection-changed", { accounts: [] }],
	]);
});
