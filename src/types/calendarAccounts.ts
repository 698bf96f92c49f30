/** Connected calendar accounts, and the tokens of those that were linked through the hosted sign-in. */
export interface GoogleCalendarAccount {
	email: string;
	provider?: string;
	/** Set by windows, on the account that a change names. */
	needsReconnect?: boolean;
}

export interface CalendarConnectionStatus {
	connected: boolean;
	/** Missing when the accounts could not be read. */
	accounts?: GoogleCalendarAccount[];
	/** The first account's. */
	email: string | null;
}
export interface CalendarConnectionChange {
	accounts: GoogleCalendarAccount[];
	/** The account of `email` lost its access. */
	needsReconnect?: true;
	email?: string;
}

export interface HostedCalendarTokens {
	email: string;
	accessToken: string;
	refreshToken: string | null;
	expiresAt: number;
}
/** null: the window could not refresh. */
export type CalendarRefreshResult = Partial<Omit<HostedCalendarTokens, "email">> | null;
