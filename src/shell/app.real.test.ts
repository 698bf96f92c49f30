/*
 * Runs the shell with a real browser on a test desktop and checks how it ends: by quitting, at
 * once, or killed from outside. It also checks what a failed start says. The tests share one
 * desktop, whose home folder tells its browsers from others on the machine.
 */
import { spawn } from "node:child_process";
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { buildNodeScript } from "#testing/buildScripts.ts";
import { startDesktop, type TestDesktop, until } from "#testing/testDesktop.ts";
import { startShell } from "#testing/testShell.ts";

let desktop: TestDesktop;
beforeAll(async () => {
	desktop = await startDesktop({ hasCompositor: false });
});
afterAll(() => desktop.end());

/**
 * `pgrep` exits with 1 when nothing matches, so a failed run reads as no browser left.
 */
const browsers = () => desktop.run("pgrep", "-f", `chromium.*=${desktop.env.HOME}`).catch(() => "");

test("quitting can be held back, then closes the windows, saves their storage and ends the browser", async () => {
	const { shell, exited } = await startShell({ desktop });
	const events: string[] = [];
	const remove = shell.app.on("before-quit", (event) => {
		event?.preventDefault();
		events.push("held back");
	});
	shell.app.on("quit", () => void events.push("quit"));
	const window = shell.windows.create({ width: 300, height: 200 });
	await window.page.loadApp();
	window.on("closed", () => void events.push("closed"));
	shell.app.quit();
	// Without its listener the second `quit` is no longer held back.
	remove();
	// The page still answers, so the first `quit` closed nothing. The word is written just before
	// the end, to show that closing saves it.
	await window.page.run("localStorage.last = 'word'; 0");
	shell.app.quit();
	expect(await exited).toBe(0);
	// "quit" comes only after the windows have closed.
	expect(events).toEqual(["held back", "closed", "quit"]);
	await until(async () => (await browsers()) === ""); // its helpers end a moment after it

	// The same data folder, or the storage would start empty.
	const next = await startShell({ desktop, dataPath: shell.app.dataPath });
	const again = next.shell.windows.create({ width: 300, height: 200 });
	await again.page.loadApp();
	expect(await again.page.run("localStorage.last")).toBe("word");
	await again.page.run("localStorage.last = 'at once'; 0");
	// `exit` asks no listener and closes no window first, yet what was just written has to be
	// there at the third start.
	next.shell.app.exit(3);
	expect(await next.exited).toBe(3);
	await until(async () => (await browsers()) === "");

	const third = await startShell({ desktop, dataPath: shell.app.dataPath });
	const last = third.shell.windows.create({ width: 300, height: 200 });
	await last.page.loadApp();
	expect(await last.page.run("localStorage.last")).toBe("at once");
	await third.end();
});

test("a killed main process leaves no browser behind, and the next one starts at once", async () => {
	const folder = join(desktop.env.HOME, "killed");
	mkdirSync(folder);
	writeFileSync(join(folder, "index.html"), "<!doctype html><title>Killed</title>");
	writeFileSync(join(folder, "bridge.js"), "");
	const script = await buildNodeScript("src/testing/holdShell.ts");
	const start = async () => {
		const main = spawn(process.execPath, [script, folder], {
			env: desktop.env,
			stdio: ["ignore", "ignore", "inherit", "pipe"],
		});
		// The fourth entry of `stdio` is a pipe on descriptor 3, where the script's first data
		// says that it is ready.
		await new Promise((ready) => main.stdio[3]?.once("data", ready));
		return main;
	};
	const first = await start();
	// SIGKILL can't be caught, so the process gets no chance to end its browser itself. The second
	// start uses the same folder without waiting for the first browser to go.
	first.kill("SIGKILL");
	const second = await start();
	second.kill("SIGKILL");
	await expect.poll(browsers).toBe("");
});

test("what is missing is said in words", async () => {
	const environment = { ...desktop.env, CORVALEN_BROWSER: "/nowhere/chromium" };
	await expect(startShell({ desktop, environment })).rejects.toThrow("/nowhere/chromium is not there");
	// A folder can't be made beneath a plain file, whatever rights the user has.
	const file = join(desktop.env.HOME, "file");
	writeFileSync(file, "");
	await expect(startShell({ desktop, dataPath: join(file, "data") })).rejects.toThrow("can't be written");
	const screenless = { ...desktop.env, DISPLAY: "" };
	await expect(startShell({ desktop, environment: screenless })).rejects.toThrow("no screen");
});
