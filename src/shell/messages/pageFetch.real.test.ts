/*
 * Lets a page of a running shell fetch from an HTTP server on this computer. All tests share the
 * page and the server, and each sets answer to decide what the server does, so they have to run
 * one after another. Answers may run script in the page themselves, which ties the server's next
 * step to what the page has already seen.
 */
import { once } from "node:events";
import { createServer, type IncomingMessage, type Server, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { startShell, type TestShell } from "#testing/testShell.ts";
import type { ShellPage } from "#types/shell.ts";

let running: TestShell;
let server: Server;
let address: string;
let page: ShellPage;
let answer: (request: IncomingMessage, response: ServerResponse) => unknown;

beforeAll(async () => {
	running = await startShell();
	const window = running.shell.windows.create({ width: 400, height: 300 });
	await window.page.loadApp();
	page = window.page;
	// Port 0 lets the system choose a free one. The function looks up answer at each request, so a
	// test can exchange it while the server runs.
	server = createServer((request, response) => void answer(request, response)).listen(0, "127.0.0.1");
	await once(server, "listening");
	address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
});
afterAll(async () => {
	server.close();
	await running.end();
});

test("a server that knows nothing of origins streams its answer to a page", async () => {
	const headers: IncomingMessage["headers"][] = [];
	let sent = "";
	answer = async (request, response) => {
		headers.push(request.headers);
		for await (const piece of request) sent += String(piece);
		response.writeHead(201, { "x-own": "yes" }).write("first");
		// Holds the rest back until the page has read "first". If the answer were only handed over
		// once complete, both sides would wait for each other.
		await page.run("hasFirst");
		response.end(" second");
	};
	const heard = await page.run(`(async () => {
		let tell;
		window.hasFirst = new Promise((resolve) => (tell = resolve));
		const response = await fetch("${address}/v1", { method: "POST", body: "grüße", headers: { authorization: "Bearer k" } });
		const pieces = [];
		for await (const piece of response.body.pipeThrough(new TextDecoderStream())) {
			pieces.push(piece);
			tell();
		}
		return [response.status, response.url, response.headers.get("x-own"), pieces];
	})()`);
	expect(heard).toEqual([201, `${address}/v1`, "yes", ["first", " second"]]);
	// No origin is sent, as the request leaves from the shell and not from the browser.
	expect([sent, headers[0]?.authorization, headers[0]?.origin]).toEqual(["grüße", "Bearer k", undefined]);
});

test("a page that is slower than its server gets what waits for it at once", async () => {
	answer = async (_request, response) => {
		// Fifty short pauses spread the words over many writes. Together they have 20 + 270 + 1600
		// = 1890 bytes, well below the 16 KiB that one take may hand over.
		for (let word = 0; word < 500; word++) {
			response.write(`${word} `);
			if (word % 10 === 0) await new Promise((next) => setTimeout(next, 1));
		}
		response.end();
	};
	const [text, reads] = (await page.run(`(async () => {
		let text = "", reads = 0;
		for await (const piece of (await fetch("${address}")).body.pipeThrough(new TextDecoderStream())) {
			text += piece;
			if (++reads === 1) for (const end = performance.now() + 500; performance.now() < end; );
		}
		return [text, reads];
	})()`)) as [string, number];
	expect(text).toBe(Array.from({ length: 500 }, (_, word) => `${word} `).join(""));
	// The page stands still for half a second after its first read. What has gathered by then
	// comes in one piece, so far fewer reads than the 500 words are needed.
	expect(reads).toBeLessThan(100);
});

test("giving up at once sends nothing; later it closes the connection, before the answer and in its middle", async () => {
	const closed = vi.fn<() => void>();
	let hasHead = false;
	answer = (_request, response) => {
		response.once("close", closed);
		if (hasHead) return response.write("begin");
		// An interim answer only: the page's fetch is still waiting for the real one when the next
		// line aborts it.
		response.writeProcessing();
		return page.run("controller.abort()");
	};
	const giveUp = (abort = "") =>
		page.run(`(async () => {
			window.controller = new AbortController();
			const asked = fetch("${address}", { signal: controller.signal });
			${abort};
			try {
				const text = (await asked).text();
				controller.abort();
				await text;
			} catch (error) {
				return error.name;
			}
		})()`);
	// Aborted in the same turn as the fetch, so the server never sees it. That is why closed
	// counts 2 for three attempts.
	expect(await giveUp("controller.abort()")).toBe("AbortError");
	expect(await giveUp()).toBe("AbortError");
	// Now the head and a first piece arrive, and the abort meets the page while it reads the text.
	hasHead = true;
	expect(await giveUp()).toBe("AbortError");
	await vi.waitFor(() => expect(closed).toHaveBeenCalledTimes(2));
});

test("nothing leaves in the clear for a foreign network, nor does a key follow a redirect to another host", async () => {
	const fail = (url: string) => page.run(`fetch("${url}").catch((error) => [error.name, error.message])`);
	expect(await fail("http://example.org/")).toEqual([
		"TypeError",
		"example.org can only be reached over HTTPS, since it isn't in your own network.",
	]);
	const keys: (string | undefined)[] = [];
	answer = (request, response) => {
		keys.push(request.headers.authorization);
		// The same server under another name, which counts as another host: the second request
		// must come without the key.
		const other = address.replace("127.0.0.1", "localhost");
		if (keys.length > 1) response.end("there");
		else response.writeHead(307, { location: `${other}/next` }).end();
	};
	const found = `fetch("${address}", { headers: { authorization: "k" } }).then((response) => response.text())`;
	expect(await page.run(found)).toBe("there");
	expect(keys).toEqual(["k", undefined]);
	// Connections kept open are closed, so that the next request needs a new one and fails on
	// that.
	server.closeAllConnections();
	answer = (request) => request.destroy();
	// This is the cause of the failure, not the general message that fetch puts around it.
	expect(await fail(address)).toEqual(["TypeError", "other side closed"]);
});
