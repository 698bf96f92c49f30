/*
 * Keeps the meetings of the connected Google accounts up to date in the local store and lets the
 * prompts for them start from there. A reading takes the selected calendars from the store, has
 * `sync` fetch each one through the API with a token from `oauth`, then tells the windows and sets
 * the timer for the next meeting. `pass` holds the reading in progress, so that two never overlap.
 * An interval repeats the readings, and `consecutiveFailures` stretches it. The list of calendars
 * has to be read before their events, because it decides which ones are selected.
 */
import { debugLogger } from "#helpers/app/debugLogger.ts";
import type { DatabaseManager } from "#helpers/store/databaseManager.ts";
import type { CalendarEvent, GoogleCalendar, GoogleCalendarTokenRow } from "#types/calendar.ts";
import type {
	CalendarConnectionStatus,
	CalendarRefreshResult,
	GoogleCalendarAccount,
	HostedCalendarTokens,
} from "#types/calendarAccounts.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { CalendarApi, GoogleApiError } from "./calendar/calendarApi.ts";
import { CalendarSync } from "./calendar/calendarSync.ts";
import { GOOGLE, type GoogleAddresses } from "./calendar/googleAddresses.ts";
import { CALENDAR_SCOPE, GoogleCalendarOAuth } from "./calendar/googleCalendarOAuth.ts";
import { HostedRefresh } from "./calendar/hostedRefresh.ts";
import { type MeetingNeeds, MeetingTimers } from "./calendar/meetingTimers.ts";

const SYNC_INTERVAL_MS = 120_000;
/**
 * Upper end of the back-off: half an hour, however often the store has failed.
 */
const LONGEST_INTERVAL_MS = 1_800_000;
/** Who is late for a meeting doesn't wait any longer for Google. */
const READING_LIMIT_MS = 10_000;
const OFFLINE_PAUSE_MS = 3000;
const FOCUS_PAUSE_MS = 30_000;
const HOUR_MS = 3_600_000;
const PRIMARY_ONLY = "gcal_primary_only";

interface CalendarNeeds extends MeetingNeeds {
	databaseManager: DatabaseManager;
	env?: NodeJS.ProcessEnv;
	google?: GoogleAddresses;
}

/** The user's Google accounts: who is connected, when their calendars are read, and what starts from them. */
export class GoogleCalendarManager {
	/**
	 * Undefined means stopped. Whatever finishes later looks at this before it sets a new
	 * interval.
	 */
	private syncInterval: NodeJS.Timeout | undefined;
	/**
	 * The power of two by which the interval is stretched. A changed value has no effect until
	 * `_syncRegularly` runs again.
	 */
	private consecutiveFailures = 0;
	private lastFocusSync = 0;
	/**
	 * The reading in progress, shared by whoever asks for one, or null.
	 */
	private pass: Promise<void> | null = null;
	/** The latest reading got no answer for some calendar. */
	private isOffline = false;
	private readonly store: DatabaseManager;
	private readonly oauth: GoogleCalendarOAuth;
	private readonly sync: CalendarSync;
	private readonly meetings: MeetingTimers;
	private readonly hostedRefresh: HostedRefresh;

	constructor(private readonly needs: CalendarNeeds) {
		const { google = GOOGLE } = needs;
		this.store = needs.databaseManager;
		this.meetings = new MeetingTimers(needs);
		this.hostedRefresh = new HostedRefresh(needs.broadcastToWindows);
		this.oauth = new GoogleCalendarOAuth({
			...needs,
			// Accounts of the hosted sign-in are renewed by a window, so the token flow comes back
			// here for them.
			refreshHosted: (account) => this._refreshHosted(account),
		});
		const api = new CalendarApi({
			address: google.calendar,
			getToken: (email, options) => this.oauth.getValidAccessToken(email, options),
			onRefused: (email) => {
				// Only hosted accounts are reported as lost here.
				if (email && this._isHosted(email)) this._tellLost(email);
			},
		});
		this.sync = new CalendarSync(this.store, api);
	}

