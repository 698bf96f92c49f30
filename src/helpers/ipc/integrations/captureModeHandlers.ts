/*
 * Lists the meetings of a date range with the capture mode in force for each, and sets or clears
 * the marks that decide it. A listing reads the marks once into a map and resolves every meeting
 * against that map; setting and clearing check their input and then write a single mark. Bad input
 * and thrown errors both come back as an answer with success false.
 */
import type { calendar } from "#bridge/contract/calendar.ts";
import type { HandlersOf } from "#bridge/define.ts";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import { SYNC_WINDOW_DAYS } from "#helpers/integrations/calendar/calendarSync.ts";
import type { GoogleCalendarManager } from "#helpers/integrations/googleCalendarManager.ts";
import type { DatabaseManager } from "#helpers/store/databaseManager.ts";
import type { CalendarCaptureMode, CalendarCaptureScope } from "#types/calendar.ts";
import type { Failure } from "#types/result.ts";
import {
	CAPTURE_MODES,
	isValidCaptureMode,
	markOfSeries,
	resolveCaptureMode,
} from "#utils/integrations/calendarCaptureMode.ts";
import { attempt } from "#utils/lib/attempt.ts";

interface CaptureModeNeeds {
	databaseManager: Pick<
		DatabaseManager,
		"getCalendarEventsInRange" | "getAllCaptureModes" | "setCaptureMode" | "clearCaptureMode"
	>;
	googleCalendarManager: Pick<GoogleCalendarManager, "onMeetingMarked">;
}

const refuse = (error: string): Failure => ({ success: false, error });
/**
 * Gives the refusal, or null when the scope and id can be used. Both are unknown because a window
 * may send anything, whatever the contract's types say. An id of nothing but blanks is refused
 * too.
 */
function refuseScope(scopeType: unknown, scopeId: unknown): Failure | null {
	if (scopeType !== "event" && scopeType !== "series")
		return refuse(`Unknown capture scope: ${String(scopeType)}`);
	return typeof scopeId === "string" && scopeId.trim() ? null : refuse("A scope id is required");
}
const labelled = (failure: string) => ({ failure, scope: "calendar" });

/** Which meetings are recorded. Windows show and set marks; what follows from them is decided here. */
export const captureModeHandlers = ({ databaseManager, googleCalendarManager }: CaptureModeNeeds) =>
	({
		gcalGetEventsInRange: (start, end) => {
			const listed = attempt(debugLogger, labelled("Listing calendar events for a range failed"), () => {
				// Thrown inside attempt, so missing dates end in the same kind of answer as a
				// query that fails.
				if (typeof start !== "string" || typeof end !== "string")
					throw new Error("A start and end date are required");
				// Keys look like event:a or series:weekly; the prefix keeps a meeting and a series
				// with the same id apart. Building the map once saves a query for each meeting.
				const marks = new Map(
					databaseManager
						.getAllCaptureModes()
						.map(({ scope_type, scope_id, mode }) => [`${scope_type}:${scope_id}`, mode]),
				);
				const markOf = (scope: CalendarCaptureScope, id: string): CalendarCaptureMode | null =>
					marks.get(`${scope}:${id}`) ?? null;
				const events = databaseManager.getCalendarEventsInRange(start, end).map((event) => {
					const { mode, source } = resolveCaptureMode({ event, lookup: markOf });
					// The marks go along with the mode they lead to, so a window can tell a
					// meeting marked itself from one that follows its series.
					return {
						...event,
						capture_mode: mode,
						capture_mode_source: source,
						capture_mode_event: markOf("event", event.id),
						capture_mode_series: markOfSeries(event.recurring_event_id, markOf),
					};
				});
				return { success: true, syncWindowDays: SYNC_WINDOW_DAYS, events };
			});
			// A failed attempt has no events field, so the empty list is added here.
			return "events" in listed ? listed : { ...listed, events: [] };
		},
		gcalSetCaptureMode: (scopeType, scopeId, mode) => {
			const refusal = refuseScope(scopeType, scopeId);
			if (refusal) return refusal;
			if (!isValidCaptureMode(mode)) return refuse(`Capture mode must be one of ${CAPTURE_MODES.join(", ")}`);
			return attempt(debugLogger, labelled("Setting a capture mode failed"), () => {
				// refuseScope checks the trimmed id but does not give it back, so it is trimmed
				// again: " weekly " is stored as weekly.
				const set = databaseManager.setCaptureMode(scopeType, scopeId.trim(), mode);
				// Told after the write, so a mark that could not be stored is not announced. A
				// mark on a series is not passed on here.
				if (scopeType === "event") googleCalendarManager.onMeetingMarked(scopeId.trim());
				return set;
			});
		},
		// A null from refuseScope means that nothing is wrong, and only then does the clearing
		// run.
		gcalClearCaptureMode: (scopeType, scopeId) =>
			refuseScope(scopeType, scopeId) ??
			attempt(debugLogger, labelled("Clearing a capture mode failed"), () =>
				databaseManager.clearCaptureMode(scopeType, scopeId.trim()),
			),
	}) satisfies Partial<HandlersOf<typeof calendar>>;
