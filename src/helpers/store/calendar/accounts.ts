import { IN_LIST, type StoreContext } from "#helpers/store/storeContext.ts";
import type { CalendarProvider, GoogleCalendarTokenRow } from "#types/calendar.ts";
import { forgetWholeReadings, readOthersAnew } from "./events.ts";

export interface CalendarSecrets {
	access_token?: string;
	refresh_token?: string;
}
type SecretsWritten = { success: boolean; code?: string };
/** Keeps the secrets of all accounts encrypted outside the database. Nothing here raises; writes are on disk at once. */
export interface CalendarTokenStore {
	readTokens(email: string): CalendarSecrets | null;
	writeTokens(email: string, secrets: CalendarSecrets): SecretsWritten;
	/** Removes those of all other accounts. */
	keepTokensOf(emails: readonly string[]): SecretsWritten;
	removeAll(): SecretsWritten;
}

interface GoogleTokens {
	google_email: string;
	access_token: string;
	refresh_token?: string | null;
	expires_at: number;
	scope: string;
	provider?: CalendarProvider | null;
}

export type CalendarAccountsStore = ReturnType<typeof calendarAccountsStore>;

export const calendarAccountsStore = (ctx: StoreContext, tokens: CalendarTokenStore) => {
	/** Secrets that could not be encrypted. They never go to the table, so the account is connected again after a restart. */
	const unsaved = new Map<string, CalendarSecrets>();
	const done = { success: true as const };

	const keep = (email: string, secrets: CalendarSecrets): boolean => {
		const { success, code } = tokens.writeTokens(email, secrets);
		if (success) unsaved.delete(email);
		else {
			if (code === "NO_SECURE_STORAGE" && !unsaved.has(email)) {
				const message =
					"No keyring available — calendar tokens are kept in memory until the application ends";
				ctx.log.error(message, { code }, "gcal");
			}
			unsaved.set(email, secrets);
		}
		return success;
	};

	const secretsOf = (row: CalendarSecrets | undefined): CalendarSecrets => ({
		...(row?.access_token && { access_token: row.access_token }),
		...(row?.refresh_token && { refresh_token: row.refresh_token }),
	});

	/** Older releases kept secrets in the columns; what stands there is newer than what is encrypted, and moves over. */
	const withSecrets = (row: GoogleCalendarTokenRow): GoogleCalendarTokenRow => {
		const email = row.google_email;
		if (!email) return row;
		const legacy = secretsOf(row);
		const pending = { ...legacy, ...unsaved.get(email) };
		const secrets = { ...tokens.readTokens(email), ...pending };
		if (Object.keys(pending).length > 0 && keep(email, secrets) && Object.keys(legacy).length > 0) {
			clearColumns(email);
			ctx.log.info("Migrated calendar tokens to encrypted storage", undefined, "gcal");
		}
		return { ...row, ...secrets };
	};
	const clearColumns = ctx.attemptOr(
		"Failed to blank legacy calendar token columns",
		"gcal",
		() => undefined,
		(email: string): void => {
			ctx
				.sql("UPDATE google_calendar_tokens SET access_token = '', refresh_token = '' WHERE google_email = ?")
				.run(email);
		},
	);
	const rows = () => ctx.sql<GoogleCalendarTokenRow>("SELECT * FROM google_calendar_tokens");
	const connected = () =>
		rows()
			.all()
			.flatMap(({ google_email }) => google_email || []);
	const rowOf = (email: string) =>
		ctx.sql<GoogleCalendarTokenRow>("SELECT * FROM google_calendar_tokens WHERE google_email = ?").get(email);

	return {
		/** Without a refresh token the one that is held stays. */
		saveGoogleTokens: ctx.attempt("Error saving Google tokens", "gcal", (account: GoogleTokens) => {
			const email = account.google_email;
			const held = { ...tokens.readTokens(email), ...secretsOf(rowOf(email)), ...unsaved.get(email) };
			const refreshToken = account.refresh_token?.trim() || held.refresh_token;
			const isKept = keep(email, {
				access_token: account.access_token,
				...(refreshToken && { refresh_token: refreshToken }),
			});
			const { expires_at, scope } = account;
			// An older release has left it in the table: without a keyring it is all that the next start will have.
			const leavesRefreshToken = isKept ? 0 : 1;
			const provider = account.provider || "direct";
			// Not an upsert: a table from before addresses were unique may hold one twice.
			const { changes } = ctx
				.sql(
					`UPDATE google_calendar_tokens SET access_token = '',
						refresh_token = iif(:leavesRefreshToken, refresh_token, ''), expires_at = :expires_at,
						scope = :scope, provider = :provider, updated_at = datetime('now') WHERE google_email = :email`,
				)
				.run({ email, expires_at, scope, provider, leavesRefreshToken });
			if (changes === 0) {
				ctx
					.sql(
						`INSERT INTO google_calendar_tokens
							(google_email, access_token, refresh_token, expires_at, scope, provider)
						VALUES (:email, '', '', :expires_at, :scope, :provider)`,
					)
					.run({ email, expires_at, scope, provider });
			}
			return done;
		}),

		getGoogleTokens: ctx.attempt("Error getting Google tokens", "gcal", () => {
			const row = rows().get();
			return row ? withSecrets(row) : null;
		}),

		getGoogleTokensByEmail: ctx.attempt("Error getting Google tokens by email", "gcal", (email: string) => {
			const row = rowOf(email);
			return row ? withSecrets(row) : null;
		}),

		getAllGoogleTokens: ctx.attempt("Error getting all Google tokens", "gcal", () => {
			const emails = connected();
			// While the keyring was locked, a removed account's secrets could not be taken out.
			if (emails.length > 0) tokens.keepTokensOf(emails);
			return rows().all().map(withSecrets);
		}),

		getGoogleAccounts: ctx.attempt("Error getting Google accounts", "gcal", () =>
			ctx
				.sql<{ email: string; provider: CalendarProvider }>(
					"SELECT google_email AS email, provider FROM google_calendar_tokens ORDER BY created_at, id",
				)
				.all(),
		),

		/** What the user marked for its events stays. */
		removeGoogleAccount: ctx.attempt("Error removing Google account", "gcal", (email: string) => {
			ctx.transaction(() => {
				const calendars = ctx
					.sql<{ id: string }>("DELETE FROM google_calendars WHERE account_email = ? RETURNING id")
					.all(email);
				ctx
					.sql(`DELETE FROM calendar_events WHERE calendar_id ${IN_LIST}`)
					.run(JSON.stringify(calendars.map(({ id }) => id)));
				ctx.sql("DELETE FROM google_calendar_tokens WHERE google_email = ?").run(email);
				forgetWholeReadings(ctx);
				readOthersAnew(ctx);
			});
			unsaved.delete(email);
			tokens.keepTokensOf(connected());
			return done;
		}),

		deleteGoogleTokens: ctx.attempt("Error deleting Google tokens", "gcal", () => {
			ctx.sql("DELETE FROM google_calendar_tokens").run();
			unsaved.clear();
			tokens.removeAll();
			return done;
		}),

		clearCalendarData: ctx.attempt("Error clearing calendar data", "gcal", () => {
			ctx.transaction(() => {
				for (const table of ["calendar_events", "google_calendars", "google_calendar_tokens"]) {
					ctx.sql(`DELETE FROM ${table}`).run();
				}
				forgetWholeReadings(ctx);
			});
			unsaved.clear();
			tokens.removeAll();
			return done;
		}),
	};
};
