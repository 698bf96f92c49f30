import { as, domain, event, optional, pack, request, send } from "#bridge/define.ts";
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

export const calendar = domain({
	gcalStartOAuth: optional(request("gcal-start-oauth", as<() => Result<{ email: string }>>())),
	gcalSaveSupabaseTokens: optional(
		request("gcal-save-supabase-tokens", as<(tokens: HostedCalendarTokens) => Result<{ email: string }>>()),
	),
	/** Without an address every account goes. */
	gcalDisconnect: optional(request("gcal-disconnect", as<(email?: string) => Result>())),
	gcalDisconnectSupabaseAccounts: optional(request("gcal-disconnect-supabase-accounts", as<() => Result>())),
	gcalGetConnectionStatus: optional(
		request("gcal-get-connection-status", as<() => CalendarConnectionStatus>()),
	),
	gcalGetCalendars: optional(
		request("gcal-get-calendars", as<() => { success: boolean; calendars: GoogleCalendar[] }>()),
	),
	gcalSetCalendarSelection: optional(
		request("gcal-set-calendar-selection", as<(calendarId: string, isSelected: boolean) => Result>()),
	),
	gcalSetPrimaryOnly: optional(request("gcal-set-primary-only", as<(value: boolean) => Result>())),
	gcalSyncEvents: optional(request("gcal-sync-events", as<() => Result>())),
	gcalGetUpcomingEvents: optional(
		request(
			"gcal-get-upcoming-events",
			as<(windowMinutes?: number) => { success: boolean; events: CalendarEvent[] }>(),
		),
	),
	gcalGetAllEvents: optional(
		request(
			"gcal-get-all-events",
			as<() => { success: boolean; events: (CalendarEvent & { calendar_summary: string | null })[] }>(),
		),
	),
	gcalGetEvent: optional(
		request("gcal-get-event", as<(eventId: string) => { success: boolean; event: CalendarEvent | null }>()),
	),
	gcalGetEventsInRange: optional(
		request(
			"gcal-get-events-in-range",
			as<
				(
					startIso: string,
					endIso: string,
				) => {
					success: boolean;
					/** How far ahead events are kept. */
					syncWindowDays?: number | null;
					events: CalendarEventWithCaptureMode[];
					error?: string;
				}
			>(),
		),
	),
	gcalSetCaptureMode: optional(
		request(
			"gcal-set-capture-mode",
			as<(scopeType: CalendarCaptureScope, scopeId: string, mode: CalendarCaptureMode) => Result>(),
		),
	),
	gcalClearCaptureMode: optional(
		request("gcal-clear-capture-mode", as<(scopeType: CalendarCaptureScope, scopeId: string) => Result>()),
	),

	onGcalMeetingStarting: optional(
		event("gcal-meeting-starting", as<{ event: CalendarEvent; captureMode: CalendarCaptureMode }>()),
	),
	onGcalMeetingEnded: optional(event("gcal-meeting-ended", as<{ event: CalendarEvent | null }>())),
	onGcalConnectionChanged: optional(event("gcal-connection-changed", as<CalendarConnectionChange>())),
	onGcalEventsSynced: optional(event("gcal-events-synced", as<Record<string, never>>())),
	onGcalRequestSupabaseRefresh: optional(
		event("gcal-request-supabase-refresh", as<{ email: string; requestId: string }>()),
	),
	gcalSendSupabaseRefreshResult: optional(
		pack(
			send("gcal-supabase-refresh-result", as<(requestId: string, result: CalendarRefreshResult) => void>()),
			(requestId, result): [{ requestId: string; result: CalendarRefreshResult }] => [{ requestId, result }],
		),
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
