/*
 * Checks how moments become calendar days in several time zones, and how events are sorted into
 * those days.
 */
import { afterEach, expect, test, vi } from "vitest";
import { daysOfWeek, eventsByDay } from "./calendarWeeks.ts";
import { addDays, daysBetween, startOfDay } from "./localDays.ts";

// Without this, the zone of one case would stay in force for the tests after it.
afterEach(() => void vi.unstubAllEnvs());

// Midnights around the change in Berlin lie 23 hours apart: 23 / 24 is about 0.96, which has to
// round to 1.
test.each([
	["Europe/Berlin", "2024-03-31T00:30", "2024-04-01T00:30", 1], // a day of 23 hours
	["Europe/Berlin", "2024-04-01T00:30", "2024-03-30T23:30", -2],
	["America/New_York", "2024-11-03T00:00", "2024-11-03T23:59", 0], // one of 25
	["America/Sao_Paulo", "2018-11-03T12:00", "2018-11-05T12:00", 2], // one without midnight
])("days in %s from %s to %s", (zone, from, to, days) => {
	vi.stubEnv("TZ", zone);
	expect(daysBetween(new Date(from), new Date(to))).toBe(days);
	expect(startOfDay(addDays(new Date(from), days))).toEqual(startOfDay(new Date(to)));
});

const event = (id: string, start_time: string) =>
	({ id, start_time, is_all_day: id === "day" ? 1 : 0 }) as const;
test.each([
	["America/New_York", { 0: ["day", "early"], 1: ["late"] }],
	["Asia/Tokyo", { 0: ["day", "early"], 2: ["late"] }],
])("events stand on the day on which they begin in %s", (zone, expected) => {
	// The zone must be set before the dates below are made, since a time without a zone is read in
	// it.
	vi.stubEnv("TZ", zone);
	const events = [
		event("early", "2024-05-01T11:00:00Z"),
		event("day", "2024-05-01"),
		event("late", "2024-05-02T20:00:00Z"),
	];
	// 20:00 UTC on 2 May is 16:00 that day in New York, so day 1, but 05:00 on 3 May in Tokyo, so
	// day 2.
	const byDay = eventsByDay(events, new Date("2024-05-01T00:00"));
	expect(Object.fromEntries([...byDay].map(([day, list]) => [day, list.map(({ id }) => id)]))).toEqual(
		expected,
	);
});

test("the last week has the days that are left", () => {
	expect([daysOfWeek(21, 28), daysOfWeek(28, 30)]).toEqual([
		[21, 22, 23, 24, 25, 26, 27],
		[28, 29],
	]);
});
