/*
 * Declares the typed calls and events through which a window connects calendar accounts, reads
 * their events, chooses what gets captured and looks up contacts. An entry ties a property name to
 * a channel name and a signature. The signatures are type arguments, which are gone at run time,
 * so nothing here checks a payload. Calls with an answer are requests, while news about meetings,
 * syncs and connections arrives as events. Token refresh runs the other way round: an event asks
 * the window, and the window sends its result back.
 */
import { as, domain, event, pack, request, send } from "#bridge/define.ts";
import type {
	CalendarCaptureMode,
	CalendarCaptureScope,
	CalendarEvent,
	CalendarEventWithCaptureMode,
	Contact,
	GoogleCalendar,
} from "#types/calendar.ts";
import type {
	CalendarConnectionChange,
	CalendarConnectionStatus,
	CalendarRefreshResult,
	HostedCalendarTokens,
} from "#types/calendarAccounts.ts";
import type { Result } from "#types/result.ts";

/**
 * A token refresh is two separate messages joined by `requestId`: `onGcalRequestSupabaseRefresh`
 * brings it, and `gcalSendSupabaseRefreshResult` has to return the same one. The packing function
 * turns the two arguments into one object, so a call with "r1" and a result travels as `[{
 * requestId: "r1", result }]`. Renaming a key there changes the message itself.
 */
export const calendar = domain({
	gcalStartOAuth: request("gcal-start-oauth", as<() => Result<{ email: string }>>()),
	gcalSaveSupabaseTokens: request(
		"gcal-save-supabase-tokens",
		as<(tokens: HostedCalendarTokens) => Result<{ email: string }>>(),
	),
	/** Without an address every account goes. */
	gcalDisconnect: request("gcal-disconnect", as<(email?: string) => Result>()),
	gcalDisconnectSupabaseAccounts: request("gcal-disconnect-supabase-accounts", as<() => Result>()),
	gcalGetConnectionStatus: request("gcal-get-connection-status", as<() => CalendarConnectionStatus>()),
	gcalGetCalendars: request(
		"gcal-get-calendars",
		as<() => { success: boolean; calendars: GoogleCalendar[] }>(),
	),
	gcalSetCalendarSelection: request(
		"gcal-set-calendar-selection",
		as<(calendarId: string, isSelected: boolean) => Result>(),
	),
	gcalSetPrimaryOnly: request("gcal-set-primary-only", as<(value: boolean) => Result>()),
	gcalSyncEvents: request("gcal-sync-events", as<() => Result>()),
	gcalGetUpcomingEvents: request(
		"gcal-get-upcoming-events",
		as<(windowMinutes?: number) => { success: boolean; events: CalendarEvent[] }>(),
	),
	gcalGetAllEvents: request(
		"gcal-get-all-events",
		as<() => { success: boolean; events: (CalendarEvent & { calendar_summary: string | null })[] }>(),
	),
	gcalGetEvent: request(
		"gcal-get-event",
		as<(eventId: string) => { success: boolean; event: CalendarEvent | null }>(),
	),
	gcalGetEventsInRange: request(
		"gcal-get-events-in-range",
		as<
			(
				startIso: string,
				endIso: string,
			) => {
				/**
				 * Look at this first: an empty `events` alone can't tell a failure from a range
				 * without events.
				 */
				success: boolean;
				/** How far ahead events are kept. */
				syncWindowDays?: number | null;
				/**
				 * Required by the type even beside an `error`. These events carry their capture
				 * mode, unlike the plain ones of `gcalGetUpcomingEvents`.
				 */
				events: CalendarEventWithCaptureMode[];
				/**
				 * Optional, so a failure may come without a text.
				 */
				error?: string;
			}
		>(),
	),
	gcalSetCaptureMode: request(
		"gcal-set-capture-mode",
		as<(scopeType: CalendarCaptureScope, scopeId: string, mode: CalendarCaptureMode) => Result>(),
	),
	gcalClearCaptureMode: request(
		"gcal-clear-capture-mode",
		as<(scopeType: CalendarCaptureScope, scopeId: string) => Result>(),
	),

	onGcalMeetingStarting: event(
		"gcal-meeting-starting",
		as<{ event: CalendarEvent; captureMode: CalendarCaptureMode }>(),
	),
	onGcalMeetingEnded: event("gcal-meeting-ended", as<{ event: CalendarEvent | null }>()),
	onGcalConnectionChanged: event("gcal-connection-changed", as<CalendarConnectionChange>()),
	onGcalEventsSynced: event("gcal-events-synced", as<Record<string, never>>()),
	onGcalRequestSupabaseRefresh: event(
		"gcal-request-supabase-refresh",
		as<{ email: string; requestId: string }>(),
	),
	gcalSendSupabaseRefreshResult: pack(
		send("gcal-supabase-refresh-result", as<(requestId: string, result: CalendarRefreshResult) => void>()),
		(requestId, result): [{ requestId: string; result: CalendarRefreshResult }] => [{ requestId, result }],
	),

	searchContacts: request(
		"search-contacts",
		as<(query: string) => { success: boolean; contacts: Contact[] }>(),
	),
	upsertContact: request(
		"upsert-contact",
		as<(contact: { email: string; displayName?: string | null }) => { success: boolean }>(),
	),
	/** Of the text without capitals and outer blanks. */
	getMD5Hash: request("get-md5-hash", as<(text: string) => string>()),
});
