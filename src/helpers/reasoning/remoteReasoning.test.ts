/*
 * Checks `cloudReason` over real HTTP against a small server on this machine, then with a `fetch`
 * that must not be called. The server gives one fixed reply and records each request before it
 * answers, so the record is complete once the result is there.
 */
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { text } from "node:stream/consumers";
import { expect, onTestFinished, test } from "vitest";
import { proxyFetch } from "#shell/messages/proxyFetch.ts";
import { silentLog } from "#testing/silentLog.ts";
import { cloudReason } from "./cloudReason.ts";

/** One answer for all requests, which it keeps. */
async function serve(status: number, body: string) {
	const requests: { url?: string; headers: object; body: unknown }[] = [];
	const server = createServer((request, reply) => {
		void text(request).then((sent) => {
			requests.push({ url: request.url, headers: request.headers, body: JSON.parse(sent) });
			reply.writeHead(status).end(body);
		});
	}).listen(0, "127.0.0.1");
	// Port 0 lets the system choose a free one, which can be read only once the server is
	// listening.
	await new Promise((resolve) => server.once("listening", resolve));
	// Runs after a failed test too, so no server is left open.
	onTestFinished(() => void server.close());
	return { requests, base: `http://127.0.0.1:${(server.address() as AddressInfo).port}` };
}

const EMPTY = { success: false, error: "Cloud reasoning returned an empty response", code: "EMPTY_RESPONSE" };
// A missing `success` counts as success, and the text keeps its spaces; a text of nothing but
// spaces counts as empty. An explicit false outweighs the text that came along: the server's
// "quota" replaces the message, while the code stays EMPTY_RESPONSE.
test.each([
	[200, '{"text":" Hi. ","model":"m"}', { success: true, text: " Hi. ", model: "m" }],
	[200, '{"success":true,"text":" "}', EMPTY],
	[200, '{"success":false,"text":"x","error":"quota"}', { ...EMPTY, error: "quota" }],
	[401, "", { success: false, error: "Session expired", code: "AUTH_EXPIRED" }],
	[503, "", { success: false, error: "Request timed out", code: "SERVER_ERROR" }],
	[500, '{"error":"broken"}', { success: false, error: "broken" }],
	[500, "<html>", { success: false, error: "API error: 500" }],
	[500, '{"error":"LLM not configured"}', { success: false, error: "Cloud reasoning is disabled." }],
])("the account's cloud says %i %s", async (status, body, expected) => {
	const { base, requests } = await serve(status, body);
	const call = {
		getApiUrl: () => base,
		getToken: () => "t",
		sessionId: "s",
		version: "1",
		fetch: proxyFetch,
	};
	const options = { agentName: null, language: "en", sttWordCount: 1 };
	expect(await cloudReason("hi", options, { ...call, log: silentLog })).toEqual(expected);
	// Arrays must match in length, so this also proves that a 503 isn't followed by a second
	// request.
	expect(requests).toMatchObject([{ url: "/api/reason", headers: { authorization: "Bearer t" } }]);
	// `agentName` was null and is left out of the body. The version is sent under two names.
	expect(requests[0]?.body).toEqual({
		text: "hi",
		language: "en",
		sessionId: "s",
		clientType: "desktop",
		appVersion: "1",
		clientVersion: "1",
		sttWordCount: 1,
	});
});

test("nothing leaves without an address or an account", async () => {
	// Were it called, its error "sent" would show up in place of the expected one.
	const fetch = () => Promise.reject(new Error("sent"));
	const call = {
		getApiUrl: () => "",
		getToken: () => null,
		sessionId: "s",
		version: "1",
		fetch,
		log: silentLog,
	};
	// Address and token are both missing here, and the address is what gets reported. The token's
	// turn comes below, once there is an address.
	expect(await cloudReason("hi", {}, call)).toMatchObject({ error: "Cloud reasoning is disabled." });
	const signedOut = { ...call, getApiUrl: () => "https://cloud.test" };
	expect(await cloudReason("hi", {}, signedOut)).toMatchObject({ error: "Not authenticated" });
});
