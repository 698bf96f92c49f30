import type { CalendarEvent } from "#types/calendar.ts";
import { groupBy } from "#utils/lib/groupBy.ts";
import { daysBetween, parseEventTime } from "./localDays.ts";

/** Days of the week that begins with `first`, counted from today, as far as events are known. */
export const daysOfWeek = (first: number, windowDays: number): number[] =>
	Array.from({ length: Math.min(7, windowDays - first) }, (_, index) => first + index);

/** By the day on which they begin, counted from today; those that last all day come first. */
export const eventsByDay = <E extends Pick<CalendarEvent, "start_time" | "is_all_day">>(
	events: readonly E[],
	today: Date,
): Map<number, E[]> =>
	groupBy(
		events.toSorted((a, b) => b.is_all_day - a.is_all_day),
		({ start_time }) => daysBetween(today, parseEventTime(start_time)),
	);
