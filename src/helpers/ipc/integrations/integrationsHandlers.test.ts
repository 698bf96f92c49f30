import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { completeSlackOAuth } from "#helpers/integrations/connectIntegration.ts";
import { IntegrationCredentials } from "#helpers/integrations/integrationCredentials.ts";
import { SlackAdapter } from "#helpers/integrations/slackAdapter.ts";
import { SlackOAuth } from "#helpers/integrations/slackOAuth.ts";
import { startHostedDatabase } from "#testing/hostedDatabase.ts";
import { openTestStore } from "#testing/openTestStore.ts";
import { silentLog } from "#testing/silentLog.ts";
import { approveInBrowser, startSlack, USER_TOKEN } from "#testing/standInSlack.ts";
import { temporaryFolder } from "#testing/temporaryFolder.ts";
import { integrationsHandlers } from "./integrationsHandlers.ts";

let slack: Awaited<ReturnType<typeof startSlack>>;
let hub: Parameters<typeof integrationsHandlers>[0];
let handlers: ReturnType<typeof integrationsHandlers>;
let credentials: IntegrationCredentials;
let told: unknown[];
let opened: string[];
/**
 * Asked for at each call of isAvailable, so a test can lock the secure storage halfway.
 */
let isUnlocked: boolean;
beforeEach(async () => {
	slack = await startSlack();
	vi.stubEnv("SLACK_CLIENT_ID", "123.456");
	vi.stubEnv("SUPABASE_URL", "https://hosted.example/");
	told = [];
	opened = [];
	isUnlocked = true;
	const adapter = new SlackAdapter({
		log: silentLog,
		productUrl: "",
		apiUrl: slack.apiUrl,
		// The adapter's waits end at once, so no test sleeps through them.
		wait: async () => {},
	});
	const secrets = {
		isAvailable: () => isUnlocked,
		// Reversed bytes take the place of encryption: easily undone, yet different from the plain
		// text.
		encrypt: (text: string) => Buffer.from(text).reverse(),
		// Buffer.from copies the blob first, because reverse works in place and would turn the
		// caller's own bytes round.
		decrypt: (blob: Uint8Array) => ({ value: Buffer.from(blob).reverse().toString(), needsReencrypt: false }),
	};
	credentials = new IntegrationCredentials(temporaryFolder(), secrets, silentLog);
	hub = {
		databaseManager: openTestStore().store,
		googleCalendarManager: { getConnectionStatus: () => ({ connected: false, accounts: [], email: null }) },
		integrationCredentials: credentials,
		pushAdapters: new Map([["slack", adapter]]),
		slackOAuth: new SlackOAuth(silentLog),
		system: { openExternal: async (url) => void opened.push(url) },
		oauthProtocol: "corvalen-dev",
		broadcastToWindows: (channel, ...value) => void told.push([channel, ...value]),
	};
	handlers = integrationsHandlers(hub);
});
afterEach(async () => {
	vi.unstubAllEnvs();
	await slack.stop();
	// Looks through everything the windows were sent in the test, whatever the test was about. It
	// comes last, so the server is stopped and the environment restored even when this throws.
	if (JSON.stringify(told).includes(USER_TOKEN)) throw new Error("A window was told the token");
});

async function connect() {
	expect(await handlers.integrationsOAuthStart("slack")).toEqual({ success: true });
	// A test may sign in several times; the last address belongs to the attempt just started.
	return completeSlackOAuth(hub, approveInBrowser(opened.at(-1) ?? ""));
}
/**
 * Asks for the list anew at each call, so it shows the state at that moment.
 */
const listed = () => {
	const list = handlers.integrationsList();
	return list.items.find(({ slug }) => slug === "slack");
};
const saveNote = (title: string, content: string) => hub.databaseManager.saveNote(title, content).note.id;
/**
 * Holds a single reply, which the next post uses up; posts after it go through again.
 */
const refuse = (error: string) => {
	slack.refusals["chat.postMessage"] = [{ body: { ok: false, error } }];
};

