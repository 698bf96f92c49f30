/*
 * Signs a Google account in through the browser, stores its tokens and hands out access tokens
 * that still have time left. The sign-in waits on a loopback address for an authorization code,
 * trades it together with a PKCE verifier, and saves the result under the email in the ID token;
 * the browser's last page is sent at the end, whatever the outcome. Later calls read the stored
 * row and renew it when it is nearly over, directly at Google or through the hosted route,
 * depending on the row's provider. The map of running renewals is the state that concurrent
 * callers share.
 */
import { createHash, randomBytes } from "node:crypto";
import { z } from "zod";
import { i18nMain } from "#helpers/app/i18nMain.ts";
import type { DatabaseManager } from "#helpers/store/databaseManager.ts";
import { proxyFetch } from "#shell/messages/proxyFetch.ts";
import type { GoogleCalendarTokenRow } from "#types/calendar.ts";
import { GOOGLE, type GoogleAddresses, REQUEST_TIMEOUT_MS, readJson } from "./googleAddresses.ts";
import { waitForReturn } from "./loopbackReturn.ts";

const SCOPES = "https://www.googleapis.com/auth";
export const CALENDAR_SCOPE = `openid email ${SCOPES}/calendar.events.readonly ${SCOPES}/calendar.calendarlist.readonly`;
const OAUTH_TIMEOUT_MS = 120_000;
/** Tokens are renewed before they run out on the way. */
const RESERVE_MS = 300_000;
/** What the page that ends the sign-in calls the application. */
const PROTOCOL_BY_CHANNEL: Record<string, string> = {
	development: "orvasi-dev",
	staging: "orvasi-staging",
};

/**
 * A field of the wrong type counts as absent instead of failing the whole reply, so the checks
 * further down see undefined and give their own errors.
 */
const text = z.string().optional().catch(undefined);
const tokenReply = z.object({
	error: text,
	error_description: text,
	access_token: text,
	refresh_token: text,
	id_token: text,
	scope: text,
	expires_in: z.number().optional().catch(undefined),
});
type TokenReply = z.infer<typeof tokenReply>;

interface OAuthNeeds {
	databaseManager: Pick<
		DatabaseManager,
		"saveGoogleTokens" | "getGoogleTokens" | "getGoogleTokensByEmail" | "getAllGoogleTokens"
	>;
	openExternal(url: string): Promise<void>;
	/** For accounts that were linked through the hosted sign-in: only windows can renew their tokens. */
	refreshHosted(account: GoogleCalendarTokenRow): Promise<string>;
	env?: NodeJS.ProcessEnv;
	google?: GoogleAddresses;
}

/** Connects Google accounts for reading calendars, and keeps their access alive. */
export class GoogleCalendarOAuth {
	/** By account. */
	private readonly refreshing = new Map<string, Promise<string>>();
	private readonly env: NodeJS.ProcessEnv;
	private readonly google: GoogleAddresses;

	constructor(private readonly needs: OAuthNeeds) {
		this.env = needs.env ?? process.env;
		this.google = needs.google ?? GOOGLE;
	}

