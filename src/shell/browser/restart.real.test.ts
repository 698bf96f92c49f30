/*
 * Kills the browser process outright and checks what comes back: the page with its parameters, the
 * window's place and size, and the keyboard focus. Both tests keep the process numbers they have
 * killed, so that waiting for a browser means waiting for a successor.
 */
import { setTimeout as sleep } from "node:timers/promises";
import { expect, test } from "vitest";
import { type TestDesktop, until } from "#testing/testDesktop.ts";
import { startShell } from "#testing/testShell.ts";
import { openTextWindow } from "#testing/textWindow.ts";

/** Answers once there is a browser that wasn't killed yet. */
function findBrowser({ env, run }: TestDesktop, killed: ReadonlySet<number>): Promise<number> {
	// Compared with whole command lines. The home folder of the test's own desktop keeps other
	// browsers on the computer out of it, and `-o` picks the oldest match.
	const pattern = `chromium.*--remote-debugging-pipe.*=${env.HOME}`;
	return until(async () => {
		const found = (await run("pgrep", "-of", pattern)).split("\n").map(Number);
		return found.find((one) => !killed.has(one));
	}, "a browser");
}

test("a window comes back, also when the browser is killed again while it is being opened", async () => {
	const { shell, desktop, end } = await startShell();
	const window = shell.windows.create({ x: 10, y: 20, width: 300, height: 200 });
	await window.page.loadApp({ panel: "true" });
	window.show();
	const killed = new Set<number>();
	// The first round kills the running browser at once, the next two its successors, 100 and 600
	// ms after they are found.
	for (const pauseMs of [0, 100, 600]) {
		const pid = await findBrowser(desktop, killed);
		await sleep(pauseMs); // it starts, or its windows are on their way
		process.kill(pid, "SIGKILL");
		killed.add(pid);
	}
	// The page must have been loaded again with the parameters given to `loadApp`, not merely
	// opened.
	await until(async () => (await window.page.run("location.search")) === "?panel=true");
	await until(async () => (await desktop.run("wmctrl", "-lG")).includes(" 10   20   300  200 "));
	expect(window.isVisible).toBe(true);
	await end();
});

test("who was writing when the browser crashed goes on there: in our window, or in another program", async () => {
	const { shell, desktop, end } = await startShell();
	const letter = await openTextWindow(desktop, "Letter");
	const window = shell.windows.create({ x: 10, y: 20, width: 300, height: 200 });
	await window.page.loadApp();
	window.show();
	// A failing command, as when no window is active, counts as an empty name, so that the polling
	// goes on.
	const inFront = () => desktop.run("xdotool", "getactivewindow", "getwindowname").catch(() => "");
	const killed = new Set<number>();
	const crash = async () => {
		const pid = await findBrowser(desktop, killed);
		killed.add(pid);
		process.kill(pid, "SIGKILL");
		await until(async () => (await findBrowser(desktop, killed)) && window.page.run("true"), "the window");
	};
	await until(() => window.isFocused, "the keyboard in our window");
	await crash();
	// What the shell believes about the focus isn't enough: the desktop must name our window as
	// well.
	await until(async () => window.isFocused && (await inFront()) === "Test", "the keyboard in it again");

	await letter.focus();
	await until(() => !window.isFocused, "the keyboard in the letter");
	await sleep(1200); // else the crash might have taken it
	await crash();
	await sleep(500); // time enough to take it
	expect(await inFront()).toBe("Letter");
	await end();
});
