import { expect, test } from "vitest";
import { GoogleCalendarManager } from "#helpers/integrations/googleCalendarManager.ts";
import { openTestStore } from "#testing/openTestStore.ts";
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
	expect(await handlers.gcalStartOAuth()).toMatchObject({ error: expect.stringContaining("not configured") });
	expect(handlers.gcalGetConnectionStatus()).toEqual({ connected: false, accounts: [], email: null });
	expect(await handlers.gcalSetPrimaryOnly(false)).toEqual({ success: true });

	const email = "ann@example.com";
	store.saveGoogleTokens({ google_email: email, access_token: "a", expires_at: 0, scope: "calendar" });
	store.saveGoogleCalendars([{ id: "team", summary: "Team" }], email);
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

	store.saveGoogleTokens({
		google_email: "bob@example.com",
		access_token: "b",
		expires_at: 0,
		scope: "calendar",
	});
	expect(await handlers.gcalDisconnect("bob@example.com")).toEqual({ success: true });
	expect(handlers.gcalGetConnectionStatus()).toMatchObject({ accounts: [{ email }] });
	expect(await handlers.gcalDisconnect(7 as never)).toEqual({ success: true });
	expect(handlers.gcalGetAllEvents().events).toEqual([]);

	store.db?.close();
	expect(await handlers.gcalDisconnect("")).toMatchObject({ success: false });
	expect(handlers.gcalGetAllEvents()).toEqual({ success: false, events: [] });
	expect(handlers.gcalGetEvent("talk")).toEqual({ success: false, event: null });
	expect(handlers.gcalGetConnectionStatus()).toEqual({ connected: false, email: null });
});
