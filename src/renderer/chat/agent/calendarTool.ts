import { bridge } from "#renderer/app/bridge.ts";
import { parseEventTime } from "#utils/activity/localDays.ts";

const MINUTE_MS = 60_000;
const WEEK_MINUTES = 10_080;

/** Local midnight, so many days on. */
const dayStart = (now: Date, days: number) =>
	new Date(now.getFullYear(), now.getMonth(), now.getDate() + days).getTime();

/** How far ahead the calendar is read. */
export function calendarWindowMinutes(range: string, now: Date): number {
	if (range === "week") return WEEK_MINUTES;
	const end = dayStart(now, range === "tomorrow" ? 2 : 1) - 1;
	return Math.max(1, Math.ceil((end - now.getTime()) / MINUTE_MS));
}

/** Calendars have time zones of their own, and a model would read their hours out. */
const localTime = (time: string) => parseEventTime(time).toLocaleString("sv");

/** What the model is told of the events in a range; null when they can't be read. */
export async function readUpcomingEvents(range: string, now: Date): Promise<object[] | null> {
	const read = await bridge.gcalGetUpcomingEvents(calendarWindowMinutes(range, now));
	if (!read.success) return null;
	const from = range === "tomorrow" ? dayStart(now, 1) : 0;
	return read.events
		.filter((event) => !(Date.parse(event.end_time) <= from))
		.map(({ summary, start_time: start, end_time: end }) => {
			return {
				summary: summary || "(No title)",
				start: localTime(start),
				end: localTime(end),
				location: null,
			};
		});
}
