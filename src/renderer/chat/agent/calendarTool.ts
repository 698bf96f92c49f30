import { bridge } from "#renderer/app/bridge.ts";
import type { CalendarEvent } from "#types/calendar.ts";
import { addDays, nameDay, parseEventTime, startOfDay } from "#utils/activity/localDays.ts";

const WEEK_DAYS = 7;

/** What is still to come of a range. */
function momentsOf(range: string, now: Date): { from: Date; to: Date } {
	if (range === "week") return { from: now, to: addDays(now, WEEK_DAYS) };
	const [tomorrow, dayAfter] = [1, 2].map((days) => addDays(startOfDay(now), days)) as [Date, Date];
	return range === "tomorrow" ? { from: tomorrow, to: dayAfter } : { from: now, to: tomorrow };
}

/** Calendars have time zones of their own, and a model would read their hours out. They name the day after a whole day as its end. */
function timesOf({ is_all_day, start_time, end_time }: CalendarEvent) {
	const [start, end] = [parseEventTime(start_time), parseEventTime(end_time)];
	return is_all_day
		? { start: nameDay(start), end: nameDay(addDays(end, -1)), allDay: true }
		: { start: start.toLocaleString("sv"), end: end.toLocaleString("sv") };
}

/** What the model is told of the events in a range, whole days included; null when they can't be read. */
export async function readUpcomingEvents(range: string, now: Date): Promise<object[] | null> {
	const { from, to } = momentsOf(range, now);
	// A whole day is stored without its zone, which may be a day apart.
	const read = await bridge.gcalGetEventsInRange(
		addDays(from, -1).toISOString(),
		addDays(to, 1).toISOString(),
	);
	if (!read.success) return null;
	return read.events
		.filter((event) => parseEventTime(event.start_time) < to && !(parseEventTime(event.end_time) <= from))
		.map((event) => ({ summary: event.summary || "(No title)", ...timesOf(event), location: null }));
}