	start(): void {
		if (!this._isConnected()) return;
		// The interval comes first, so that readings go on even when the initial one fails.
		// Calling `start` again replaces it and never leaves two running.
		this._syncRegularly();
		const read = async () => {
			await this.fetchCalendars();
			await this.syncEvents();
		};
		inBackground(debugLogger, "Initial calendar sync", this._catchUp(read));
	}
	/**
	 * A reading in progress isn't broken off. It may still end after this, which is why its
	 * handlers check `syncInterval`.
	 */
	stop(): void {
		clearInterval(this.syncInterval);
		this.syncInterval = undefined;
		this.meetings.stop();
	}

	syncOnFocus(): void {
		inBackground(debugLogger, "Focus-triggered sync", async () => {
			if (Date.now() - this.lastFocusSync < FOCUS_PAUSE_MS || !this._isConnected()) return;
			// Noted before the reading, so that a second focus while it runs is held off as well.
			this.lastFocusSync = Date.now();
			await this.syncEvents();
			// Only reached when the reading succeeded, which shows that the store works again.
			this._endBackOff();
		});
	}
	onWakeFromSleep(): void {
		inBackground(debugLogger, "Post-wake sync", async () => {
			// A reading from before the sleep may still be open, so it's waited for and another
			// one is made.
			await this._catchUp(() => this._syncAnew());
			if (this._isConnected()) this._syncRegularly();
		});
	}
	/**
	 * Meetings may have been cancelled or moved while nobody looked, so what Google says comes first. After a sleep the
	 * network takes some seconds to come back.
	 */
	private async _catchUp(read: () => Promise<void>): Promise<void> {
		// Has to come before the reading, or a meeting that has meanwhile been cancelled could
		// begin while Google is still being asked.
		this.meetings.holdBack(READING_LIMIT_MS);
		await read();
		// Tries again only when no answer came; a refusal is an answer. If each try fails at once,
		// they come at about 0, 3, 6 and 9 seconds, and one more after the pause that outlasts the
		// limit. Without selected calendars `isOffline` is false and the loop ends.
		while (this.isOffline && this.meetings.isHeldBack) {
			await new Promise((resolve) => setTimeout(resolve, OFFLINE_PAUSE_MS));
			await read();
		}
		this.consecutiveFailures = 0;
		this.meetings.goOn();
	}

	setMeetingPromptHandler: MeetingTimers["setMeetingPromptHandler"] = (handler) =>
		this.meetings.setMeetingPromptHandler(handler);
	getActiveMeetingState = () => this.meetings.getActiveMeetingState();
	onMeetingMarked = (eventId: string): void => this.meetings.onMeetingMarked(eventId);
	isRecordedByItself = (eventId: string): boolean =>
		this._isConnected() && this.meetings.isRecordedByItself(eventId);
	onRecordingStopped: MeetingTimers["onRecordingStopped"] = (eventId, isPerhaps) =>
		this.meetings.onRecordingStopped(eventId, isPerhaps);

	async startOAuth(): Promise<{ email: string }> {
		const { email } = await this.oauth.startOAuthFlow();
		await this._welcome(email);
		return { email };
	}
	/** Connects an account with the tokens of the hosted sign-in. */
	async linkSupabaseGoogleAccount(tokens: HostedCalendarTokens): Promise<{ email: string }> {
		const { email, expiresAt } = tokens;
		// An expiry in the past is dropped, and `_saveHosted` then assumes an hour from now. Kept
		// as it is, it would make the token due for renewal at once.
		this._saveHosted(email, { ...tokens, expiresAt: expiresAt > Date.now() ? expiresAt : undefined });
		await this._welcome(email);
		return { email };
	}
	answerRefresh = (requestId: string, result: CalendarRefreshResult): void =>
		this.hostedRefresh.settle(requestId, result);

