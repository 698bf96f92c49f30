/*
 * Decides what a notice says about a noticed meeting and which event its acceptance would record.
 * A planned meeting is offered as itself. A call is first held against the upcoming events: one
 * that is about to begin takes its place, and only otherwise is an event built for the call.
 */
import { i18nMain } from "#helpers/app/i18nMain.ts";
import type { CalendarEvent } from "#types/calendar.ts";
import type { CallDetectedEvent, MeetingEvent } from "#types/meetings.ts";
import { syntheticMeetingEvent } from "./meetingNotes.ts";

/** A call that begins so long before a planned meeting is that meeting. */
const IMMINENT_THRESHOLD_MS = 300_000;

export type NoticedMeeting =
	{ source: "call"; data: CallDetectedEvent } | { source: "calendar"; data: { event: CalendarEvent } };
interface MeetingOffer {
	title: string;
	body: string;
	/** What would be recorded. */
	event: MeetingEvent;
	imminentEvent: CalendarEvent | null;
}

/** What a notice says, and what follows from its acceptance. */
export function offerOf(meeting: NoticedMeeting, upcoming: readonly CalendarEvent[]): MeetingOffer {
	if (meeting.source === "calendar") return offerOfEvent(meeting.data.event);
	// The first match in the order of the list is taken, not the nearest one.
	const planned = upcoming.find(isImminent);
	return planned ? offerOfEvent(planned) : offerOfCall(meeting.data);
}
function isImminent({ start_time }: CalendarEvent): boolean {
	// For a meeting at 10:00, a call noticed at 9:56 is 240,000 ms ahead and counts; at 9:54 it is
	// 360,000 and doesn't. One that has begun doesn't count either, nor does a start that can't be
	// parsed, since NaN fails both comparisons.
	const ahead = Date.parse(start_time) - Date.now();
	return ahead > 0 && ahead <= IMMINENT_THRESHOLD_MS;
}

const offerOfEvent = (event: CalendarEvent): MeetingOffer => ({
	title: event.summary || i18nMain.t("notifications.meetingStarting.title"),
	body: i18nMain.t("notifications.meetingStarting.body"),
	event,
	imminentEvent: event,
});
function offerOfCall({ adHoc, appName: app }: CallDetectedEvent): MeetingOffer {
	const title = adHoc
		? i18nMain.t("meetingNotification.adHocMeeting.title")
		: i18nMain.t("meetingNotification.callStarted.title", { app });
	const name = adHoc
		? i18nMain.t("meetingNotification.adHocMeeting.noteTitle")
		: i18nMain.t("meetingNotification.callStarted.noteTitle", { app });
	const body = i18nMain.t("meetingNotification.callStarted.body");
	// The event is built with the offer, so its start is the time of the offer and not of the
	// answer.
	return { title, body, event: syntheticMeetingEvent("detected", name), imminentEvent: null };
}
