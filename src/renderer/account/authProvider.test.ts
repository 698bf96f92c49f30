// @vitest-environment happy-dom
import { afterAll, beforeAll, beforeEach, expect, test, vi } from "vitest";
import type { AppBridge } from "#bridge/appBridge.ts";
import { openTestWindow } from "#testing/openTestWindow.ts";
import { ADA, startAccounts } from "#testing/standInAccounts.ts";

let accounts: Awaited<ReturnType<typeof startAccounts>>;
/** What the main process keeps. */
let stored: string | null;

beforeAll(async () => {
	const { happyDOM } = window as unknown as {
		happyDOM: { settings: { fetch: { disableSameOriginPolicy: boolean } } };
	};
	// The accounts are served from another origin than the window's, which happy-dom's fetch would
	// otherwise hold to the same-origin policy.
	happyDOM.settings.fetch.disableSameOriginPolicy = true;
	accounts = await startAccounts();
});
afterAll(() => accounts.stop());
beforeEach(() => {
	Object.assign(accounts, { mood: "answers", account: ADA, deletionStatus: 200, asked: [] });
	localStorage.clear();
});

/** A window of somebody who has signed in before. */
async function open({
	tokenSeconds = 3600,
	...members
}: Partial<AppBridge> & { tokenSeconds?: number } = {}) {
	// A negative number gives a token that has already ended, so that the first getSession() must
	// ask the service.
	stored = JSON.stringify(accounts.issue(tokenSeconds));
	const { SUPABASE_URL: authUrl, SUPABASE_ANON_KEY: authKey } = accounts.env;
	const none = { productUrl: "", termsUrl: "", privacyUrl: "", docsUrl: "", communityUrl: "", issuesUrl: "" };
	await openTestWindow({
		getBuildSettings: () => ({ ...none, supportEmail: "", authUrl, authKey }),
		readAccountSession: async () => stored,
		saveAccountSession: async (text) => void (stored = text),
		...members,
	});
	return import("./authProvider.ts");
}

test("a network's login page signs nobody out; a refusal of the service does", async () => {
	accounts.mood = "hidden";
	const { getSession } = await open({ tokenSeconds: -1 });
	const session = getSession();
	// The session isn't awaited yet. askService throws on such a page, which the client takes for
	// a network failure and tries again, so the same call succeeds once the mood changes.
	await vi.waitUntil(() => accounts.asked.length > 0);
	accounts.mood = "answers";
	expect(await session).toMatchObject({ user: { id: ADA.id } });

	accounts.mood = "refuses";
	const refused = await open({ tokenSeconds: -1 });
	expect([await refused.getSession(), stored]).toEqual([null, null]);
});

test.each([
	[200, "is gone", true],
	[504, "is gone, though nobody waited for it", true],
	[500, "is still there", false],
])("a deletion answers %i: the account %s", async (deletionStatus, _case, isGone) => {
	accounts.deletionStatus = deletionStatus;
	// The notes' removal fails in every case, and a deletion must succeed all the same.
	const deleteAll = vi.fn<() => Promise<void>>().mockRejectedValue(new Error("refused"));
	// doMock works only for later imports; deleteAccount() imports this module when it gets that
	// far.
	vi.doMock("./sync/syncService.ts", () => ({ NotesService: { deleteAll } }));
	const { deleteAccount } = await open();
	const { error } = await deleteAccount();
	const isTouched = deleteAll.mock.calls.length > 0;
	// All three go together. After a 504 the service is asked for the user, and only
	// "user_not_found" counts as gone; after a 500 the notes mustn't be touched.
	expect([error === undefined, stored === null, isTouched]).toEqual([isGone, isGone, isGone]);
});

test.each([7200, -7200])("a service whose clock is %i seconds ahead renews a session once", async (ahead) => {
	accounts.clockAheadSeconds = ahead;
	// For 7200 this is -7201: ended even if counted by a clock 7200 seconds ahead.
	const { getSession } = await open({ tokenSeconds: -1 - Math.abs(ahead) });
	await getSession();
	accounts.clockAheadSeconds = 0;
	const asks = accounts.asked.length;
	await getSession();
	// The service's own end time is dropped, and the token's life counts from now. With an end two
	// hours back, the second call would have renewed again.
	expect([accounts.asked.length - asks, minutesLeft()]).toEqual([0, 60]);
});
const minutesLeft = () =>
	Math.round(((JSON.parse(stored ?? "") as { expires_at: number }).expires_at - Date.now() / 1000) / 60);

test("whoever signs out here stays signed in elsewhere", async () => {
	const elsewhere = await open({ tokenSeconds: -1 });
	// Kept because the next open() overwrites what is stored.
	const session = stored;
	const { signOutAccount } = await open();
	await signOutAccount();
	expect([stored, accounts.asksOf("POST /auth/v1/logout")]).toEqual([null, [expect.anything()]]);
	stored = session;
	// This token has ended, so an answer proves that the service still renews the session after
	// the other's logout.
	expect(await elsewhere.getSession()).toMatchObject({ user: { id: ADA.id } });
});

test("whoever has opened the sign-in page twice can use either", async () => {
	const pages: string[] = [];
	let comeBack: (url: string) => void;
	const { setupOAuthCallbackListener, signInWithSocialProvider } = await open({
		getOAuthRedirectUrl: async () => "http://127.0.0.1:3000/auth/callback",
		openExternal: async (page) => ({ success: pages.push(page) > 0 }),
		onSupabaseAuthCallback: (listen) => {
			comeBack = listen;
			return () => {};
		},
	});
	stored = null;
	setupOAuthCallbackListener();
	// Both times the same page must open: a second one would replace the client's stored verifier,
	// and the first page's code would no longer fit.
	for (const _time of ["first", "second"]) await signInWithSocialProvider("google");
	// The test plays the browser: it doesn't follow the redirect but hands its address to the
	// listener.
	const { headers } = await fetch(pages[0] ?? "", { redirect: "manual" });
	comeBack!(headers.get("location") ?? "");
	await vi.waitFor(() => expect(stored).not.toBeNull());
});