	/** Without an address every account goes. What the user marked stays. */
	disconnect(email?: string): void {
		if (email) return this.removeAccount(email);
		this.stop();
		this.store.clearCalendarData();
		this.meetings.forgetStarted();
		this._tellAccounts();
	}
	disconnectSupabaseAccounts(): void {
		// The list is a copy made before the loop, so removing accounts doesn't disturb it.
		for (const { email } of this._hostedAccounts()) this.removeAccount(email);
	}
	async revokeAllTokens(): Promise<void> {
		// Comes before `disconnect`, which clears the accounts along with their tokens. A failure
		// is logged and the accounts go all the same.
		await this.oauth
			.revokeAll()
			.catch((error: unknown) =>
				debugLogger.error("Error revoking Google tokens", { error: errorMessage(error) }, "gcal"),
			);
		this.disconnect();
	}

	getConnectionStatus(): CalendarConnectionStatus {
		const accounts = this.store.getGoogleAccounts();
		return { connected: accounts.length > 0, accounts, email: accounts[0]?.email ?? null };
	}
	getCalendars(): GoogleCalendar[] {
		return this.store.getGoogleCalendars();
	}
	getUpcomingEvents(windowMinutes?: number): CalendarEvent[] {
		return this.store.getUpcomingEvents(windowMinutes);
	}

	/** Lasts until the list of calendars is read again. */
	async setCalendarSelection(calendarId: string, isSelected: boolean): Promise<void> {
		this.store.updateCalendarSelection(calendarId, isSelected);
		await this._syncAnew();
		this.consecutiveFailures = 0;
	}
	/** Whether of each account only its own calendar counts. */
	async setPrimaryOnly(value: boolean): Promise<void> {
		if (value === this._isPrimaryOnly()) return;
		this.store.setAppMeta(PRIMARY_ONLY, value ? 1 : 0);
		// The choice is stored by now and applies as soon as an account is connected.
		if (!this._isConnected()) return;
		await this.fetchCalendars();
		this.meetings.forgetStarted();
		await this._syncAnew();
		// `_syncSelected` tells nothing when no calendar is selected, yet `fetchCalendars` may
		// just have removed events that windows still show.
		this.needs.broadcastToWindows("gcal-events-synced", {});
	}

	/** Whoever asks while calendars are read waits for the same reading. */
	syncEvents(): Promise<void> {
		// Cleared after a failure too, otherwise each later caller would get the same old
		// rejection.
		this.pass ??= this._syncSelected().finally(() => {
			this.pass = null;
		});
		return this.pass;
	}
	/** A reading that runs may have begun before the change that is to be seen. */
	private async _syncAnew(): Promise<void> {
		await this.pass?.catch(() => {}); // whoever began it hears of its failure
		// Several callers may have waited for the same old reading. The first to go on begins the
		// new one and the others join it.
		await this.syncEvents();
	}
	private async _syncSelected(): Promise<void> {
		// Outside the `try` on purpose: when the store can't be read, the whole reading fails and
		// the interval backs off. Errors of a single calendar are caught below, and the next
		// calendar is still read.
		const calendars = this.store.getSelectedCalendars();
		this.isOffline = false;
		for (const calendar of calendars) {
			try {
				await this.sync.syncCalendar(calendar);
			} catch (error) {
				// A `GoogleApiError` means that Google answered, if only with a refusal such as
				// 429. Whatever else is thrown counts as no answer and makes `_catchUp` try again.
				this.isOffline ||= !(error instanceof GoogleApiError);
				const details = { calendarId: calendar.id, error: errorMessage(error) };
				debugLogger.error("Error syncing calendar", details, "gcal");
			}
		}
		if (calendars.length === 0) return;
		this.needs.broadcastToWindows("gcal-events-synced", {});
		this.meetings.scheduleNextMeeting();
	}

	private async fetchCalendars(accounts: GoogleCalendarAccount[] = this.store.getGoogleAccounts()) {
		for (const { email } of accounts) await this.sync.readCalendarsOf(email);
		// The selection follows from the list just read, so it has to come after it, and the
		// events of deselected calendars can only be removed once the selection is settled.
		this.store.applyPrimaryOnlyToSelection(this._isPrimaryOnly());
		this.store.removeEventsFromDeselectedCalendars();
	}