	async startOAuthFlow(): Promise<{ email: string }> {
		const clientId = this._clientId();
		// Stays in this process until the code is exchanged; the browser carries just its SHA-256
		// hash, so a code caught on the way can't be redeemed without it. 32 bytes make 43
		// base64url characters, the shortest verifier PKCE allows.
		const verifier = randomBytes(32).toString("base64url");
		const state = randomBytes(32).toString("hex");
		const { values, redirectUri, response } = await waitForReturn({
			state,
			timeoutMs: OAUTH_TIMEOUT_MS,
			// The address can be built only here: the port is known once the local server listens.
			// Asking for offline access with renewed consent makes Google send a refresh token
			// also for an account that agreed before.
			open: (redirect_uri) => {
				const query = new URLSearchParams({
					client_id: clientId,
					redirect_uri,
					response_type: "code",
					scope: CALENDAR_SCOPE,
					access_type: "offline",
					prompt: "consent",
					state,
					code_challenge: createHash("sha256").update(verifier).digest("base64url"),
					code_challenge_method: "S256",
				});
				return this.needs.openExternal(`${this.google.signIn}?${query.toString()}`);
			},
		});
		// Assumes failure until the tokens are stored. Whatever throws without setting a code of
		// its own, such as a network error during the exchange, ends as "server_error" or as the
		// error the browser brought.
		let failure = values.get("error") || "server_error";
		try {
			if (values.has("error")) throw new Error(`OAuth error: ${failure}`);
			const reply = await this.exchangeCodeForTokens(values.get("code") ?? "", redirectUri, verifier);
			if (reply.error) {
				failure = "token_exchange_failed";
				throw new Error(`Token exchange failed: ${reply.error_description || reply.error}`);
			}
			const email = emailOf(reply.id_token);
			if (!email) {
				failure = "no_email";
				throw new Error("Could not extract email from Google OAuth response");
			}
			// The scope given here counts if the reply names none. A reply without an access token
			// throws in here, while `failure` is still set, so the browser isn't told of a
			// success.
			this._save({ google_email: email, scope: CALENDAR_SCOPE, provider: "direct" }, reply);
			failure = "";
			return { email };
		} finally {
			// Runs after success and failure alike, because the browser's request is still open
			// and would go on loading without an answer. If the wait itself timed out there is no
			// request to answer, and this block isn't reached.
			const page = this._lastPage(failure);
			response.writeHead(page.status, page.headers).end(page.body);
		}
	}

	private _clientId(): string {
		const { GOOGLE_CALENDAR_CLIENT_ID: id } = this.env;
		if (!id) throw new Error("Google Calendar is not configured: GOOGLE_CALENDAR_CLIENT_ID is unset");
		return id;
	}

	/** The token of the account, or of the first one, renewed if need be. */
	async getValidAccessToken(email: string | null, { forceRefresh = false } = {}): Promise<string> {
		const { databaseManager: store } = this.needs;
		const account = email ? store.getGoogleTokensByEmail(email) : store.getGoogleTokens();
		if (!account) throw new Error(`No Google tokens found${email ? ` for ${email}` : ""}`);
		// With an expiry at 12:00, the stored token is still handed out at 11:55 sharp and renewed
		// from then on.
		if (!forceRefresh && account.expires_at - RESERVE_MS >= Date.now()) return account.access_token;
		const name = account.google_email;
		// Nothing is awaited between this look and the `set` below, so two callers can't both
		// start a renewal for one account. A forced call joins a running one, too.
		const running = this.refreshing.get(name);
		if (running) return running;
		const refresh =
			account.provider === "supabase" ? this.needs.refreshHosted(account) : this._refresh(account);
		this.refreshing.set(name, refresh);
		try {
			return await refresh;
		} finally {
			// Also after a failure: those who waited get the same error, but the next call tries
			// afresh.
			this.refreshing.delete(name);
		}
	}

	/** Google forgets the whole grant; a token that has run out would revoke nothing. */
	async revokeAll(): Promise<void> {
		// An access token that has run out gives way to the refresh token, if there is one;
		// otherwise the access token is sent, run out or not.
		const tokens = this.needs.databaseManager
			.getAllGoogleTokens()
			.map((row) => (row.expires_at <= Date.now() && row.refresh_token) || row.access_token);
		// One account whose request fails or times out doesn't keep the others from being revoked,
		// and the caller isn't told of it. The stored rows stay.
		await Promise.allSettled(
			tokens.filter(Boolean).map((token) => this._post(this.google.revoke, { token })),
		);
	}

	private exchangeCodeForTokens(code: string, redirect_uri: string, code_verifier: string) {
		return this._askForTokens({ code, redirect_uri, grant_type: "authorization_code", code_verifier });
	}

