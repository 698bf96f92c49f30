import { beforeEach, expect, test } from "vitest";
import { silentLog } from "#testing/silentLog.ts";
import { approveInBrowser, USER_TOKEN } from "#testing/standInSlack.ts";
import { createHandshake, decodeState, encodeState, openEnvelope, sealEnvelope } from "./sealedEnvelope.ts";
import { SlackOAuth } from "./slackOAuth.ts";

let now: number;
let oauth: SlackOAuth;
beforeEach(() => {
	now = 0;
	oauth = new SlackOAuth(silentLog, () => now);
});
const addresses = {
	clientId: "123.456",
	redirectUri: "https://hosted.example/functions/v1/slack-oauth-callback",
	scheme: "corvalen",
};
const start = () => oauth.startFlow(addresses);

test("the consent page is asked for what the application needs, and its answer is opened once", () => {
	const address = new URL(start());
	expect(address.origin + address.pathname).toBe("https://slack.com/oauth/v2/authorize");
	expect([...address.searchParams.keys()]).toEqual([
		"client_id",
		"user_scope",
		"redirect_uri",
		"state",
		"scheme",
	]);
	expect(address.searchParams.get("user_scope")).toBe(
		"chat:write,channels:read,groups:read,im:read,mpim:read,users:read",
	);
	expect(address.searchParams.get("state")).toHaveLength(108);
	const link = approveInBrowser(address.href);
	expect(link).not.toContain(USER_TOKEN);
	now = 600_000;
	expect(oauth.completeFlow(link)).toEqual({ success: true, token: USER_TOKEN, authMode: "user" });
	expect(oauth.completeFlow(link)).toEqual({ success: false, code: "no_pending_flow" });
	expect(() => oauth.startFlow({ ...addresses, clientId: "" })).toThrow("not configured");
});

test.each<[code: string, link: (address: string) => string]>([
	["expired", (address) => ((now = 600_001), approveInBrowser(address))],
	["declined", (address) => `${approveInBrowser(address)}&error=declined`],
	["incomplete_callback", (address) => approveInBrowser(address).replace("&iv=", "&no=")],
	["state_mismatch", (address) => (start(), approveInBrowser(address))],
	[
		"decrypt_failed",
		(address) => approveInBrowser(address).replace(/.$/, (last) => (last === "A" ? "B" : "A")),
	],
	["not_a_user_token", (address) => approveInBrowser(address, "xoxb-1234")],
	["bad_callback", () => "corvalen://["],
	["no_pending_flow", (address) => (oauth.cancelFlow(), approveInBrowser(address))],
])("%s", (code, link) => {
	const address = start();
	expect(oauth.completeFlow(link(address))).toEqual({ success: false, code });
	expect(oauth.completeFlow(approveInBrowser(address))).toMatchObject({ code: "no_pending_flow" });
});

test("an envelope opens with its own nonce and key only, and only as it was written", () => {
	const { privateKey, publicKey, nonce, state } = createHandshake();
	expect(decodeState(state)).toEqual({ nonce, publicKey });
	const sealed = sealEnvelope({ recipientPublicKey: publicKey, nonce, plaintext: "secret ✓" });
	const open = (change: object) => () => openEnvelope({ ...sealed, privateKey, nonce, ...change });
	expect(open({})()).toBe("secret ✓");
	const other = createHandshake();
	expect(open({ nonce: other.nonce })).toThrow("unable to authenticate data");
	expect(open({ privateKey: other.privateKey })).toThrow("unable to authenticate data");
	expect(open({ iv: `${sealed.iv}=` })).toThrow("malformed base64url");
	expect(open({ iv: "AAAA" })).toThrow("iv must be 12 bytes");
	expect(open({ ct: "A".repeat(21) + "A" })).toThrow("too short");
	const compressed = Buffer.concat([Buffer.from([2]), publicKey.subarray(1, 33)]).toString("base64url");
	expect(open({ epk: compressed })).toThrow("epk is not an uncompressed P-256 point");
	expect(() => decodeState(state.slice(4))).toThrow("wrong length");
	expect(() => encodeState(nonce.subarray(1), publicKey)).toThrow("nonce must be 16 bytes");
});
