/*
 * Stores calendars and their events, and answers which events run now, come soon or overlap a
 * range. Fetched events go through `write`, either added to what is there or in place of a stretch
 * of one calendar. An event id has a single row, so a deletion can also take an event from
 * calendars that share it. The deleting methods therefore set back the reading marks in `app_meta`
 * through `readOthersAnew`. Selection and sync tokens live with the calendars and decide what is
 * kept and how far it was read.
 */
import { IN_LIST, type StoreContext } from "#helpers/store/storeContext.ts";
import type { CalendarEvent, GoogleCalendar } from "#types/calendar.ts";
import type { NoteItem } from "#types/store.ts";

/**
 * The named keys become optional and take a boolean as well as SQLite's 0 and 1, so callers can
 * pass fetched values or stored rows.
 */
type Flagged<T, K extends keyof T> = Omit<T, K> & { [P in K]?: boolean | 0 | 1 };
type FetchedCalendar = Flagged<
	Pick<GoogleCalendar, "id" | "summary"> &
		Partial<Pick<GoogleCalendar, "description" | "background_color" | "is_primary">>,
	"is_primary"
>;
/**
 * Only the ids and the two times are required; `write` fills in the rest.
 */
type FetchedEvent = Flagged<
	Pick<CalendarEvent, "id" | "calendar_id" | "start_time" | "end_time"> & Partial<CalendarEvent>,
	"is_all_day"
>;

export type CalendarEventsStore = ReturnType<typeof calendarEventsStore>;

/** Before the id of a calendar, in `app_meta`: when it was last read as a whole. */
export const WHOLE_READING = "gcal_whole_reading:";
/** For calendars that are no longer stored. */
export const forgetWholeReadings = (ctx: StoreContext): void => {
	// `substr` counts from 1, so the id begins one past the prefix: the prefix has 19 characters,
	// and `gcal_whole_reading:abc` read from position 20 gives `abc`. GLOB takes the underscores
	// literally, where LIKE would let them match any character.
	ctx
		.sql(
			`DELETE FROM app_meta WHERE key GLOB :prefix || '*'
				AND substr(key, length(:prefix) + 1) NOT IN (SELECT id FROM google_calendars)`,
		)
		.run({ prefix: WHOLE_READING });
};

/** An event that several calendars have is stored once. When one of them loses it, only a whole reading brings it back. */
export const readOthersAnew = (ctx: StoreContext, calendarId = ""): void => {
	// Changes marks that exist and creates none. The calendar given is spared, since the caller
	// has just dealt with its events.
	ctx
		.sql("UPDATE app_meta SET value = '0' WHERE key GLOB :prefix || '*' AND key <> :prefix || :calendarId")
		.run({ prefix: WHOLE_READING, calendarId });
};

