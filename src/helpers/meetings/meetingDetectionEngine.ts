/*
 * Keeps the detection preferences in memory and hands them out. The notices about sign-in,
 * recording and meeting mode change nothing here, and the three ways to begin or offer a meeting
 * end in the same logged warning.
 */
import { debugLogger } from "#helpers/app/debugLogger.ts";
import type { CalendarEvent } from "#types/calendar.ts";
import type { MeetingDetectionPreferences } from "#types/meetings.ts";

const refuse = () => debugLogger.warn("Meetings can't be recorded yet", undefined, "meeting");

/** Calls aren't detected yet, and no meeting starts by itself. */
export class MeetingDetectionEngine {
	private preferences: MeetingDetectionPreferences = { processDetection: true, audioDetection: true };

	getPreferences(): MeetingDetectionPreferences {
		// A copy, so a caller who changes what it was given doesn't change what is kept.
		return { ...this.preferences };
	}
	setPreferences(changes: Partial<MeetingDetectionPreferences>): void {
		debugLogger.info("Updating detection preferences", changes, "meeting");
		// Keys that aren't given keep their value: { audioDetection: false } leaves
		// processDetection as it was.
		this.preferences = { ...this.preferences, ...changes };
	}
	setSignedInProvider(_isSignedIn: () => boolean): void {}
	start(): void {}
	stop(): void {}
	setUserRecording(_isRecording: boolean): void {}
	setMeetingModeActive(_isActive: boolean): void {}
	handleNotificationTimeout(): void {}
	startManualMeeting = refuse;
	autoStartCalendarMeeting = (_event: CalendarEvent): void => refuse();
	promptForCalendarMeeting = (_event: CalendarEvent): void => refuse();
}
