import type { CalendarCaptureMode, CalendarCaptureScope, CalendarEvent } from "#types/calendar.ts";
import { storedObjects } from "./storedObjects.ts";

export const CAPTURE_MODES: readonly CalendarCaptureMode[] = ["silent", "prompt", "auto"];
export const DEFAULT_CAPTURE_MODE: CalendarCaptureMode = "silent";

export const isValidCaptureMode = (value: unknown): value is CalendarCaptureMode =>
	CAPTURE_MODES.some((mode) => mode === value);
/** The others leave a meeting alone. */
export const shouldActOnCaptureMode = (mode: CalendarCaptureMode): boolean => mode !== "silent";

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
	const markOf = (scope: CalendarCaptureScope, id: string | null) => {
		const mark = id && lookup(scope, id);
		return isValidCaptureMode(mark) && { mode: mark, source: scope };
	};
	return (
		markOf("event", event.id) ||
		(!isDeclined(event) && markOf("series", event.recurring_event_id)) || {
			mode: DEFAULT_CAPTURE_MODE,
			source: "default",
		}
	);
}

const isDeclined = ({ attendees }: Pick<CalendarEvent, "attendees">): boolean =>
	storedObjects(attendees).some(({ self, responseStatus }) => self === true && responseStatus === "declined");
