import type { CalendarCaptureMode, CalendarEvent } from "#types/calendar.ts";

/** Calendars can't be connected yet, so there is no account to follow or to sign out. */
export class GoogleCalendarManager {
	start(): void {}
	stop(): void {}
	syncOnFocus(): void {}
	onWakeFromSleep(): void {}
	setMeetingPromptHandler(_handler: (event: CalendarEvent, mode: CalendarCaptureMode) => void): void {}
	async revokeAllTokens(): Promise<void> {}
}
