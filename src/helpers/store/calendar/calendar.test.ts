/*
 * Checks the calendar side of the store through its public methods, with direct queries where the
 * stored columns themselves matter. The first tests follow account secrets between memory,
 * encrypted storage and the table; opening a second store on the same file plays the part of a
 * restart. The later ones cover which events a time window returns, what deselecting a calendar
 * removes, and what survives when calendar data is cleared. Each test opens its own store, and
 * small builders supply events relative to the present or at fixed dates.
 */
import { expect, test } from "vitest";
import { noKeyring, openTestStore, temporaryStoreFile, tokensInMemory } from "#testing/openTestStore.ts";

/**
 * It names no provider, so the expected "direct" below is the fallback that saving fills in.
 */
const account = {
	google_email: "a@example.com",
	access_token: "access",
	refresh_token: "refresh",
	expires_at: 1,
	scope: "s",
};
const columns = "SELECT access_token, refresh_token FROM google_calendar_tokens";
const empty = { access_token: "", refresh_token: "" };

test.each([
	["with a keyring", tokensInMemory()],
	["without one, until the application ends", noKeyring],
])("secrets are kept outside the database: %s", (_case, calendarTokens) => {
	const { store, query, lines } = openTestStore({ calendarTokens });
	store.saveGoogleTokens(account);
	// A blank refresh token counts as none given, so "refresh" from the first save has to survive
	// the second.
	store.saveGoogleTokens({ ...account, access_token: "newer", refresh_token: "" });
	expect(store.getGoogleTokens()).toMatchObject({
		access_token: "newer",
		refresh_token: "refresh",
		provider: "direct",
	});
	expect(query(columns)).toEqual([empty]);
	// Without a keyring both saves fail to encrypt, yet one line is logged: the second finds the
	// address already among the unsaved secrets.
	expect(lines).toHaveLength(calendarTokens === noKeyring ? 1 : 0);
	store.removeGoogleAccount(account.google_email);
	expect(store.getGoogleTokensByEmail(account.google_email)).toBeNull();
	// Removal must also forget the held secrets. If "refresh" were still held anywhere, this save
	// without a token would bring it back.
	store.saveGoogleTokens({ ...account, refresh_token: null });
	expect(store.getAllGoogleTokens()).toMatchObject([{ refresh_token: "" }]);
});

test("secrets in the columns of an older file win over encrypted ones and move there", () => {
	const file = temporaryStoreFile();
	const calendarTokens = tokensInMemory();
	const { store, query } = openTestStore({ file, calendarTokens });
	store.saveGoogleTokens({ ...account, access_token: "old" });
	// Writes past the store, as an older release would have left it. The refresh column stays
	// blank, so that token must come from the encrypted secrets while "plain" replaces "old".
	query("UPDATE google_calendar_tokens SET access_token = 'plain'");
	expect(store.getGoogleTokens()).toMatchObject({ access_token: "plain", refresh_token: "refresh" });
	expect(query(columns)).toEqual([empty]);
	expect(calendarTokens.held.get(account.google_email)).toEqual({
		access_token: "plain",
		refresh_token: "refresh",
	});
});

test("without a keyring, a refresh token of an older file is there again at every start", () => {
	const file = temporaryStoreFile();
	openTestStore({ file }).query(
		`INSERT INTO google_calendar_tokens (google_email, access_token, refresh_token, expires_at, scope)
			VALUES ('a@example.com', 'old', 'kept', 1, 's')`,
	);
	// This store reads "kept" from the table. Saving fails to encrypt, so the access column is
	// blanked while the refresh column is left alone.
	const { store } = openTestStore({ file });
	store.saveGoogleTokens({ ...account, access_token: "renewed", refresh_token: null });
	// A third store starts with nothing in memory: "renewed" is gone with the second one, and the
	// refresh token comes from the table.
	expect(openTestStore({ file }).store.getGoogleTokens()).toMatchObject({
		access_token: "",
		refresh_token: "kept",
	});
});

test("secrets of an account that was removed while the keyring was locked go at the next reading", () => {
	const calendarTokens = tokensInMemory();
	const { store } = openTestStore({ calendarTokens });
	for (const google_email of ["a@example.com", "b@example.com"])
		store.saveGoogleTokens({ ...account, google_email });
	const { keepTokensOf } = calendarTokens;
	// Removing the account deletes its row but ignores this failure, so its secrets stay behind
	// until `getAllGoogleTokens` passes the remaining addresses to the restored function.
	calendarTokens.keepTokensOf = () => ({ success: false });
	store.removeGoogleAccount("a@example.com");
	calendarTokens.keepTokensOf = keepTokensOf;
	expect(store.getAllGoogleTokens()).toHaveLength(1);
	expect([...calendarTokens.held.keys()]).toEqual(["b@example.com"]);
});

const HOUR = 3_600_000;
/**
 * Negative hours lie in the past. Times are taken from the clock because the store compares events
 * with the present.
 */