test("Slack is connected in the browser, and forgotten here", async () => {
	expect(handlers.integrationsList()).toMatchObject({
		secureStorageAvailable: true,
		items: [
			{ slug: "google-calendar", surface: "bespoke", connected: false },
			{ slug: "slack", displayName: "slack", connected: false, footerEnabled: true, recentTargets: [] },
			{ slug: "notion", status: "coming_soon" },
		],
	});
	expect(await connect()).toMatchObject({ success: true });
	// SUPABASE_URL was given with a slash at its end, and the path must not begin with a second
	// one.
	expect(new URL(opened[0] ?? "").searchParams.get("redirect_uri")).toBe(
		"https://hosted.example/functions/v1/slack-oauth-callback",
	);
	// The change of connection is told before the result of the sign-in, and neither event holds
	// the token.
	expect(told).toEqual([
		["integrations-connection-changed", { slug: "slack", connected: true }],
		[
			"integrations-oauth-result",
			{ slug: "slack", success: true, account: { id: "U9", name: "@marit · Northpier" } },
		],
	]);
	expect(listed()).toMatchObject({ connected: true, accountLabel: "@marit · Northpier" });
	expect(await handlers.integrationsListTargets("slack")).toMatchObject({ success: true, truncated: false });

	// Only the first removal fails. Slack must then still be listed as connected with its label,
	// since the credentials are still there; the second call does the real removal.
	vi.spyOn(credentials, "remove").mockResolvedValueOnce({ success: false, code: "DELETE_FAILED" });
	expect(await handlers.integrationsDisconnect("slack")).toEqual({ success: false, error: "DELETE_FAILED" });
	expect(listed()).toMatchObject({ connected: true, accountLabel: "@marit · Northpier" });
	expect(await handlers.integrationsDisconnect("slack")).toEqual({ success: true });
	expect(listed()).toMatchObject({ connected: false, accountLabel: null });
	expect(await handlers.integrationsListTargets("slack")).toMatchObject({ code: "NOT_CONNECTED" });
});

test("nothing is stored of a sign-in that fails", async () => {
	// Slack has given a token by now but refuses the check of it, so the token must not be kept.
	slack.refusals["auth.test"] = [{ body: { ok: false, error: "account_inactive" } }];
	expect(await connect()).toMatchObject({ code: "account_inactive" });
	isUnlocked = false;
	expect(await connect()).toMatchObject({ code: "NO_SECURE_STORAGE" });
	await handlers.integrationsOAuthStart("slack");
	// The browser page stays open after a cancel and can still call back. That late callback finds
	// no sign-in waiting for it.
	handlers.integrationsOAuthCancel("slack");
	expect(await completeSlackOAuth(hub, approveInBrowser(opened.at(-1) ?? ""))).toMatchObject({
		code: "no_pending_flow",
	});
	// Three attempts failed, and each told the windows its result and nothing more: no change of
	// connection was announced.
	expect(told.map((event) => (event as [string])[0])).toEqual(Array(3).fill("integrations-oauth-result"));
	expect(listed()).toMatchObject({ connected: false, accountLabel: null });

	// A token can't be handed in directly for Slack, not even a valid one; the way through the
	// browser is the only one.
	expect(await handlers.integrationsConnect("slack", { token: USER_TOKEN })).toEqual({
		success: false,
		code: "USE_OAUTH",
	});
	expect(await handlers.integrationsConnect("notion", {})).toMatchObject({ code: "UNKNOWN_INTEGRATION" });
	expect(listed()).toMatchObject({ isUnavailable: false });
	// The client id is looked up at each call, so taking it away shows at once, both in the list
	// and when a sign-in is started.
	vi.stubEnv("SLACK_CLIENT_ID", "");
	expect(listed()).toMatchObject({ isUnavailable: true });
	expect(await handlers.integrationsOAuthStart("slack")).toEqual({
		success: false,
		code: "OAUTH_NOT_CONFIGURED",
	});
});

test("notes, summaries and passages go to the usual destination or to one chosen for once", async () => {
	await connect();
	const id = saveNote("Plan", "Some **bold** words");
	expect(await handlers.integrationsPush("slack", { kind: "note", id })).toEqual({
		success: false,
		code: "NO_TARGET",
	});
	handlers.integrationsSetTarget("slack", "C1", "#kitchen");
	// Without the footer the posted texts below hold the title and the words alone, and can be
	// compared whole.
	handlers.integrationsSetFooter("slack", false);
	const push = () => handlers.integrationsPush("slack", { kind: "note", id });
	expect(await push()).toMatchObject({ success: true });
	// Made after the first push, so the same note now sends its summary, In short, in place of its
	// own words.
	const { brew } = hub.databaseManager.createBrew(id, null, "Summary", "In short") as {
		brew: { id: number };
	};
	const brewId = brew.id;
	await push();
	// Enhanced content outranks the summary: the third post says In all, while the fourth, which
	// asks for the summary by its id, still says In short.
	hub.databaseManager.updateNote(id, { enhanced_content: "In all" });
	await push();
	await handlers.integrationsPush("slack", { kind: "brew", id: brewId, noteId: id });
	// The note has **bold**, so **bo** is not in it letter for letter. The passage has to be found
	// by its words, and is posted with the marks it came with.
	const passage = { kind: "selection", noteId: id, markdown: "**bo**" } as const;
	// A destination given with the push serves this once. C1 remains the usual one, though D1
	// joins the recent ones.
	await handlers.integrationsPush("slack", { ...passage, targetId: "D1", targetName: "@Ana Lee" });
	expect(slack.posted.map(({ channel, text }) => [channel, text])).toEqual([
		["C1", "*Plan*\nSome *bold* words"],
		["C1", "*Plan*\nIn short"],
		["C1", "*Plan*\nIn all"],
		["C1", "*Plan*\nIn short"],
		["D1", "*Plan*\n*bo*"],
	]);
	// The latest destination comes first, and C1 is listed once although four posts went there.
	expect(listed()).toMatchObject({
		targetId: "C1",
		recentTargets: [
			{ id: "D1", name: "@Ana Lee" },
			{ id: "C1", name: "#kitchen" },
		],
	});

	const other = saveNote("Other", "words");
	// A summary must belong to the note named with it, and a passage must occur in its note; a
	// valid id alone is not enough.
	for (const [payload, code] of [
		[{ kind: "brew", id: brewId, noteId: other }, "NOT_FOUND"],
		[{ ...passage, markdown: "elsewhere" }, "SELECTION_NOT_FOUND"],
		[{ kind: "note", id: 999 }, "NOT_FOUND"],
	] as const)
		expect(await handlers.integrationsPush("slack", payload)).toEqual({ success: false, code });
	// With the note gone, its summary and passages can't be sent either, though the summary's id
	// was good before.
	hub.databaseManager.deleteNote(id);
	for (const payload of [{ kind: "note", id }, { kind: "brew", id: brewId, noteId: id }, passage] as const)
		expect(await handlers.integrationsPush("slack", payload)).toEqual({ success: false, code: "NOT_FOUND" });
	// Still the five posts from above: the refusals were decided before Slack was asked.
	expect(slack.posted).toHaveLength(5);
});

