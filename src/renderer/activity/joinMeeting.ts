import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import type { CalendarEvent } from "#types/calendar.ts";
import { resolveMeetingLink } from "#utils/integrations/meetingLink.ts";
import { inBackground } from "#utils/lib/inBackground.ts";

/** Opens the call, if there is one, and records into the meeting's note. */
export function joinMeeting(event: Pick<CalendarEvent, "id" | "hangout_link" | "conference_data">): void {
	const link = resolveMeetingLink(event);
	if (link) inBackground(logger, "Opening a call", bridge.openExternal(link));
	inBackground(logger, "Recording a meeting", bridge.joinCalendarMeeting(event.id));
}
