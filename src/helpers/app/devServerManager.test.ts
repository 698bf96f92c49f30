/*
 * Runs the port choice against small environments, and the wait against a real server on the
 * loopback address that answers from a fixed list of statuses.
 */
import { once } from "node:events";
import { createServer } from "node:http";
import { expect, onTestFinished, test } from "vitest";
import { DevServerManager, readDevServerPort } from "./devServerManager.ts";

// A value that is set but out of range doesn't pass the choice on: "70000" leads to 5183, not to
// the 6000 beside it.
test.each([
	[{ VITE_DEV_SERVER_PORT: "6000" }, 6000],
	[{ CORVALEN_DEV_SERVER_PORT: "70000", VITE_DEV_SERVER_PORT: "6000" }, 5183],
	[{ CORVALEN_DEV_SERVER_PORT: "51.5" }, 5183],
	[{}, 5183],
])("development port from %j: %i", (env, expected) => {
	expect(readDevServerPort(env)).toBe(expected);
});

test.each([
	["comes up after a failure", [500, 302], true],
	["never gets ready", [404, 404], false],
])("a server that %s", async (_case, statuses, expected) => {
	const answers = [...statuses];
	const server = createServer((_request, response) => response.writeHead(answers.shift() ?? 500).end());
	onTestFinished(() => void server.close());
	await once(server.listen(0, "127.0.0.1"), "listening");
	const { port } = server.address() as { port: number };
	expect(await DevServerManager.waitForDevServer(`http://127.0.0.1:${port}/`, 2, 0)).toBe(expected);
	// Each request takes one status, so an empty list proves that both attempts were made.
	expect(answers).toEqual([]);
});
