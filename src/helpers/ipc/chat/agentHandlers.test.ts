/*
 * Runs the agent's handlers against a real HTTP server on this machine that plays the cloud, so
 * that streaming, refusals and cut connections are those of a real network. Each test sets
 * `answer` before it calls a handler; the server notes the request in `asked` and then lets
 * `answer` reply. Windows come from a test shell whose pages record the events they are sent. The
 * tests share the session and the environment, and the one on web search leaves both empty, so a
 * test that needs the cloud must come before it.
 */
import { once } from "node:events";
import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { json } from "node:stream/consumers";
import { setTimeout as pause } from "node:timers/promises";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { testWindowManager } from "#testing/testWindowManager.ts";
import { agentHandlers } from "./agentHandlers.ts";

/** The account's cloud. It answers as the test at hand says. */
let answer: (response: ServerResponse) => unknown = () => {};
/**
 * Belongs to the latest request: each new one replaces it, and it resolves when that response has
 * closed, whichever side ended it.
 */
let closed = Promise.resolve();
const asked: { path?: string; authorization?: string; body: unknown }[] = [];
const cloud = createServer((request: IncomingMessage, response: ServerResponse) => {
	closed = new Promise((resolve) => void response.once("close", resolve));
	// The request is noted before the reply starts, so a test that has its answer can rely on
	// asked.at(-1).
	void json(request).then((body) => {
		asked.push({ path: request.url, authorization: request.headers.authorization, body });
		return answer(response);
	});
});
beforeAll(async () => {
	// Port 0 lets the system pick a free one, which is known only after "listening". The address
	// ends in a slash, yet the paths expected below have a single one, so joining them is tested
	// too.
	await once(cloud.listen(0, "127.0.0.1"), "listening");
	vi.stubEnv("CORVALEN_API_URL", `http://127.0.0.1:${(cloud.address() as AddressInfo).port}/`);
});
afterAll(() => {
	vi.unstubAllEnvs();
	// Connections that are still open would keep the server from closing.
	cloud.closeAllConnections();
	cloud.close();
});

const { shell, manager } = testWindowManager();
/**
 * Read through a function at each call, so a test can sign the user out by setting the token to
 * null.
 */
const session = { token: "session" as string | null };
const handlers = agentHandlers({
	databaseManager: { getNote: (id) => (id === 7 ? ({ folder_id: 2 } as never) : null) },
	windowManager: manager,
	tokenStore: { get: () => session.token },
	app: { version: "1.2" },
	sessionId: "run",
});
const open = () => shell.windows.create({ width: 9, height: 9 });
const question = [{ role: "user" as const, content: "Hi" }];
/**
 * Waits for the whole step and returns the events without their channel names. Each call opens a
 * window of its own unless it is given one.
 */
const start = async ({ page } = open(), id = "a") => {
	await handlers.startAgentStep.fromPage(page, id, question, { systemPrompt: "Be kind" });
	return page.sent.map(([, event]) => event);
};
const refuse =
	(status: number, body = "") =>
	(response: ServerResponse) =>
		response.writeHead(status).end(body);

test("a step arrives line by line, however the network cuts it", async () => {
	answer = async (response) => {
		const bytes = Buffer.from('{"type":"content","text":"für"}\r\n\nbroken\n{"type":"done"}');
		// The letter takes two bytes in UTF-8, and indexOf finds the first, so the cut leaves one
		// byte on each side. Decoding each part by itself would garble it.
		const cut = bytes.indexOf("ü") + 1; // inside the letter
		response.write(bytes.subarray(0, cut));
		// Gives the first part time to arrive alone; otherwise both could be read as one.
		await pause(20);
		response.end(bytes.subarray(cut));
	};
	// The line ending in \r\n is read like the others, the empty line and "broken" give no event,
	// and the last line counts although no line break follows it.
	expect(await start()).toEqual([
		{ streamId: "a", kind: "chunk", chunk: { type: "content", text: "für" } },
		{ streamId: "a", kind: "chunk", chunk: { type: "done" } },
		{ streamId: "a", kind: "end" },
	]);
	const request = { messages: question, systemPrompt: "Be kind", sessionId: "run", clientType: "desktop" };
	expect(asked.at(-1)).toEqual({
		path: "/api/agent/stream",
		authorization: "Bearer session",
		body: { ...request, appVersion: "1.2" },
	});
});