	private async _refresh(account: GoogleCalendarTokenRow): Promise<string> {
		const { refresh_token, google_email } = account;
		if (!refresh_token) throw new Error("Token refresh failed: no refresh_token stored");
		const reply = await this._askForTokens({ refresh_token, grant_type: "refresh_token" });
		if (reply.error) throw new Error(`Token refresh failed: ${reply.error_description || reply.error}`);
		// Saving would bring an account back that was removed meanwhile.
		if (!this.needs.databaseManager.getGoogleTokensByEmail(google_email))
			throw new Error(`No Google tokens found for ${google_email}`);
		// The stored scope is kept, whatever the reply says.
		return this._save(account, { ...reply, scope: account.scope });
	}

	private _save(
		account: Pick<GoogleCalendarTokenRow, "google_email" | "scope" | "provider">,
		{ access_token, refresh_token, expires_in = 3600, scope }: TokenReply,
	): string {
		if (!access_token) throw new Error("Google sent no access token");
		// `expires_in` counts seconds from now. Without it an hour is assumed, so that the token
		// is handed out for 55 minutes before it is renewed.
		this.needs.databaseManager.saveGoogleTokens({
			google_email: account.google_email,
			access_token,
			refresh_token, // without one the store keeps the one it has
			expires_at: Date.now() + expires_in * 1000,
			scope: scope || account.scope,
			provider: account.provider,
		});
		return access_token;
	}

	private async _askForTokens(fields: Record<string, string>): Promise<TokenReply> {
		const { GOOGLE_CALENDAR_CLIENT_SECRET: secret } = this.env;
		// An unset or empty secret spreads to nothing, so the field is left out rather than sent
		// empty.
		const client = { client_id: this._clientId(), ...(secret && { client_secret: secret }) };
		return tokenReply.parse(await readJson(await this._post(this.google.token, { ...client, ...fields })));
	}

	private _post(url: string, fields: Record<string, string>): Promise<Response> {
		return proxyFetch(url, {
			method: "POST",
			headers: { "content-type": "application/x-www-form-urlencoded" },
			body: new URLSearchParams(fields).toString(),
			signal: AbortSignal.timeout(REQUEST_TIMEOUT_MS),
		});
	}

	/** Where the browser ends: on the page of the maker's site, if there is one, else on one of ours. */
	private _lastPage(failure: string) {
		const { CORVALEN_OAUTH_CALLBACK_URL: address, CORVALEN_CHANNEL: channel = "production" } = this.env;
		if (!address) {
			const sentence = i18nMain.t(failure ? "calendar.signIn.failed" : "calendar.signIn.done");
			const headers = { "content-type": "text/html; charset=utf-8" };
			return { status: 200, headers, body: `<title>Corvalen</title><h1>${sentence}</h1>` };
		}
		const location = new URL(address);
		// A channel that isn't in the table, "production" among them, gets "orvasi". Other
		// parameters of the configured address stay.
		location.searchParams.set("protocol", PROTOCOL_BY_CHANNEL[channel] ?? "orvasi");
		if (failure) location.searchParams.set("gcal_error", failure);
		else location.searchParams.set("gcal_connected", "true");
		return { status: 302, headers: { location: location.href }, body: "" };
	}
}

/** The token comes from Google itself, over an encrypted line, so nobody needs to look at its signature. */
function emailOf(idToken = ""): string | null {
	try {
		// The claims are the second of the token's parts, which are separated by dots. A missing
		// token becomes an empty string here, which JSON.parse refuses, and so ends as null like
		// any other unreadable one.
		const claims: unknown = JSON.parse(Buffer.from(idToken.split(".")[1] ?? "", "base64url").toString());
		const email = claims instanceof Object && "email" in claims ? claims.email : null;
		return typeof email === "string" && email ? email : null;
	} catch {
		return null;
	}
}
