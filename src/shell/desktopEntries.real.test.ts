/*
 * Registers a scheme on a started desktop, opens an address through `xdg-open` and `gio`, and
 * compares what reaches the command. The same test then turns on the start at login and moves the
 * program, to see when the entry follows.
 */
import { chmodSync, readFileSync, renameSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { startDesktop, type TestDesktop, until } from "#testing/testDesktop.ts";
import { DesktopEntries, type DesktopEntryParts } from "./desktopEntries.ts";
import { createCommandRunner } from "./services/commandRunner.ts";

let desktop: TestDesktop;
beforeAll(async () => {
	desktop = await startDesktop({ hasCompositor: false });
});
afterAll(() => desktop.end());

/**
 * A shell that expanded this on its way would split it at `&` or run `$(id)`, and the comparison
 * would fail.
 */
const ADDRESS = "corvalen-test://auth?code=1&state=$(id)";

test.each([
	["xdg-open", [], "program", []],
	["gio", ["open"], "a program", ["100% $HOME", 'back\\slash "quoted"']],
])("%s hands an address of our scheme to our command", async (opener, options, name, args) => {
	const { HOME } = desktop.env;
	const program = join(HOME, name);
	const output = join(HOME, "output");
	// Both cases share one home, and a file left by the first would end the wait of the second at
	// once.
	rmSync(output, { force: true });
	// The rename at the end keeps the wait from reading a half-written file.
	writeFileSync(
		program,
		`#!/bin/sh\nprintf '%s\\n' "$@" > "${output}.part"; mv "${output}.part" "${output}"\n`,
	);
	chmodSync(program, 0o755);
	const commands = createCommandRunner(desktop.env);
	let toolRuns = 0;
	const parts: DesktopEntryParts = {
		platform: "linux",
		environment: desktop.env,
		command: [program, ...args],
		icon: null,
		run: async (tool, toolArgs) => {
			toolRuns++;
			return (await commands.run(tool, toolArgs)).code;
		},
	};
	const entries = new DesktopEntries(parts);
	expect(await entries.registerScheme("corvalen-test", null)).toBe(true);
	// Finds the same entry and the choice in `mimeapps.list`, so it returns before `xdg-mime`.
	expect(await entries.registerScheme("corvalen-test", null)).toBe(true);
	expect(toolRuns).toBe(1); // it is slow, and every start registers
	await commands.launch(opener, [...options, ADDRESS]);
	expect(await until(() => readFileSync(output, "utf8"))).toBe(`${[...args, ADDRESS].join("\n")}\n`);

	expect(entries.opensAtLogin()).toBe(false);
	entries.setLogin(true);
	const login = join(HOME, ".config/autostart/corvalen.desktop");
	const chosen = readFileSync(login, "utf8");
	expect(chosen).toContain(" --hidden\n");
	const moved = new DesktopEntries({ ...parts, command: [`${program}-moved`, ...args] });
	await moved.registerScheme("corvalen-test", null);
	expect(readFileSync(login, "utf8")).toBe(chosen); // both versions are there
	// Now the path in the login entry leads nowhere, which is what makes the next registration
	// rewrite its `Exec` line.
	renameSync(program, `${program}-moved`);
	await moved.registerScheme("corvalen-test", null);
	expect(readFileSync(login, "utf8")).toBe(chosen.replace(name, `${name}-moved`));
	entries.setLogin(false);
	expect(entries.opensAtLogin()).toBe(false);
});
