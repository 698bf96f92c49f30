import type { CalendarEvent } from "#types/calendar.ts";
import { parseEventTime } from "./localDays.ts";

type EventTimes = Pick<CalendarEvent, "start_time" | "end_time">;

const hasEnded = ({ end_time }: EventTimes, now: Date): boolean => parseEventTime(end_time) < now;

export const isRunning = (event: EventTimes, now: Date): boolean =>
	parseEventTime(event.start_time) <= now && !hasEnded(event, now);

/** What is still to come or runs, the next one first; and what is over, the latest one first. */
export const splitMeetings = <E extends EventTimes>(events: readonly E[], now: Date) => ({
	upcoming: events.filter((event) => !hasEnded(event, now)),
	past: events.filter((event) => hasEnded(event, now)).toReversed(),
});
