/*
 * Keeps the calendar events from now to the end of the sixth day after today, and asks for them
 * again when useCalendarChanges calls back with a connection. Calls may overlap: each takes a
 * number, and only the newest one's answer reaches the state.
 */
import { useRef, useState } from "react";
import { bridge } from "#renderer/app/bridge.ts";
import type { CalendarEvent } from "#types/calendar.ts";
import { addDays, startOfDay } from "#utils/activity/localDays.ts";
import { settle } from "#utils/lib/settle.ts";
import { useCalendarChanges } from "./useCalendarChanges.ts";

const LOOKAHEAD_DAYS = 7;

/** Today and the six days after it, with what runs now. */
export function useUpcomingEvents() {
	const [events, setEvents] = useState<CalendarEvent[]>([]);
	const [isLoading, setIsLoading] = useState(false);
	const latest = useRef(0);
	const isConnected = useCalendarChanges(async (isConnected) => {
		// Counted before the connection is looked at, so an answer still on its way can't bring
		// events back after a disconnect.
		const request = ++latest.current;
		setIsLoading(isConnected);
		if (!isConnected) return setEvents([]);
		const now = new Date();
		const end = addDays(startOfDay(now), LOOKAHEAD_DAYS);
		// At 18:00, with no clock change ahead, 6 days and 6 hours are left: 9000 minutes.
		const minutes = Math.ceil((end.getTime() - now.getTime()) / 60_000);
		const answer = await settle(bridge.gcalGetUpcomingEvents(minutes));
		if (request !== latest.current) return;
		setEvents("events" in answer ? answer.events : []);
		setIsLoading(false);
	});
	return { events, isLoading, isConnected };
}
