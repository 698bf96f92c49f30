/*
 * Finds or makes the note that a meeting is recorded into. An event from a calendar is looked up
 * by its id first, and a new note is made and tied to it only when there is none yet. An event
 * built here for a call carries a marker in place of a calendar, so it skips the lookup and gets a
 * new note each time. Either way the caller receives the note with the folder it belongs to.
 */
import { followTimeZone } from "#helpers/app/followTimeZone.ts";
import { i18nMain } from "#helpers/app/i18nMain.ts";
import type { NoteChanges } from "#helpers/notes/noteChanges.ts";
import type { DatabaseManager } from "#helpers/store/databaseManager.ts";
import type { MeetingEvent, SyntheticMeetingEvent } from "#types/meetings.ts";
import type { NoteItem } from "#types/store.ts";
import { buildMeetingNoteTitle } from "#utils/notes/buildMeetingNoteTitle.ts";

const HOUR_MS = 3_600_000;
/**
 * Written into built events and compared again in `isInCalendar`: a calendar id that equalled one
 * of these would cost its event the tie to its note.
 */
const CALENDARS = { detected: "__detected__", manual: "__manual__" } as const;

/** For a call that stands in no calendar. */
export function syntheticMeetingEvent(kind: keyof typeof CALENDARS, summary: string): SyntheticMeetingEvent {
	// Read once, so that the id and both times agree and the end lies exactly an hour after the
	// start.
	const now = Date.now();
	return {
		id: `${kind}-${now}`,
		calendar_id: CALENDARS[kind],
		summary,
		start_time: new Date(now).toISOString(),
		end_time: new Date(now + HOUR_MS).toISOString(),
		is_all_day: 0,
		status: "confirmed",
		hangout_link: null,
		conference_data: null,
		organizer_email: null,
		attendees_count: 0,
	};
}
const isInCalendar = ({ calendar_id }: MeetingEvent): boolean =>
	calendar_id !== CALENDARS.detected && calendar_id !== CALENDARS.manual;

export interface MeetingNotesNeeds {
	databaseManager: Pick<
		DatabaseManager,
		"getCalendarEventById" | "getNoteByCalendarEventId" | "getMeetingsFolder" | "saveNote" | "updateNote"
	>;
	noteChanges: Pick<NoteChanges, "added">;
}
export interface MeetingNote {
	note: NoteItem;
	folderId: number | null;
}

/** The note that a meeting is recorded into. All recordings of one calendar event come into one note. */
export function resolveMeetingNote(
	event: MeetingEvent,
	{ databaseManager: store, noteChanges }: MeetingNotesNeeds,
): MeetingNote {
	// The note's own folder goes first, then the one for meetings; null if there is neither.
	const place = (note: NoteItem): MeetingNote => ({
		note,
		folderId: note.folder_id ?? store.getMeetingsFolder()?.id ?? null,
	});
	const isReal = isInCalendar(event);
	const existing = isReal && store.getNoteByCalendarEventId(event.id);
	if (existing) return place(existing);

	// The stored start goes before the one passed in, which serves when the event isn't in the
	// store.
	const stored = isReal ? store.getCalendarEventById(event.id) : null;
	followTimeZone();
	const title = buildMeetingNoteTitle(event.summary, stored?.start_time ?? event.start_time, {
		locale: i18nMain.language,
		fallback: i18nMain.t("notes.list.untitledNote"),
	});
	const { note: made } = store.saveNote(title, "", "meeting");
	// Tied before it is announced, so that `added` gets the note with its event and guests.
	const note = isReal ? tieToEvent(made, event.id, store) : made;
	noteChanges.added(note);
	return place(note);
}

/** With the meeting's guests. */
export function tieToEvent(
	note: NoteItem,
	eventId: string,
	store: Pick<DatabaseManager, "getCalendarEventById" | "updateNote">,
): NoteItem {
	const guests = store.getCalendarEventById(eventId)?.attendees;
	// Without known guests the key is left out altogether, so the update doesn't touch the
	// participants.
	const changes = { calendar_event_id: eventId, ...(guests && { participants: guests }) };
	return store.updateNote(note.id, changes).note ?? note;
}
