/*
 * Answers the windows' calendar requests: signing accounts in and out, choosing calendars,
 * syncing, and reading what is stored. Work that changes something goes through attempted, which
 * adds success to the result and logs a failure; reads go through orElse, which gives a fixed
 * answer when they throw. Either way the window gets an ordinary answer instead of a rejected
 * call.
 */
import type { calendar } from "#bridge/contract/calendar.ts";
import type { HandlersOf } from "#bridge/define.ts";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import type { GoogleCalendarManager } from "#helpers/integrations/googleCalendarManager.ts";
import type { DatabaseManager } from "#helpers/store/databaseManager.ts";
import { attempt } from "#utils/lib/attempt.ts";

interface CalendarNeeds {
	googleCalendarManager: GoogleCalendarManager;
	databaseManager: Pick<DatabaseManager, "getAllEvents" | "getCalendarEventById">;
}

/** The store has logged what failed. */
function orElse<T, F>(fallback: F, read: () => T): T | F {
	try {
		// read has to be synchronous. A promise would be returned as it is, and its later
		// rejection would miss this catch.
		return read();
	} catch {
		return fallback;
	}
}
/**
 * One object serves both lists of events, so nobody may add to its array.
 */
const noEvents = { success: false, events: [] };

/** The answer with what the work gives; a failure is logged. */
const attempted = <T extends object | void>(failure: string, work: () => Promise<T>) =>
	attempt(debugLogger, { failure, scope: "calendar" }, async () => ({
		success: true as const,
		...(await work()),
	}));

/** The accounts, and their calendars as they are stored. */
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
			attempted("Choosing the calendars that count failed", () =>
				googleCalendarManager.setPrimaryOnly(value),
			),
		gcalSetCalendarSelection: (calendarId, isSelected) =>
			attempted("Choosing a calendar failed", () =>
				googleCalendarManager.setCalendarSelection(calendarId, isSelected),
			),
		gcalSyncEvents: () => attempted("Calendar sync failed", () => googleCalendarManager.syncEvents()),

		// The fields that the sign-in gives, such as the email, are spread into the answer beside
		// success.
		gcalStartOAuth: () => attempted("Google Calendar OAuth failed", () => googleCalendarManager.startOAuth()),
		// The value comes from a window, where types are not enforced. Anything but a string
		// becomes undefined, which names no single account.
		gcalDisconnect: (email) =>
			attempted("Google Calendar disconnect failed", async () =>
				googleCalendarManager.disconnect(typeof email === "string" ? email : undefined),
			),
		gcalSaveSupabaseTokens: (tokens) =>
			attempted("Auto-saving Google Calendar tokens failed", () =>
				googleCalendarManager.linkSupabaseGoogleAccount(tokens),
			),
		gcalDisconnectSupabaseAccounts: () =>
			attempted("Google Calendar SSO disconnect failed", async () =>
				googleCalendarManager.disconnectSupabaseAccounts(),
			),
		// A missing answer gives an undefined id and a null result here, rather than a throw.
		gcalSendSupabaseRefreshResult: (answer) =>
			googleCalendarManager.answerRefresh(answer?.requestId, answer?.result ?? null),

		// Without windowMinutes the manager uses a window of its own.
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