	/** Google being away fails no pass; when the store can't be written, less and less often is enough. */
	private _syncRegularly(): void {
		clearInterval(this.syncInterval);
		// No failure gives 2 minutes, one gives 4, three give 16. Four would give 32 and are cut
		// to 30.
		const period = Math.min(SYNC_INTERVAL_MS * 2 ** this.consecutiveFailures, LONGEST_INTERVAL_MS);
		const details = { period, failures: this.consecutiveFailures };
		debugLogger.debug("Calendar sync scheduled", details, "gcal");
		this.syncInterval = setInterval(() => {
			this.syncEvents().then(
				() => this._endBackOff(),
				(error: unknown) => {
					this.consecutiveFailures++;
					debugLogger.error("Calendar sync failed", { error: errorMessage(error) }, "gcal");
					// An interval can't change its period, so it's replaced by a longer one.
					if (this.syncInterval) this._syncRegularly(); // unless it was stopped meanwhile
				},
			);
		}, period);
	}
	private _endBackOff(): void {
		// With nothing to undo the interval is left alone. Setting it anew after each success
		// would start its period over.
		if (this.consecutiveFailures === 0) return;
		this.consecutiveFailures = 0;
		if (this.syncInterval) this._syncRegularly();
	}

	/** Known before any window has told it: else each start would drop the events of all other calendars. */
	private _isPrimaryOnly(): boolean {
		// The stored value comes back as text. A key that was never written isn't "0" and so
		// counts as yes.
		return this.store.getAppMeta(PRIMARY_ONLY) !== "0";
	}
	private _isConnected(): boolean {
		return this.store.getGoogleAccounts().length > 0;
	}
	private _hostedAccounts() {
		return this.store.getGoogleAccounts().filter(({ provider }) => provider === "supabase");
	}
	private _isHosted(email: string): boolean {
		return this._hostedAccounts().some((account) => account.email === email);
	}
	private async _welcome(email: string): Promise<void> {
		// Reads the list of the new account only; those of the others stay as they are in the
		// store.
		await this.fetchCalendars([{ email }]);
		await this._syncAnew();
		this.consecutiveFailures = 0;
		this._syncRegularly();
		this._tellAccounts();
	}
	private removeAccount(email: string): void {
		this.store.removeGoogleAccount(email);
		this._tellAccounts();
		// Other accounts still need the interval and the timers, so these stop only with the last
		// one.
		if (this._isConnected()) return;
		this.stop();
		this.meetings.forgetStarted();
	}
	private _tellAccounts(): void {
		this.needs.broadcastToWindows("gcal-connection-changed", { accounts: this.store.getGoogleAccounts() });
	}

	/** An account that no window can renew goes. */
	private async _refreshHosted({ google_email: email }: GoogleCalendarTokenRow): Promise<string> {
		const renewed = await this.hostedRefresh.ask(email);
		// Saving the token now would bring back an account that was removed while the window was
		// asked.
		if (!this._isHosted(email)) throw new Error(`No Google tokens found for ${email}`); // removed meanwhile
		if (renewed?.accessToken)
			return this._saveHosted(email, { ...renewed, accessToken: renewed.accessToken });
		// Before the removal, so that the message still lists the account that has to be connected
		// again. `removeAccount` then sends the list without it.
		this._tellLost(email);
		this.removeAccount(email);
		throw new Error("Supabase token refresh returned no access token");
	}
	private _saveHosted(
		google_email: string,
		{ accessToken, refreshToken, expiresAt }: Partial<HostedCalendarTokens> & { accessToken: string },
	): string {
		this.store.saveGoogleTokens({
			google_email,
			access_token: accessToken,
			refresh_token: refreshToken,
			expires_at: expiresAt ?? Date.now() + HOUR_MS,
			scope: CALENDAR_SCOPE,
			provider: "supabase",
		});
		return accessToken;
	}
	private _tellLost(email: string): void {
		debugLogger.warn("Google Calendar SSO account needs reconnect", { email }, "gcal");
		const accounts = this.store.getGoogleAccounts();
		this.needs.broadcastToWindows("gcal-connection-changed", { accounts, needsReconnect: true, email });
	}
}