export const calendarEventsStore = (ctx: StoreContext) => {
	const done = { success: true as const };
	// Times carry their own offset; `datetime` brings them to one form.
	const isRunning = "datetime(e.start_time) <= datetime(:now) AND datetime(e.end_time) > datetime(:now)";
	// As text the times would sort wrongly: 09:00+02:00 is 07:00 UTC and belongs before 08:00Z.
	const byStart = "ORDER BY datetime(e.start_time)";
	// Like the two fragments above, this relies on the alias `e`, so a query that uses it has to
	// name the table so. Events of another status are stored all the same, and
	// `getCalendarEventById` still finds them.
	const confirmed = "e.status = 'confirmed'";
	// Taken anew for each query and bound once, so that all comparisons in it see the same moment.
	// At exactly 10:00 an event that ends then no longer runs, and one that begins then does.
	const now = () => new Date().toISOString();

	/** Replaces events whole: a value that isn't given is gone. */
	const write = (events: readonly FetchedEvent[]) => {
		// The id decides what is replaced, not the calendar: when two calendars bring the same
		// event, the row ends up with the `calendar_id` of the one written last. There is no
		// transaction in here, so the callers open one.
		const insert = ctx.sql(
			`INSERT OR REPLACE INTO calendar_events (id, calendar_id, recurring_event_id, summary, start_time,
				end_time, is_all_day, status, hangout_link, conference_data, organizer_email, attendees_count,
				attendees, synced_at)
			VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, datetime('now'))`,
		);
		for (const event of events) {
			// The values are bound by position and have to keep the order of the column list.
			// Empty strings become null, an empty status becomes `confirmed` and a missing count
			// 0.
			insert.run(
				event.id,
				event.calendar_id,
				event.recurring_event_id || null,
				event.summary || null,
				event.start_time ?? null,
				event.end_time ?? null,
				event.is_all_day ? 1 : 0,
				event.status || "confirmed",
				event.hangout_link || null,
				event.conference_data || null,
				event.organizer_email || null,
				event.attendees_count || 0,
				event.attendees || null,
			);
		}
	};

	return {
		/** What the user selected, and how far each calendar was read, outlives a new list. */
		saveGoogleCalendars: ctx.attempt(
			"Error saving Google calendars",
			"gcal",
			(calendars: readonly FetchedCalendar[], accountEmail: string | null = null) => {
				// `is_selected` and `sync_token` aren't named in the statement, which is what
				// keeps them. INSERT OR REPLACE, as used for events, would reset both. Calendars
				// that the new list lacks are not deleted here.
				for (const { id, summary, description, background_color, is_primary } of calendars) {
					ctx
						.sql(
							`INSERT INTO google_calendars (id, summary, description, background_color, account_email, is_primary)
							VALUES (?, ?, ?, ?, ?, ?) ON CONFLICT (id) DO UPDATE SET summary = excluded.summary,
								description = excluded.description, background_color = excluded.background_color,
								account_email = excluded.account_email, is_primary = excluded.is_primary`,
						)
						.run(
							id,
							summary,
							description || null,
							background_color || null,
							accountEmail,
							is_primary ? 1 : 0,
						);
				}
				return done;
			},
		),

		applyPrimaryOnlyToSelection: ctx.attempt(
			"Error applying primary-only selection",
			"gcal",
			(primaryOnly: boolean) => {
				// With true each calendar takes its `is_primary` as its selection, with false
				// every one is selected. Either way the choices made one by one are overwritten,
				// for all accounts.
				ctx.sql("UPDATE google_calendars SET is_selected = iif(?, is_primary, 1)").run(primaryOnly ? 1 : 0);
				return done;
			},
		),

		getGoogleCalendars: ctx.attempt(
			"Error getting Google calendars",
			"gcal",
			(accountEmail: string | null = null) =>
				ctx
					.sql<GoogleCalendar>(
						"SELECT * FROM google_calendars WHERE :email IS NULL OR account_email = :email",
					)
					.all({ email: accountEmail }),
		),

		updateCalendarSelection: ctx.attempt(
			"Error updating calendar selection",
			"gcal",
			(calendarId: string, isSelected: boolean) => {
				// Only the flag changes. The events stay until
				// `removeEventsFromDeselectedCalendars` runs.
				ctx
					.sql("UPDATE google_calendars SET is_selected = ? WHERE id = ?")
					.run(isSelected ? 1 : 0, calendarId);
				return done;
			},
		),

		getSelectedCalendars: ctx.attempt(
			"Error getting selected calendars",
			"gcal",
			(accountEmail: string | null = null) =>
				ctx
					.sql<GoogleCalendar>(
						"SELECT * FROM google_calendars WHERE is_selected = 1 AND (:email IS NULL OR account_email = :email)",
					)
					.all({ email: accountEmail }),
		),

		updateCalendarSyncToken: ctx.attempt(
			"Error updating sync token",
			"gcal",
			(calendarId: string, syncToken: string | null) => {
				// Null leaves the calendar without a token, the same state that deselected
				// calendars are put in below.
				ctx.sql("UPDATE google_calendars SET sync_token = ? WHERE id = ?").run(syncToken, calendarId);
				return done;
			},
		),

		upsertCalendarEvents: ctx.attempt(
			"Error upserting calendar events",
			"gcal",
			(events: readonly FetchedEvent[]) => {
				// If one event fails, none of the batch is stored.
				ctx.transaction(() => write(events));
				return done;
			},
		),

		/** Everything that a calendar has between two moments: what isn't among it was cancelled. What is over stays. */
		replaceCalendarEvents: ctx.attempt(
			"Error replacing calendar events",
			"gcal",
			(calendarId: string, from: string, to: string, events: readonly FetchedEvent[]) => {
				// The deletion has to come before the writing, or it would take the new rows as
				// well. The transaction keeps a failed write from leaving the stretch empty.
				ctx.transaction(() => {
					// A whole day is over when its last time zone has left it.
					const known = ctx
						.sql<Pick<CalendarEvent, "id">>(
							`DELETE FROM calendar_events WHERE calendar_id = :calendarId AND datetime(start_time) < datetime(:to)
								AND datetime(end_time, iif(is_all_day, '-14 hours', '0 hours')) > datetime(:from) RETURNING id`,
						)
						.all({ calendarId, from, to });
					write(events);
					// Compares what was deleted with what came back. If `a` and `b` were known and
					// `b` and `c` are given, `a` is gone and might still be in another calendar,
					// so the others are set back. If only `b` was known, nothing was lost and
					// their marks stand.
					const ids = new Set(events.map(({ id }) => id));
					if (known.some(({ id }) => !ids.has(id))) readOthersAnew(ctx, calendarId);
				});
				return done;
			},
		),

		/** An event that another calendar has as well stays there. */
		removeCalendarEvents: ctx.attempt(
			"Error removing calendar events",
			"gcal",
			(calendarId: string, eventIds: readonly string[]) => {
				// The ids travel as one JSON parameter, so the statement is the same for any
				// number of them. The condition on `calendar_id` spares an event whose row was
				// last written by another calendar.
				const { changes } = ctx
					.sql(`DELETE FROM calendar_events WHERE calendar_id = ? AND id ${IN_LIST}`)
					.run(calendarId, JSON.stringify(eventIds));
				// Ids that weren't stored under this calendar cost the others no new reading.
				if (changes > 0) readOthersAnew(ctx, calendarId);
				return done;
			},
		),

		/** Their calendars are read from the start again when they are selected once more. */
		removeEventsFromDeselectedCalendars: ctx.attempt(
			"Error removing events from deselected calendars",
			"gcal",
			() => {
				// Events and tokens have to go together: a token that outlived its events would
				// let a later reading bring only changes, and the deleted events would stay away.
				ctx.transaction(() => {
					// NOT IN also covers events whose calendar is no longer stored at all, not
					// just the deselected ones.
					const { changes } = ctx
						.sql(
							`DELETE FROM calendar_events
							WHERE calendar_id NOT IN (SELECT id FROM google_calendars WHERE is_selected = 1)`,
						)
						.run();
					// No calendar is named, because the deleted events may have belonged to
					// several.
					if (changes > 0) readOthersAnew(ctx);
					ctx.sql("UPDATE google_calendars SET sync_token = NULL WHERE is_selected <> 1").run();
				});
				return done;
			},
		),

		getActiveEvents: ctx.attempt("Error getting active events", "gcal", () =>
			ctx
				.sql<CalendarEvent>(
					`SELECT * FROM calendar_events e WHERE ${confirmed} AND e.is_all_day = 0 AND ${isRunning}
					${byStart}`,
				)
				.all({ now: now() }),
		),

		/** Those that run now, too. */
		getUpcomingEvents: ctx.attempt(
			"Error getting upcoming events",
			"gcal",
			(windowMinutes: number | null = 1440) =>
				ctx
					.sql<CalendarEvent>(
						`SELECT * FROM calendar_events e WHERE ${confirmed} AND e.is_all_day = 0 AND (${isRunning}
							OR (datetime(e.start_time) > datetime(:now)
								AND datetime(e.start_time) <= datetime(:now, :windowMinutes || ' minutes')))
						${byStart}`,
					)
					.all({ now: now(), windowMinutes }),
		),

		getAllEvents: ctx.attempt("Error getting all events", "gcal", () =>
			ctx
				.sql<CalendarEvent & { calendar_summary: string | null }>(
					`SELECT e.*, c.summary AS calendar_summary FROM calendar_events e
					LEFT JOIN google_calendars c ON c.id = e.calendar_id WHERE ${confirmed} ${byStart}`,
				)
				.all(),
		),

		/** Those that overlap the range; one that ends as it begins doesn't. */
		getCalendarEventsInRange: ctx.attempt(
			"Error getting calendar events in range",
			"gcal",
			(startIso: string, endIso: string) =>
				ctx
					.sql<CalendarEvent & { calendar_summary: string | null; account_email: string | null }>(
						`SELECT e.*, c.summary AS calendar_summary, c.account_email FROM calendar_events e
						LEFT JOIN google_calendars c ON c.id = e.calendar_id
						WHERE ${confirmed} AND datetime(e.start_time) < datetime(?) AND datetime(e.end_time) > datetime(?)
						${byStart}`,
					)
					.all(endIso, startIso),
		),

		getCalendarEventById: ctx.attempt(
			"Error getting calendar event by id",
			"gcal",
			(eventId: string) =>
				ctx.sql<CalendarEvent>("SELECT * FROM calendar_events WHERE id = ?").get(eventId) ?? null,
		),

		getNoteByCalendarEventId: ctx.attemptOr(
			"Error getting note by calendar event id",
			"notes",
			() => null,
			(eventId: string, excludeNoteId: number | null = null) =>
				ctx
					.sql<NoteItem>(
						`SELECT * FROM notes WHERE calendar_event_id = ? AND deleted_at IS NULL AND id IS NOT ?
						ORDER BY id LIMIT 1`,
					)
					.get(eventId, excludeNoteId) ?? null,
		),
	};
};
