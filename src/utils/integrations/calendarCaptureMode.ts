import type { CalendarCaptureMode, CalendarCaptureScope, CalendarEvent } from "#types/calendar.ts";
import { storedObjects } from "./storedObjects.ts";

export const CAPTURE_MODES: readonly CalendarCaptureMode[] = ["silent", "prompt", "auto"];
export const DEFAULT_CAPTURE_MODE: CalendarCaptureMode = "silent";

export const isValidCaptureMode = (value: unknown): value is CalendarCaptureMode =>
	CAPTURE_MODES.some((mode) => mode === value);
/** The others leave a meeting alone. */
export const shouldActOnCaptureMode = (mode: CalendarCaptureMode): boolean => mode !== "silent";

/** Google calls the later meetings of a series that its organiser changes by the old name and their first moment. */
const CHANGED_SERIES = /_R\d{8}(T\d{6}Z?)?$/;
/** A mark holds for them, too, unless they have one of their own. */
export const markOfSeries = <Mark>(
	id: string | null,
	lookup: (scope: "series", id: string) => Mark,
): Mark | null => (id ? (lookup("series", id) ?? lookup("series", id.replace(CHANGED_SERIES, ""))) : null);

interface CaptureQuestion {
	event: Pick<CalendarEvent, "id" | "recurring_event_id" | "attendees">;
	/** The mark as it is stored, which may be damaged. */
	lookup: (scope: CalendarCaptureScope, id: string) => unknown;
}
/**
 * What happens when a meeting starts: the first mark that can be read decides, so that a damaged one never records.
 * A meeting that the user has declined is only recorded when this very occurrence is marked.
 */
export function resolveCaptureMode({ event, lookup }: CaptureQuestion): {
	mode: CalendarCaptureMode;
	source: CalendarCaptureScope | "default";
} {
	const ofEvent = lookup("event", event.id);
	if (isValidCaptureMode(ofEvent)) return { mode: ofEvent, source: "event" };
	const ofSeries = !isDeclined(event) && markOfSeries(event.recurring_event_id, lookup);
	if (isValidCaptureMode(ofSeries)) return { mode: ofSeries, source: "series" };
	return { mode: DEFAULT_CAPTURE_MODE, source: "default" };
}

const isDeclined = ({ attendees }: Pick<CalendarEvent, "attendees">): boolean =>
	storedObjects(attendees).some(({ self, responseStatus }) => self === true && responseStatus === "declined");
