import type { Flag } from "./store.ts";

/** Rows of the calendar tables. */
export type CalendarProvider = "direct" | "supabase";

export interface GoogleCalendarTokenRow {
	id: number;
	google_email: string;
	/** Empty in the table while the encrypted token store holds the secrets. */
	access_token: string;
	refresh_token: string;
	/** Epoch milliseconds. */
	expires_at: number;
	scope: string;
	provider: CalendarProvider;
	created_at: string;
	updated_at: string;
}

export interface GoogleCalendar {
	id: string;
	summary: string;
	description: string | null;
	background_color: string | null;
	is_selected: Flag;
	sync_token: string | null;
	account_email: string | null;
	created_at: string;
	is_primary: Flag;
}

export interface CalendarEvent {
	id: string;
	calendar_id: string;
	summary: string | null;
	/** A date and time with its offset, or a bare date for a whole day. */
	start_time: string;
	end_time: string;
	is_all_day: Flag;
	status: string;
	hangout_link: string | null;
	conference_data: string | null;
	organizer_email: string | null;
	attendees_count: number;
	synced_at: string;
	/** The series that an occurrence belongs to. */
	recurring_event_id: string | null;
	/** A JSON list of `CalendarAttendee`. */
	attendees: string | null;
}

export interface CalendarAttendee {
	email: string;
	displayName: string | null;
	responseStatus: "needsAction" | "declined" | "tentative" | "accepted" | null;
	self: boolean;
}

export type CalendarCaptureScope = "event" | "series";
export type CalendarCaptureMode = "silent" | "prompt" | "auto";

export interface CalendarCapturePreference {
	scope_type: CalendarCaptureScope;
	scope_id: string;
	mode: CalendarCaptureMode;
	created_at: string;
	updated_at: string;
}

export interface CalendarEventWithCaptureMode extends CalendarEvent {
	calendar_summary: string | null;
	account_email: string | null;
	capture_mode: CalendarCaptureMode;
	capture_mode_source: CalendarCaptureScope | "default";
	/** The occurrence's own mark, beside the one of its series. */
	capture_mode_event: CalendarCaptureMode | null;
	capture_mode_series: CalendarCaptureMode | null;
}

export interface Contact {
	email: string;
	display_name: string | null;
	created_at: string;
	updated_at: string;
}
