import { z } from "zod";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import { WHOLE_READING } from "#helpers/store/calendar/events.ts";
import type { DatabaseManager } from "#helpers/store/databaseManager.ts";
import type { GoogleCalendar } from "#types/calendar.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { type CalendarApi, GoogleApiError, type Listing } from "./calendarApi.ts";

const DAY_MS = 86_400_000;
export const SYNC_WINDOW_DAYS = 28;

const text = z.string().nullish().catch(null);
const calendarEntry = z.object({
	id: z.string().min(1),
	summary: z.string().catch(""),
	description: text,
	backgroundColor: text,
	primary: z.boolean().optional().catch(false),
});
const time = z
	.object({ dateTime: z.string().min(1) })
	.or(z.object({ date: z.string().min(1) }))
	.transform((value) => ("dateTime" in value ? value.dateTime : value.date));
const attendee = z.object({
	email: z.string().catch(""),
	displayName: z.string().nullable().catch(null),
	responseStatus: z.enum(["needsAction", "declined", "tentative", "accepted"]).nullable().catch(null),
	self: z.boolean().catch(false),
});
const eventEntry = z.object({
	id: z.string().min(1),
	recurringEventId: text,
	summary: text,
	start: time,
	end: time,
	status: text,
	hangoutLink: text,
	conferenceData: z.unknown().optional(),
	organizer: z.object({ email: text }).nullish().catch(null),
	attendees: z.array(attendee).nullish().catch(null),
});
const cancelledEntry = z.object({ id: z.string().min(1), status: z.literal("cancelled") });

/** Entries that can't be used cost nothing but themselves. */
const parseEach = <T>(entry: z.ZodType<T>, items: readonly unknown[]): T[] =>
	items.flatMap((item) => entry.safeParse(item).data ?? []);

const eventRow = (calendar_id: string, event: z.infer<typeof eventEntry>) => ({
	id: event.id,
	calendar_id,
	recurring_event_id: event.recurringEventId ?? null,
	summary: event.summary ?? null,
	start_time: event.start,
	end_time: event.end,
	is_all_day: !event.start.includes("T"),
	status: event.status ?? "confirmed",
	hangout_link: event.hangoutLink ?? null,
	conference_data: event.conferenceData ? JSON.stringify(event.conferenceData) : null,
	organizer_email: event.organizer?.email ?? null,
	attendees_count: event.attendees?.length ?? 0,
	attendees: event.attendees ? JSON.stringify(event.attendees) : null,
});

/** Copies calendars and their coming events into the store. */
export class CalendarSync {
	constructor(
		private readonly store: DatabaseManager,
		private readonly api: CalendarApi,
	) {}

	/** An account that can't be read keeps the calendars that it has. */
	async readCalendarsOf(email: string): Promise<void> {
		try {
			const { items } = await this.api.list("/users/me/calendarList", email);
			if (!this.store.getGoogleAccounts().some((account) => account.email === email)) return; // removed meanwhile
			const calendars = parseEach(calendarEntry, items).map(({ backgroundColor, primary, ...entry }) => ({
				...entry,
				description: entry.description ?? null,
				background_color: backgroundColor ?? null,
				is_primary: primary,
			}));
			this.store.saveGoogleCalendars(calendars, email);
		} catch (error) {
			debugLogger.error("Error fetching calendars", { email, error: errorMessage(error) }, "gcal");
		}
	}

	/** What has changed; once a day everything, since events that don't change would never come into the window. */
	async syncCalendar(calendar: GoogleCalendar): Promise<void> {
		const { id, sync_token: syncToken } = calendar;
		if (syncToken && !this._isWholeReadingDue(id)) {
			const changes = await this._readChanges(calendar, syncToken);
			if (changes) return this._keep(calendar, changes);
		}
		const now = Date.now();
		const from = new Date(now).toISOString();
		const to = new Date(now + SYNC_WINDOW_DAYS * DAY_MS).toISOString();
		const query = { singleEvents: "true", orderBy: "startTime", timeMin: from, timeMax: to };
		const listing = await this.api.list(pathOf(id), calendar.account_email, query);
		this._keep(calendar, listing, { from, to });
	}

	private _isWholeReadingDue(calendarId: string): boolean {
		const last = this.store.getAppMeta(WHOLE_READING + calendarId);
		if (last === null) this.store.setAppMeta(WHOLE_READING + calendarId, Date.now()); // an earlier version never noted it
		return last !== null && Math.abs(Date.now() - Number(last)) >= DAY_MS;
	}

	/** null: there are too many, or Google no longer knows what it had told. */
	private async _readChanges({ id, account_email }: GoogleCalendar, syncToken: string) {
		try {
			const changes = await this.api.list(pathOf(id), account_email, { singleEvents: "true", syncToken });
			return changes.isComplete ? changes : null;
		} catch (error) {
			if (error instanceof GoogleApiError && error.statusCode === 410) return null;
			throw error;
		}
	}

	/** `whole` for everything between two moments. */
	private _keep(calendar: GoogleCalendar, listing: Listing, whole?: { from: string; to: string }): void {
		const { id } = calendar;
		// Disconnected or deselected while Google answered.
		if (!this.store.getSelectedCalendars(calendar.account_email).some((selected) => selected.id === id))
			return;
		const cancelled = parseEach(cancelledEntry, listing.items).map((event) => event.id);
		const events = parseEach(eventEntry, listing.items)
			.filter(({ status }) => status !== "cancelled")
			.map((event) => eventRow(id, event));
		if (whole && listing.isComplete) this.store.replaceCalendarEvents(id, whole.from, whole.to, events);
		else if (events.length > 0) this.store.upsertCalendarEvents(events);
		if (cancelled.length > 0) this.store.removeCalendarEvents(id, cancelled);
		if (listing.syncToken) this.store.updateCalendarSyncToken(id, listing.syncToken);
		if (whole) this.store.setAppMeta(WHOLE_READING + id, Date.parse(whole.from));
	}
}

const pathOf = (calendarId: string) => `/calendars/${encodeURIComponent(calendarId)}/events`;
