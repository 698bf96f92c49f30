import { expect, test } from "vitest";
import { GoogleCalendarManager } from "#helpers/integrations/googleCalendarManager.ts";
import { openTestStore, tokensInMemory } from "#testing/openTestStore.ts";
import { startGoogle } from "#testing/standInGoogle.ts";
import { calendarHandlers } from "./calendarHandlers.ts";

test("accounts and stored calendars are read, and go", async () => {
	const { store } = openTestStore();
	const googleCalendarManager = new GoogleCalendarManager({
		databaseManager: store,
		windowManager: { notificationPrefs: {} as never },
		broadcastToWindows: () => {},
		openExternal: async () => {},
		env: {},
	});
	const handlers = calendarHandlers({ databaseManager: store, googleCalendarManager });
	// The env above has no client id, so the sign-in fails at once with an error and no account
	// appears.
	expect(await handlers.gcalStartOAuth()).toMatchObject({ error: expect.stringContaining("not configured") });
	expect(handlers.gcalGetConnectionStatus()).toEqual({ connected: false, accounts: [], email: null });
	expect(await handlers.gcalSetPrimaryOnly(false)).toEqual({ success: true });

	const email = "ann@example.com";
	store.saveGoogleTokens({ google_email: email, access_token: "a", expires_at: 0, scope: "calendar" });
	store.saveGoogleCalendars([{ id: "team", summary: "Team" }], email);
	// 600,000 ms is ten minutes ahead. A window of 5 minutes misses the talk, while the manager's
	// own window, used when no number is given, finds it.
	const starts = Date.now() + 600_000;
	const [start_time, end_time] = [starts, starts + 1].map((time) => new Date(time).toISOString()) as [
		string,
		string,
	];
	store.upsertCalendarEvents([{ id: "talk", calendar_id: "team", summary: "Talk", start_time, end_time }]);
	expect(handlers.gcalGetConnectionStatus()).toMatchObject({ connected: true, email });
	expect(handlers.gcalGetCalendars()).toMatchObject({ success: true, calendars: [{ id: "team" }] });
	expect(handlers.gcalGetUpcomingEvents(5)).toEqual({ success: true, events: [] });
	expect(handlers.gcalGetUpcomingEvents()).toMatchObject({ events: [{ id: "talk" }] });
	expect(handlers.gcalGetAllEvents()).toMatchObject({ events: [{ calendar_summary: "Team" }] });
	expect(handlers.gcalGetEvent("gone")).toEqual({ success: true, event: null });

	// A second account shows that disconnecting by address takes away that one and leaves the
	// other.
	store.saveGoogleTokens({
		google_email: "bob@example.com",
		access_token: "b",
		expires_at: 0,
		scope: "calendar",
	});
	expect(await handlers.gcalDisconnect("bob@example.com")).toEqual({ success: true });
	expect(handlers.gcalGetConnectionStatus()).toMatchObject({ accounts: [{ email }] });
	// A number is not an address, so the handler passes undefined on. The account that was left
	// goes then, and its events with it.
	expect(await handlers.gcalDisconnect(7 as never)).toEqual({ success: true });
	expect(handlers.gcalGetAllEvents().events).toEqual([]);

	// From here on the reads throw inside the store, and each handler has to answer with its
	// fallback instead.
	store.db?.close();
	expect(await handlers.gcalDisconnect("")).toMatchObject({ success: false });
	expect(handlers.gcalGetAllEvents()).toEqual({ success: false, events: [] });
	expect(handlers.gcalGetEvent("talk")).toEqual({ success: false, event: null });
	// The fallback has no accounts field, unlike the answer for a working store with no accounts.
	expect(handlers.gcalGetConnectionStatus()).toEqual({ connected: false, email: null });
});

test("a sign-in connects the account and brings its meetings", async () => {
	const { store } = openTestStore({ calendarTokens: tokensInMemory() });
	const google = await startGoogle();
	const starts = new Date(Date.now() + 600_000).toISOString();
	// Only the primary calendar counts after a sign-in. The talk in holidays shows up once that
	// calendar is selected below.
	google.calendars.work = { primary: true, events: [] };
	google.calendars.holidays = { events: [] };
	for (const id of ["work", "holidays"])
		google.change(id, { id: `${id} talk`, start: { dateTime: starts }, end: { dateTime: starts } });
	// An id token is three parts joined by dots, with the claims as base64url JSON in the middle.
	// The outer parts are left out here, so the address of the account comes from the claims
	// alone.
	const claims = Buffer.from(JSON.stringify({ email: "ann@example.com" })).toString("base64url");
	google.tokenReply = { access_token: "access", refresh_token: "again", id_token: `.${claims}.` };
	const told: [string, unknown][] = [];
	const googleCalendarManager = new GoogleCalendarManager({
		databaseManager: store,
		windowManager: { notificationPrefs: {} as never },
		// Keeps the channel and the first value sent with it, which is all that is compared below.
		broadcastToWindows: (channel, ...value) => void told.push([channel, value[0]]),
		// Plays the browser: reads the redirect address and the state out of the sign-in address,
		// and calls back with a code and the same state. The fetch is not awaited, so this returns
		// at once, as opening a browser does.
		openExternal: async (url) => {
			const { redirect_uri, state = "" } = Object.fromEntries(new URL(url).searchParams);
			void fetch(`${redirect_uri}?${new URLSearchParams({ code: "code", state }).toString()}`);
		},
		env: { GOOGLE_CALENDAR_CLIENT_ID: "client" },
		google: google.addresses,
	});
	const handlers = calendarHandlers({ databaseManager: store, googleCalendarManager });
	expect(await handlers.gcalStartOAuth()).toEqual({ success: true, email: "ann@example.com" });
	expect(handlers.gcalGetAllEvents().events).toMatchObject([{ id: "work talk", calendar_summary: "work" }]);
	expect(await handlers.gcalSetCalendarSelection("holidays", true)).toEqual({ success: true });
	expect(handlers.gcalGetAllEvents().events).toHaveLength(2);
	const accounts = [{ email: "ann@example.com", provider: "direct" }];
	expect(told).toContainEqual(["gcal-connection-changed", { accounts }]);
	// The manager stops first, while the server it talks to is still there.
	googleCalendarManager.stop();
	await google.stop();
});