test("a refusal ends what it makes useless, and nothing else", async () => {
	await connect();
	const payload = { kind: "note", id: saveNote("Plan", "Words") } as const;
	handlers.integrationsSetTarget("slack", "C1", "#kitchen");
	// Puts both channels among the recent ones, so it can be seen below which of them a refusal
	// removes.
	for (const targetId of ["C9", "C1"]) await handlers.integrationsPush("slack", { ...payload, targetId });
	// This refusal can be mended by joining the channel, so C1 remains both the usual destination
	// and a recent one.
	refuse("not_in_channel");
	expect(await handlers.integrationsPush("slack", payload)).toMatchObject({ code: "not_in_channel" });
	// An archived channel can't be posted to again, so C9 leaves the recent ones. It was chosen
	// for once, and the usual destination stays.
	refuse("is_archived");
	await handlers.integrationsPush("slack", { ...payload, targetId: "C9" });
	expect(listed()).toMatchObject({
		targetId: "C1",
		lastError: "is_archived",
		recentTargets: [{ id: "C1" }],
	});
	// The same refusal now meets the usual destination, which is cleared; the account stays
	// connected.
	refuse("is_archived");
	await handlers.integrationsPush("slack", payload);
	expect(listed()).toMatchObject({ targetId: null, targetName: null, connected: true });
	refuse("token_revoked");
	// The destination is named here because the usual one has just been cleared, and the push
	// would otherwise end as NO_TARGET before reaching Slack.
	expect(await handlers.integrationsPush("slack", { ...payload, targetId: "C1" })).toMatchObject({
		action: "disconnect",
	});
	expect(listed()).toMatchObject({ connected: false, accountLabel: null });
	expect(told.at(-1)).toEqual(["integrations-connection-changed", { slug: "slack", connected: false }]);

	await connect();
	// Not awaited, so the account is disconnected while the post is under way. The post may still
	// succeed, but it must not write C1 back into the recent destinations of an account that is
	// gone.
	const late = handlers.integrationsPush("slack", { ...payload, targetId: "C1" });
	await handlers.integrationsDisconnect("slack");
	expect(await late).toMatchObject({ success: true });
	expect(listed()).toMatchObject({ connected: false, recentTargets: [] });
});

test("the hosted catalogue may rename an integration or put it off", async () => {
	// beforeEach sets SUPABASE_URL, but that alone does not make the catalogue reachable.
	expect(await handlers.integrationsSyncCatalog()).toMatchObject({ error: "supabase-not-configured" });
	const row = {
		slug: "slack",
		display_name: "Slack",
		auth_kind: "oauth-broker",
		capabilities: [],
		priority: 1,
	};
	const hosted = await startHostedDatabase({ integration_catalog: [{ ...row, status: "coming_soon" }] });
	for (const [name, value] of Object.entries(hosted.env)) vi.stubEnv(name, value);
	expect(await handlers.integrationsSyncCatalog()).toMatchObject({ success: true });
	// Hidden rows are left out by the query itself, so they are never sent here.
	expect(hosted.asked[0]?.searchParams.get("status")).toBe("neq.hidden");
	// Until now the name shown was the slug, slack. The name and status come from the row, while
	// the row says nothing of the surface, which the program supplies.
	expect(listed()).toMatchObject({ displayName: "Slack", status: "coming_soon", surface: "generic" });
	await hosted.stop();
});
