import type { calendar } from "#bridge/contract/calendar.ts";
import type { HandlersOf } from "#bridge/define.ts";
import type { GoogleCalendarManager } from "#helpers/integrations/googleCalendarManager.ts";
import type { DatabaseManager } from "#helpers/store/databaseManager.ts";
import { settle } from "#utils/lib/settle.ts";

interface CalendarNeeds {
	googleCalendarManager: GoogleCalendarManager;
	databaseManager: Pick<DatabaseManager, "getAllEvents" | "getCalendarEventById">;
}

/** The store has logged what failed. */
function orElse<T, F>(fallback: F, read: () => T): T | F {
	try {
		return read();
	} catch {
		return fallback;
	}
}
const noEvents = { success: false, events: [] };

/** Calendars as they are stored. What asks Google isn't answered yet. */
export const calendarHandlers = ({ googleCalendarManager, databaseManager }: CalendarNeeds) =>
	({
		gcalGetConnectionStatus: () =>
			orElse({ connected: false, email: null }, () => googleCalendarManager.getConnectionStatus()),
		gcalGetCalendars: () =>
			orElse({ success: false, calendars: [] }, () => ({
				success: true,
				calendars: googleCalendarManager.getCalendars(),
			})),
		gcalSetPrimaryOnly: (value) =>
			settle(googleCalendarManager.setPrimaryOnly(value).then(() => ({ success: true as const }))),
		gcalGetUpcomingEvents: (windowMinutes?: number) =>
			orElse(noEvents, () => ({
				success: true,
				events: googleCalendarManager.getUpcomingEvents(windowMinutes),
			})),
		gcalGetAllEvents: () =>
			orElse(noEvents, () => ({ success: true, events: databaseManager.getAllEvents() })),
		gcalGetEvent: (eventId) =>
			orElse({ success: false, event: null }, () => ({
				success: true,
				event: databaseManager.getCalendarEventById(eventId),
			})),
	}) satisfies Partial<HandlersOf<typeof calendar>>;
