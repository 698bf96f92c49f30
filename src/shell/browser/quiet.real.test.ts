/*
 * Shows a form with an email and a password field in a browser that writes a network log, and
 * reads that log after the end. It must hold begun requests, but no name lookup, TCP connection or
 * sent UDP bytes.
 */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { temporaryFolder } from "#testing/temporaryFolder.ts";
import { startShell } from "#testing/testShell.ts";

interface NetLog {
	constants: { logEventTypes: Record<string, number> };
	events: { type: number; params?: object }[];
}

test("the browser looks nobody up and connects to nobody by itself", async () => {
	const file = join(temporaryFolder(), "net.json");
	const form = "<!doctype html><title>Form</title><form><input name=email><input type=password></form>";
	const { shell, end } = await startShell({
		pages: { "index.html": form },
		switches: { "log-net-log": file },
	});
	const window = shell.windows.create({ width: 300, height: 200, spellcheck: true });
	await window.page.loadApp();
	window.show();
	// The log is complete JSON only once the browser has ended.
	await end();

	const { constants, events } = JSON.parse(readFileSync(file, "utf8")) as NetLog;
	const { URL_REQUEST_START_JOB: asked, ...types } = constants.logEventTypes;
	const sent = ["HOST_RESOLVER_MANAGER_JOB", "TCP_CONNECT_ATTEMPT", "UDP_BYTES_SENT"].map(
		(name) => types[name],
	);
	// Events carry numbers, not names. A name that the browser doesn't know would become
	// undefined, match no event and let the last check pass for nothing.
	expect(sent).not.toContain(undefined);
	expect(events.some(({ type }) => type === asked)).toBe(true); // it would like to
	expect(events.filter(({ type }) => sent.includes(type))).toEqual([]);
});
