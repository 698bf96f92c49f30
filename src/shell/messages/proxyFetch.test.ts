/*
 * Checks which redirects proxyFetch follows and what it takes along. The first tests use a server
 * that is reached under several loopback addresses, each counting as a host of its own; the one
 * about HTTPS puts a mock in place of fetch. The server notes every request in received, which
 * shows whether a second one was made.
 */
import { once } from "node:events";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from "vitest";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { proxyFetch } from "./proxyFetch.ts";

let status = 307;
/** Sends each request on to the host that its path names. */
const server = createServer(({ url = "", method, headers }, response) => {
	received.push(`${method} ${headers.host?.split(":")[0]}${url}`);
	const { port } = server.address() as AddressInfo;
	const location = `http://${url.slice(1)}:${port}/`;
	response.writeHead(url === "/" ? 200 : status, url === "/" ? {} : { location }).end();
});
const received: string[] = [];
beforeAll(() => once(server.listen(0, "0.0.0.0"), "listening"));
afterAll(() => void server.close());

test.each<[string, status: number, body: string | undefined, to: string, isFollowed: boolean]>([
	["words stay with the host that was named", 307, "words", "127.0.0.2", false],
	["nobody else answers them", 302, "words", "127.0.0.2", false],
	["they may go elsewhere on it", 307, "words", "127.0.0.1", true],
	["so may many words, which get more time", 307, "words".repeat(3000), "127.0.0.1", true],
	["a question without words goes on", 307, undefined, "127.0.0.2", true],
])("after a redirect, %s", async (_case, answered, body, to, isFollowed) => {
	status = answered;
	received.length = 0;
	const method = body ? "POST" : "GET";
	const { port } = server.address() as AddressInfo;
	const answer = proxyFetch(`http://127.0.0.1:${port}/${to}`, { method, body });
	// Turns a rejection into its message, so that both outcomes can be compared as text.
	const outcome = await answer.then(({ status }) => String(status), errorMessage);
	expect(outcome).toContain(isFollowed ? "200" : `sends requests on to ${to}:${port}`);
	// The first entry is the request itself. A refused redirect must leave nothing behind it.
	expect(received.slice(1)).toEqual(isFollowed ? [`${method} ${to}/`] : []);
});

test("a server that wants HTTPS gets the same question there, with its key", async () => {
	const fetch = vi
		.spyOn(globalThis, "fetch")
		.mockResolvedValueOnce(
			new Response(null, { status: 301, headers: { location: "https://nas.lan/v1/chat" } }),
		);
	onTestFinished(() => fetch.mockRestore());
	fetch.mockResolvedValueOnce(new Response("Hi."));
	const headers = { authorization: "Bearer key" };
	await proxyFetch("http://nas.lan/v1/chat", { method: "POST", headers, body: "words" });
	// Fetch by itself would turn a POST into a GET after a 301. Here method, words and key stay,
	// as only the scheme has changed.
	expect(fetch.mock.calls[1]).toEqual([
		"https://nas.lan/v1/chat",
		expect.objectContaining({ method: "POST", body: "words", headers: new Headers(headers) }),
	]);
});

test("a key that can't be sent isn't quoted in the error", async () => {
	// The line break makes the value invalid, and fetch's own error would quote it.
	const headers = { Authorization: "Bearer sk-first\nsk-second" };
	await expect(proxyFetch("https://api.example.org", { headers })).rejects.toThrow(/^A header (?!.*sk-)/);
});
