/*
 * Takes one client of the Model Context Protocol through a whole life of the application:
 * connected while it runs, refused after it has quit, and served again after a second start. Both
 * starts use the same desktop and home directory, so notes and settings last. The client is
 * connected only once.
 */
import { existsSync } from "node:fs";
import { join } from "node:path";
import { Client } from "@modelcontextprotocol/sdk/client/index.js";
import { StdioClientTransport } from "@modelcontextprotocol/sdk/client/stdio.js";
import { expect, test } from "vitest";
import { startKeyring } from "./startKeyring.ts";
import { startApp, type TestApp } from "./testApp.ts";
import { startDesktop, until } from "./testDesktop.ts";

test("a client that was set up once reads notes whenever the application runs", async () => {
	const desktop = await startDesktop();
	await startKeyring(desktop);
	const first = await startApp({ desktop });
	const ask = <T>(app: TestApp, call: string) => app.page<T>("controlPanelWindow", `appBridge.${call}`);
	await ask(first, "saveNote('Turbine', 'It stands still')");
	const found = await ask(first, "notesAgentCallTool('search_notes', { query: 'turbine' }, {})");
	expect(found).toMatchObject({ ok: true, data: { results: [{ title: "Turbine" }] } });

	expect(await ask(first, "mcpServerSetEnabled(true)")).toMatchObject({ success: true, running: true });
	const { snippet } = await ask<{ snippet: string }>(first, "mcpServerGetConfigSnippet()");
	// The client is started from the very snippet that people are given to copy, with HOME
	// pointing to the application's home.
	const { command, args, env } = JSON.parse(snippet).mcpServers.corvalen;
	const client = new Client({ name: "test", version: "1" });
	await client.connect(new StdioClientTransport({ command, args, env: { ...env, HOME: first.home } }));
	const search = () => client.callTool({ name: "search_notes", arguments: { query: "turbine" } });
	expect(JSON.stringify(await search())).toContain("It stands still");

	expect(await first.quit()).toBe(0);
	expect(existsSync(join(first.home, ".orvasi", "mcp-server.json"))).toBe(false);
	// The client's own process outlives the application and has to say why it can't answer.
	await expect(search()).rejects.toThrow("isn't running");

	const next = await startApp({ desktop, home: first.home });
	// Nobody switches the server on again: the setting from the first run must be enough.
	await until(() => ask<{ running: boolean }>(next, "mcpServerGetStatus()").then(({ running }) => running));
	expect(JSON.stringify(await search())).toContain("It stands still");
	await client.close();
	await next.quit();
	await desktop.end();
});
