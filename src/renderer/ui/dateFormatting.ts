import type { TFunction } from "i18next";
import type { CalendarEvent } from "#types/calendar.ts";
import { daysBetween, parseEventTime } from "#utils/activity/localDays.ts";
import { parseStoreTime } from "#utils/store/parseStoreTime.ts";

// Only the words for near days follow the interface language; dates are written as everywhere on this computer.

/** "Today", "Yesterday", else the date, for the calendar of whoever reads it. The time is the store's. */
export function formatHistoryDayLabel(time: string, t: TFunction, now = new Date()): string {
	const date = parseStoreTime(time);
	const days = daysBetween(now, date);
	if (days === 0) return t("controlPanel.history.dateGroups.today");
	if (days === -1) return t("controlPanel.history.dateGroups.yesterday");
	return date.toLocaleDateString(undefined, { month: "short", day: "numeric", year: "numeric" });
}

/** "Today", "Tomorrow", else the weekday with its date. The time is an event's. */
export function formatUpcomingDayLabel(time: string, t: TFunction, now = new Date()): string {
	const date = parseEventTime(time);
	const days = daysBetween(now, date);
	if (days === 0) return t("controlPanel.history.dateGroups.today");
	if (days === 1) return t("upcoming.tomorrow");
	return date.toLocaleDateString(undefined, { weekday: "long", month: "short", day: "numeric" });
}

/** "9:00 AM – 9:30 AM", as the interface language writes it. */
export function formatEventTimes(
	event: Pick<CalendarEvent, "start_time" | "end_time" | "is_all_day">,
	t: TFunction,
	language: string,
): string {
	if (event.is_all_day) return t("calendar.view.allDay");
	const clock = (time: string) =>
		new Date(time).toLocaleTimeString(language, { hour: "numeric", minute: "2-digit" });
	return `${clock(event.start_time)} – ${clock(event.end_time)}`;
}
