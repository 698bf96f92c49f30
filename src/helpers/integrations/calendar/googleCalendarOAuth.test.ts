import { createHash } from "node:crypto";
import { afterAll, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { openTestStore, tokensInMemory } from "#testing/openTestStore.ts";
import { startGoogle } from "#testing/standInGoogle.ts";
import { GoogleCalendarOAuth } from "./googleCalendarOAuth.ts";

let google: Awaited<ReturnType<typeof startGoogle>>;
beforeAll(async () => {
	google = await startGoogle();
});
afterAll(() => google.stop());
beforeEach(() => {
	google.asked.length = 0;
});

const claims = (value: object) => `header.${Buffer.from(JSON.stringify(value)).toString("base64url")}.signed`;
const granted = {
	access_token: "first",
	refresh_token: "again",
	id_token: claims({ email: "ann@example.com" }),
};

/** `browse` is what the user's browser does with the sign-in page. */
function openOAuth(browse: (signIn: URL) => Promise<unknown> = async () => {}, env: NodeJS.ProcessEnv = {}) {
	const { store, query } = openTestStore({ calendarTokens: tokensInMemory() });
	const oauth = new GoogleCalendarOAuth({
		databaseManager: store,
		google: google.addresses,
		refreshHosted: async () => "hosted",
		openExternal: async (url) => void browse(new URL(url)),
		env: { GOOGLE_CALENDAR_CLIENT_ID: "client", ...env },
	});
	return { oauth, store, query };
}
const comeBack = (signIn: URL, values: Record<string, string>, path = "/") => {
	const state = signIn.searchParams.get("state") ?? "";
	const query = new URLSearchParams({ state, ...values }).toString();
	return fetch(`${signIn.searchParams.get("redirect_uri")}${path}?${query}`, { redirect: "manual" });
};

test("a sign-in takes the first valid return, and nothing else ends it", async () => {
	google.tokenReply = granted;
	let signIn = new URL("http://localhost");
	const seen: Response[] = [];
	const { oauth, store, query } = openOAuth(
		async (page) => {
			signIn = page;
			seen.push(await comeBack(page, {}, "/favicon.ico"));
			seen.push(await comeBack(page, { state: "other", error: "access_denied" }));
			const twice = [comeBack(page, { code: "code" }), comeBack(page, { code: "code" })];
			seen.push(...(await Promise.allSettled(twice)).flatMap((one) => ("value" in one ? one.value : [])));
		},
		{
			CORVALEN_CHANNEL: "development",
			CORVALEN_OAUTH_CALLBACK_URL: "https://corvalen.example/done?gcal_error=x",
		},
	);
	expect(await oauth.startOAuthFlow()).toEqual({ email: "ann@example.com" });
	await vi.waitFor(() => expect(seen.some(({ status }) => status === 302)).toBe(true));

	const { redirect_uri, state, code_challenge, ...asked } = Object.fromEntries(signIn.searchParams);
	expect([...signIn.searchParams.keys()].join(" ")).toBe(
		"client_id redirect_uri response_type scope access_type prompt state code_challenge code_challenge_method",
	);
	expect(asked).toMatchObject({ client_id: "client", access_type: "offline", code_challenge_method: "S256" });
	expect([redirect_uri, state]).toEqual([
		expect.stringMatching(/^http:\/\/127\.0\.0\.1:\d+$/),
		expect.stringMatching(/^[0-9a-f]{64}$/),
	]);
	expect(await Promise.all(seen.slice(0, 2).map((page) => page.text()))).toEqual(
		Array(2).fill("<h1>Invalid request.</h1>"),
	);
	const { location } = Object.fromEntries(seen.find(({ status }) => status === 302)?.headers ?? []);
	expect(new URL(location ?? "").search).toBe("?gcal_error=x&protocol=orvasi-dev&gcal_connected=true");

	const exchanges = google.asked.map(({ values }) => Object.fromEntries(values));
	expect(exchanges).toEqual([
		{
			client_id: "client",
			code: "code",
			redirect_uri,
			grant_type: "authorization_code",
			code_verifier: expect.any(String),
		},
	]);
	expect(
		createHash("sha256")
			.update(exchanges[0]?.code_verifier ?? "")
			.digest("base64url"),
	).toBe(code_challenge);
	expect(store.getGoogleTokens()).toMatchObject({
		access_token: "first",
		refresh_token: "again",
		provider: "direct",
	});
	expect(JSON.stringify(query("SELECT * FROM google_calendar_tokens"))).not.toMatch(/first|again/);
});

test.each([
	["the user refuses", { error: "access_denied" }, granted, "OAuth error: access_denied"],
	[
		"the exchange is refused",
		{ code: "c" },
		{ error: "invalid_grant" },
		"Token exchange failed: invalid_grant",
	],
	[
		"no address comes",
		{ code: "c" },
		{ access_token: "a" },
		"Could not extract email from Google OAuth response",
	],
	["a page comes in place of tokens", { code: "c" }, "<html>", "Invalid JSON response: <html>"],
])("a sign-in fails when %s, and the browser says so", async (_case, values, reply, error) => {
	google.tokenReply = reply;
	const pages: Promise<string>[] = [];
	const { oauth, store } = openOAuth(async (page) =>
		pages.push(comeBack(page, values as Record<string, string>).then((last) => last.text())),
	);
	await expect(oauth.startOAuthFlow()).rejects.toThrow(error);
	expect(await pages[0]).toContain("could not be connected");
	expect(store.getGoogleAccounts()).toEqual([]);
});

test("without a client no browser opens, and nobody coming back ends the sign-in", async () => {
	const browse = vi.fn<() => Promise<void>>(async () => {});
	const { oauth } = openOAuth(browse, { GOOGLE_CALENDAR_CLIENT_ID: "" });
	await expect(oauth.startOAuthFlow()).rejects.toThrow("GOOGLE_CALENDAR_CLIENT_ID is unset");
	expect(browse).not.toHaveBeenCalled();

	vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
	const flow = openOAuth().oauth.startOAuthFlow();
	vi.advanceTimersByTime(120_000);
	vi.useRealTimers();
	await expect(flow).rejects.toThrow("OAuth flow timed out");
});

const MINUTE = 60_000;
const account = {
	google_email: "ann@example.com",
	access_token: "stored",
	refresh_token: "again",
	scope: "s",
};

test("a token is renewed once before it runs out, and keeps what the answer leaves out", async () => {
	const { oauth, store } = openOAuth();
	google.tokenReply = { access_token: "renewed" };
	store.saveGoogleTokens({ ...account, expires_at: Date.now() + 6 * MINUTE });
	expect(await oauth.getValidAccessToken(null)).toBe("stored");
	store.saveGoogleTokens({ ...account, expires_at: Date.now() + 4 * MINUTE });
	const both = [oauth.getValidAccessToken(account.google_email), oauth.getValidAccessToken(null)];
	expect(await Promise.all(both)).toEqual(["renewed", "renewed"]);
	expect(google.asked.map(({ values }) => values.get("refresh_token"))).toEqual(["again"]);
	const saved = store.getGoogleTokens();
	expect(saved).toMatchObject({ refresh_token: "again", scope: "s" });
	expect(Math.round(((saved?.expires_at ?? 0) - Date.now()) / MINUTE)).toBe(60);

	google.tokenReply = { error: "invalid_grant", error_description: "Token has been revoked." };
	const refused = oauth.getValidAccessToken(null, { forceRefresh: true });
	await expect(refused).rejects.toThrow("Token refresh failed: Token has been revoked.");
	await expect(oauth.getValidAccessToken("bob@example.com")).rejects.toThrow("for bob@example.com");
});

test("an account that is removed while its token is renewed doesn't come back", async () => {
	const { oauth, store } = openOAuth();
	google.tokenReply = { access_token: "renewed" };
	store.saveGoogleTokens({ ...account, expires_at: 0 });
	google.onRequest = () => void store.removeGoogleAccount(account.google_email);
	await expect(oauth.getValidAccessToken(null)).rejects.toThrow("No Google tokens found");
	google.onRequest = () => {};
	expect(store.getGoogleAccounts()).toEqual([]);
});

test("all grants are revoked: by the refresh token where the other has run out", async () => {
	const { oauth, store } = openOAuth();
	store.saveGoogleTokens({ ...account, expires_at: 0 });
	store.saveGoogleTokens({ ...account, google_email: "bob@example.com", expires_at: Date.now() + MINUTE });
	await oauth.revokeAll();
	expect(new Set(google.asked.map(({ values }) => values.get("token")))).toEqual(
		new Set(["again", "stored"]),
	);
});