// The cloud's own message is used if the body has one. A body that isn't JSON, or is JSON without
// an error, falls back to the status, and a 500 carries no code.
test.each([
	[401, '{"error":"Expired"}', { error: "Expired", code: "AUTH_EXPIRED" }],
	[503, "<html>", { error: "API error: 503", code: "SERVER_ERROR" }],
	[500, "null", { error: "API error: 500" }],
])("the cloud refuses with %i", async (status, body, error) => {
	answer = refuse(status, body);
	expect(await start()).toEqual([{ streamId: "a", kind: "error", ...error }]);
	const { page } = open();
	// The stream without an id reports the same error on a channel of its own.
	await handlers.startAgentStream.fromPage(page, question, {});
	expect(page.sent).toEqual([["cloud-agent-stream-error", error]]);
});

test("a step ends when it is cancelled, and when its window has gone", async () => {
	// The response is written to but not ended, so nothing but the stop under test can finish the
	// step.
	answer = (response) => response.write('{"type":"content","text":"Well"}\n');
	for (const stop of [
		() => handlers.cancelAgentStep("b"),
		(window: ReturnType<typeof open>) => window.destroy(),
	]) {
		const window = open();
		const ended = start(window, "b");
		// The step must be under way before it is stopped, and its first chunk shows that.
		await vi.waitFor(() => expect(window.page.sent).toHaveLength(1));
		// An unknown id must leave the running step alone.
		handlers.cancelAgentStep("unknown");
		stop(window);
		expect((await ended).slice(1)).toEqual([{ streamId: "b", kind: "end", cancelled: true }]);
		// Resolves only when the connection is gone; a step that merely stopped listening would
		// let the test time out here.
		await closed; // the cloud writes no further
	}
});

test("the web is searched by the cloud, for those who are signed in", async () => {
	const results = [{ title: "T", url: "https://x.test", text: "…" }];
	answer = refuse(200, JSON.stringify({ results }));
	expect(await handlers.agentWebSearch("tea")).toEqual({ success: true, results });
	expect(asked.at(-1)).toMatchObject({
		path: "/api/agent/web-search",
		body: { query: "tea", numResults: 5 },
	});
	answer = refuse(401);
	expect(await handlers.agentWebSearch("tea")).toMatchObject({
		error: "Session expired",
		code: "AUTH_EXPIRED",
	});
	// An expired session gets a fixed message and a code, while other refusals pass on the cloud's
	// own words.
	answer = refuse(429, '{"error":"Enough"}');
	expect(await handlers.agentWebSearch("tea")).toEqual({ success: false, error: "Enough" });

	// Compared at the end to show that none of the calls below reached the cloud.
	const count = asked.length;
	session.token = null;
	expect(await handlers.agentWebSearch("tea")).toEqual({ success: false, error: "Not authenticated" });
	expect(await start()).toMatchObject([{ error: "Not authenticated", code: "AUTH_EXPIRED" }]);
	// The token is still null here, yet the missing address is what gets reported, so the address
	// is checked first.
	vi.stubEnv("CORVALEN_API_URL", "");
	expect(await handlers.agentWebSearch("tea")).toMatchObject({ error: "Web search agent is disabled." });
	expect(await start()).toMatchObject([{ error: "Corvalen API URL not configured" }]);
	expect(asked).toHaveLength(count);
});

test("a note opens in the control panel, a missing one without its workspace", async () => {
	expect(await handlers.agentOpenNote(7)).toEqual({ success: true });
	expect(await handlers.agentOpenNote(8)).toEqual({ success: true });
	// Both notes were opened before the panel listened, so this shows that the events are held
	// back and then arrive in order.
	manager.exitSplashWindowMode(); // from then on the panel listens
	expect(shell.windows.of(manager.controlPanelWindow!.page)?.page.sentOn("navigate-to-note")).toEqual([
		{ noteId: 7, folderId: 2 },
		{ noteId: 8, folderId: null },
	]);
});
