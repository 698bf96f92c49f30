import type { DatabaseManager } from "#helpers/store/databaseManager.ts";
import type { CalendarCaptureMode, CalendarEvent, GoogleCalendar } from "#types/calendar.ts";
import type { CalendarConnectionStatus } from "#types/calendarAccounts.ts";

type Store = Pick<DatabaseManager, "getGoogleAccounts" | "getGoogleCalendars" | "getUpcomingEvents">;

/** Calendars can't be connected or synced yet; what an earlier version has stored can be read. */
export class GoogleCalendarManager {
	/** Of each account only its own calendar counts. */
	private primaryOnly = true;

	constructor(private readonly databaseManager: Store) {}

	start(): void {}
	stop(): void {}
	syncOnFocus(): void {}
	onWakeFromSleep(): void {}
	setMeetingPromptHandler(_handler: (event: CalendarEvent, mode: CalendarCaptureMode) => void): void {}
	async revokeAllTokens(): Promise<void> {}

	getConnectionStatus(): CalendarConnectionStatus {
		const accounts = this.databaseManager.getGoogleAccounts();
		return { connected: accounts.length > 0, accounts, email: accounts[0]?.email ?? null };
	}
	getCalendars(): GoogleCalendar[] {
		return this.databaseManager.getGoogleCalendars();
	}
	getUpcomingEvents(windowMinutes?: number): CalendarEvent[] {
		return this.databaseManager.getUpcomingEvents(windowMinutes);
	}

	/** Counts from the next time that calendars are read. */
	async setPrimaryOnly(value: boolean): Promise<void> {
		if (value === this.primaryOnly) return;
		if (this.getConnectionStatus().connected) throw new Error("Calendars can't be synced yet");
		this.primaryOnly = value;
	}
}