const at = (hours: number) => new Date(Date.now() + hours * HOUR).toISOString();
/**
 * `more` is spread last, so it can also replace the default calendar.
 */
const event = (id: string, start: string, end: string, more = {}) => ({
	id,
	calendar_id: "work",
	start_time: start,
	end_time: end,
	...more,
});
const ids = (events: readonly { id: string }[]) => events.map(({ id }) => id);

test("running and coming events leave out whole days and unconfirmed ones", () => {
	const { store } = openTestStore();
	const today = at(0).slice(0, 10);
	store.upsertCalendarEvents([
		event("over", at(-2), at(-1)),
		event("running", at(-1), at(1)),
		event("tentative", at(-1), at(1), { status: "tentative" }),
		event("soon", at(1), at(2)),
		event("later", at(30), at(31)),
		event("day", today, at(24).slice(0, 10), { is_all_day: true }),
	]);
	expect(ids(store.getActiveEvents())).toEqual(["running"]);
	// The default window reaches the event one hour ahead but not the one 30 hours ahead; with
	// null, just the running one is left.
	expect(ids(store.getUpcomingEvents())).toEqual(["running", "soon"]);
	expect(ids(store.getUpcomingEvents(null))).toEqual(["running"]);
	expect(store.getAllEvents()).toHaveLength(5);
	store.removeCalendarEvents("other", ["running"]);
	store.removeCalendarEvents("work", ["over"]);
	expect(store.getCalendarEventById("over")).toBeNull();
});

test("a day shows what overlaps it, in any time zone", () => {
	const { store } = openTestStore();
	store.saveGoogleCalendars([{ id: "work", summary: "Work" }], "a@example.com");
	store.upsertCalendarEvents([
		event("day", "2026-03-10", "2026-03-11", { is_all_day: 1 }),
		event("evening before", "2026-03-09T23:30:00+00:00", "2026-03-10T02:00:00+01:00"),
		event("ends as it begins", "2026-03-09T22:00:00Z", "2026-03-10T01:00:00+01:00"),
	]);
	const found = store.getCalendarEventsInRange("2026-03-10T00:00:00Z", "2026-03-11T00:00:00Z");
	expect(ids(found)).toEqual(["evening before", "day"]);
	expect(found[0]).toMatchObject({ calendar_summary: "Work", account_email: "a@example.com" });
	// The valid event comes first in the batch, so its absence afterwards shows that one failing
	// row undoes the whole call.
	expect(() =>
		store.upsertCalendarEvents([event("new", "2026", "2026"), event("broken", null as never, "")]),
	).toThrow("NOT NULL");
	expect(store.getCalendarEventById("new")).toBeNull();
});

test("a calendar that is no longer selected loses its events and is read from the start later", () => {
	const { store } = openTestStore();
	const list = [
		{ id: "work", summary: "Work", is_primary: true },
		{ id: "club", summary: "Club" },
	];
	store.saveGoogleCalendars(list);
	for (const { id } of list) store.updateCalendarSyncToken(id, "token");
	store.upsertCalendarEvents([
		event("a", "2026", "2026"),
		event("b", "2026", "2026", { calendar_id: "club" }),
	]);
	store.applyPrimaryOnlyToSelection(true);
	store.removeEventsFromDeselectedCalendars();
	// Saving the same list again must neither select "club" again nor bring its sync token back.
	store.saveGoogleCalendars(list);
	expect(ids(store.getAllEvents())).toEqual(["a"]);
	expect(store.getGoogleCalendars()).toMatchObject([
		{ is_selected: 1, sync_token: "token" },
		{ is_selected: 0, sync_token: null },
	]);
	store.applyPrimaryOnlyToSelection(false);
	expect(store.getSelectedCalendars()).toHaveLength(2);
});

test("marks outlive their events; contacts keep their names", () => {
	const { store } = openTestStore();
	store.setCaptureMode("series", "s", "prompt");
	store.setCaptureMode("series", "s", "auto");
	store.clearCalendarData();
	// A mark belongs to kind and id together: "s" as a series has one, "s" as an event has none.
	expect([store.getCaptureMode("series", "s"), store.getCaptureMode("event", "s")]).toEqual(["auto", null]);
	store.clearCaptureMode("series", "s");
	expect(store.getAllCaptureModes()).toEqual([]);

	store.upsertContacts([
		{ email: " Ada@Example.com ", displayName: "Ada" },
		{ email: "" },
		{ email: "b_b@example.com" },
	]);
	// The address matches the trimmed, lower-case form of the first entry, and the missing name
	// must not erase "Ada".
	store.upsertContacts([{ email: "ada@example.com" }]);
	expect(store.searchContacts("ADA")).toMatchObject([{ email: "ada@example.com", display_name: "Ada" }]);
	// The underscore must match literally. As an SQL LIKE wildcard it would find both contacts,
	// not one; the total of 2 shows that the blank address was skipped.
	expect([store.searchContacts("_").length, store.searchContacts().length]).toEqual([1, 2]);
});
