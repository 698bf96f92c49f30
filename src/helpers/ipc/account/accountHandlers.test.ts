import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { afterAll, afterEach, beforeAll, expect, test, vi } from "vitest";
import { ADA, startAccounts } from "#testing/standInAccounts.ts";
import { readTokenClaims } from "#utils/account/authTokenLiveness.ts";
import { cloudRequestHandlers } from "./cloudRequestHandlers.ts";
import { referralHandlers } from "./referralHandlers.ts";
import { settingsBackupHandlers } from "./settingsBackupHandlers.ts";

let token: string | null = "token";
const tokenStore = {
	get: () => token,
	getUserId: (of?: string | null) => (readTokenClaims(of)?.sub as string | undefined) ?? null,
};
const cloudHandlers = cloudRequestHandlers({ tokenStore, app: { version: "1.2.3" } });

let reply: [status: number, body: string];
const asked: { url: string; authorization: string | undefined; type: string | undefined; body: string }[] =
	[];
const cloud = createServer((request, response) => {
	void request.toArray().then((pieces) => {
		const { authorization, "content-type": type } = request.headers;
		const body = Buffer.concat(pieces as Buffer[]).toString();
		asked.push({ url: request.url ?? "", authorization, type, body });
		response.writeHead(reply[0]).end(reply[1]);
	});
});
beforeAll(() => new Promise<void>((resolve) => cloud.listen(0, "127.0.0.1", resolve)));
afterAll(() => void cloud.close());
afterEach(() => {
	vi.unstubAllEnvs();
	asked.length = 0;
	token = "token";
});
const useCloud = () =>
	vi.stubEnv("CORVALEN_API_URL", `http://127.0.0.1:${(cloud.address() as AddressInfo).port}`);

test.each([
	[200, '{"a":1}', { success: true, data: { a: 1 } }],
	[200, "plain", { success: true, data: null }],
	[401, '{"error":"Expired"}', { success: false, error: "Session expired", code: "AUTH_EXPIRED" }],
	[503, "", { success: false, error: "Service temporarily unavailable", code: "SERVER_ERROR" }],
	[500, '{"error":{"message":"x"}}', { success: false, error: "x" }],
	[400, '{"error":"y"}', { success: false, error: "y" }],
	[500, "plain", { success: false, error: "API error: 500" }],
])("the cloud answers %i %s", async (status, body, expected) => {
	useCloud();
	reply = [status, body];
	expect(await cloudHandlers.cloudApiRequest({ method: "post", path: "/api/x", body: null })).toEqual(
		expected,
	);
	const type = "application/json";
	expect(asked).toEqual([{ url: "/api/x", authorization: "Bearer token", type, body: "null" }]);
});

test("the token goes to the cloud alone, and nowhere without one", async () => {
	expect(await cloudHandlers.cloudApiRequest({ path: "/" })).toMatchObject({
		error: "Corvalen API URL not configured",
	});
	expect(await cloudHandlers.cloudStreamingUsage("words", 1, {})).toEqual({ success: true });
	useCloud();
	for (const path of ["@127.0.0.2/x", ".example.org/x", ""])
		expect(await cloudHandlers.cloudApiRequest({ path })).toMatchObject({ success: false });
	token = null;
	expect(await cloudHandlers.cloudStreamingUsage("words", 1, {})).toMatchObject({
		error: "Not authenticated",
	});
	expect(asked).toEqual([]);
});

test("the report of a dictation has its fields in order", async () => {
	useCloud();
	reply = [200, '{"wordsUsed":2}'];
	const report = { sendLogs: true, sttModel: "nova-3", sttProvider: "deepgram" };
	const answer = await cloudHandlers.cloudStreamingUsage("two words", 1.5, report);
	expect(answer).toEqual({ success: true, wordsUsed: 2 });
	expect(asked[0]?.url).toBe("/api/streaming-usage");
	const names = ["text", "audioDurationSeconds", "sessionId", "clientType", "appVersion", "clientVersion"];
	const sent = JSON.parse(asked[0]?.body ?? "") as object;
	expect(Object.keys(sent)).toEqual([...names, "sttProvider", "sttModel", "sendLogs"]);
});

test("referrals: the cloud's figures as they are, its refusals, and nothing without a cloud", async () => {
	const referrals = referralHandlers({ tokenStore });
	expect(await referrals.getReferralStats()).toMatchObject({ referralCode: "", referrals: [] });
	expect(await referrals.getReferralInvites()).toEqual({ invites: [] });
	expect(await referrals.sendReferralInvite("a@b.c")).toEqual({
		success: false,
		error: "Referral invites are disabled in this setup.",
	});
	useCloud();
	reply = [200, '{"success":true,"invite":{"id":"1"}}'];
	expect(await referrals.sendReferralInvite("a@b.c")).toEqual({ success: true, invite: { id: "1" } });
	expect(asked).toMatchObject([{ url: "/api/referrals/invite", body: '{"email":"a@b.c"}' }]);
	for (const [status, body, expected] of [
		[401, "{}", ["Unauthorized - please sign in", "Failed to send invite: 401"]],
		[503, '{"error":"Full"}', ["Service temporarily unavailable", "Full"]],
		[500, "plain", ["Failed to fetch referral stats: 500", "Failed to send invite: 500"]],
	] as const) {
		reply = [status, body];
		await expect(referrals.getReferralStats()).rejects.toThrow(expected[0]);
		await expect(referrals.sendReferralInvite("a@b.c")).rejects.toThrow(expected[1]);
	}
	token = null;
	await expect(referrals.getReferralInvites()).rejects.toThrow("Not authenticated");
});

test("settings are kept in the row of whoever the token names", async () => {
	const accounts = await startAccounts();
	const backup = settingsBackupHandlers({ tokenStore });
	const { access_token } = accounts.issue();
	expect(await backup.syncPushSettings({ theme: "dark" }, access_token)).toMatchObject({
		error: "Supabase client not initialized",
	});
	for (const [name, value] of Object.entries(accounts.env)) vi.stubEnv(name, value);
	expect(await backup.syncPullSettings(access_token)).toEqual({ settings: null });
	expect(await backup.syncPushSettings({ theme: "dark" }, access_token)).toMatchObject({ success: true });
	expect(await backup.syncPullSettings(access_token)).toMatchObject({ settings: { theme: "dark" } });
	expect(accounts.asksOf("POST /rest/v1/user_settings")[0]?.body).toMatchObject({ user_id: ADA.id });

	const updatedAt = accounts.settingsAt;
	const push = (theme: string, seenAt?: string) => backup.syncPushSettings({ theme }, access_token, seenAt);
	expect(await push("auto", updatedAt)).toMatchObject({ success: true });
	for (const seenAt of [updatedAt, undefined])
		expect(await push("light", seenAt)).toMatchObject({ code: "CHANGED_ELSEWHERE" });
	expect(accounts.settings).toEqual({ theme: "auto" });

	accounts.asked.length = 0;
	token = null;
	expect(await backup.syncPullSettings(undefined)).toEqual({ settings: null });
	expect(await backup.syncPushSettings({}, undefined)).toEqual({
		success: false,
		error: "Not authenticated",
	});
	expect(accounts.asked).toEqual([]);
	await accounts.stop();
	// What can't be asked isn't empty: else a new computer's settings would replace it.
	expect(await backup.syncPullSettings(access_token)).toMatchObject({
		settings: null,
		error: expect.anything(),
	});
});
