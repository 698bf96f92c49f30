/*
 * Passes two answers about meetings on to the detection engine: the reply to a notification, and
 * the wish to join a calendar meeting. Both run inside attempt, each with its own failure text and
 * the scope they share.
 */
import type { notices } from "#bridge/contract/notices.ts";
import type { HandlersOf } from "#bridge/define.ts";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import type { MeetingDetectionEngine } from "#helpers/meetings/detection/meetingDetectionEngine.ts";
import { attempt } from "#utils/lib/attempt.ts";

interface MeetingOffersNeeds {
	meetingDetectionEngine: Pick<MeetingDetectionEngine, "handleNotificationResponse" | "joinCalendarMeeting">;
}

/** Meetings that somebody wants to be recorded. */
export const meetingOffersHandlers = ({ meetingDetectionEngine: detection }: MeetingOffersNeeds) =>
	({
		meetingNotificationRespond: (detectionId, action) =>
			attempt(
				debugLogger,
				{ failure: "Error handling notification response", scope: "meeting" },
				async () => {
					// Awaited, so that a rejection lands inside attempt and success is told only
					// when the engine is through.
					await detection.handleNotificationResponse(detectionId, action);
					return { success: true as const };
				},
			),
		joinCalendarMeeting: (eventId) =>
			attempt(debugLogger, { failure: "A meeting can't be joined", scope: "meeting" }, () =>
				detection.joinCalendarMeeting(eventId),
			),
	}) satisfies Partial<HandlersOf<typeof notices>>;
