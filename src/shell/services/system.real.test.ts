/*
 * Registers a small script as the default program for https addresses, text files and folders,
 * then checks which argument reaches it through `createSystem`. The script leaves its arguments in
 * a file, `openedBy` reads that file back, and the test compares it with what was asked for.
 * Targets that don't exist or that no program handles must reject.
 */
import { chmodSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { silentLog } from "#testing/silentLog.ts";
import { startDesktop, until } from "#testing/testDesktop.ts";
import { createCommandRunner } from "./commandRunner.ts";
import { SessionBus } from "./sessionBus.ts";
import { createSystem } from "./system.ts";

test("addresses, files and folders open in the user's programs, letter for letter", async () => {
	const desktop = await startDesktop({ hasCompositor: false });
	const { HOME } = desktop.env;
	const opened = join(HOME, "opened");
	const opener = join(HOME, "opener");
	// The script writes to a `.part` file and renames it, so that the test can't read a
	// half-written one.
	writeFileSync(
		opener,
		`#!/bin/sh\nprintf '%s\\n' "$@" > "${opened}.part"; mv "${opened}.part" "${opened}"\n`,
	);
	chmodSync(opener, 0o755);
	const applications = join(HOME, ".local/share/applications");
	mkdirSync(applications, { recursive: true });
	mkdirSync(join(HOME, ".config"));
	const entry = ["[Desktop Entry]", "Type=Application", "Name=Opener", `Exec=${opener} %u`];
	writeFileSync(join(applications, "opener.desktop"), `${entry.join("\n")}\n`);
	const types = ["x-scheme-handler/https", "text/plain", "inode/directory"];
	// Each of the three types points to the same desktop entry, for example
	// `text/plain=opener.desktop`.
	const defaults = ["[Default Applications]", ...types.map((type) => `${type}=opener.desktop`)];
	writeFileSync(join(HOME, ".config/mimeapps.list"), `${defaults.join("\n")}\n`);
	const bus = new SessionBus(desktop.env.DBUS_SESSION_BUS_ADDRESS ?? null, silentLog);
	await bus.connect();
	const env = { ...desktop.env, BROWSER: "false" }; // it gets whatever has no program of its own
	const system = createSystem({ platform: "linux", bus, commands: createCommandRunner(env) });
	const openedBy = async (work: Promise<void>) => {
		await work;
		const text = await until(() => readFileSync(opened, "utf8"));
		// Emptied after each read, so that the next check can't pass on the previous target.
		writeFileSync(opened, "");
		return text.trim();
	};

	// The name begins like an option and holds spaces, shell syntax and a letter outside ASCII.
	// Any step that went through a shell or split the words would change it.
	const file = join(HOME, "--help & $(id) ü.txt");
	writeFileSync(file, "text");
	const address = "https://example.test/?a=1&b=$(id)`id`;--help";
	expect(await openedBy(system.openExternal(address))).toBe(address);
	expect(await openedBy(system.openPath(file))).toBe(file);
	expect(await openedBy(system.reveal(file))).toBe(HOME); // no file manager on this bus can show the file itself
	await expect(system.openPath(join(HOME, "gone"))).rejects.toThrow("ENOENT");
	// Either wording will do: one that names the scheme, or one that gives the exit code.
	await expect(system.openExternal("nobody-opens-this:x")).rejects.toThrow(/nobody-opens-this|code \d/);
	bus.close();
	await desktop.end();
});
