/*
 * Runs the whole application on a test desktop and follows hold mode from refusal to a working
 * hold. Key presses arrive two ways: xdotool triggers the global shortcut, while a pipe posing as
 * a kernel input device feeds the listener program. The page collects the dictation events it
 * receives in window.told, which the test reads back.
 */
import { mkdirSync, openSync, writeSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { startApp } from "#testing/testApp.ts";
import { startDesktop, type TestDesktop, until } from "#testing/testDesktop.ts";

/**
 * The kernel's code for the key, as it goes into the event below.
 */
const F8 = 66;
let desktop: TestDesktop;
beforeAll(async () => {
	desktop = await startDesktop();
});
afterAll(() => desktop.end());

/** A keyboard as the kernel shows it, for the listener program alone. */
async function plugIn(folder: string) {
	mkdirSync(folder);
	const keyboard = join(folder, "event0");
	await desktop.run("mkfifo", keyboard);
	// Opened for reading as well, so that opening the pipe does not wait for a reader.
	const file = openSync(keyboard, "r+");
	return (isDown: boolean) => {
		// The time fills the first 16 bytes and stays zero; type 1 at byte 16 marks a key event.
		const event = Buffer.alloc(24); // time, type, code, value
		event.writeUInt16LE(1, 16);
		event.writeUInt16LE(F8, 18);
		event.writeInt32LE(isDown ? 1 : 0, 20);
		writeSync(file, event);
	};
}

test("a held hotkey dictates until it is let go; without rights it is tapped, and the overlay says what to do", async () => {
	const folder = join(desktop.env.HOME, "input");
	const app = await startApp({ desktop, env: { START_MINIMIZED: "true", CORVALEN_INPUT_FOLDER: folder } });
	await until(() => app.page("mainWindow", "document.querySelector('.mic') !== null"));
	await app.page(
		"mainWindow",
		`window.told = [];
		appBridge.onStartDictation(() => told.push("start"));
		appBridge.onStopDictation(() => told.push("stop"));
		appBridge.onToggleDictation(() => told.push("toggle")); 0`,
	);
	const chooseHold = () => app.page("mainWindow", "appBridge.notifyActivationModeChanged('push')");
	const toast = () => app.page<string>("mainWindow", "document.querySelector('.toasts').textContent");
	// The input folder does not exist yet, since plugIn creates it later, so the listener has no
	// keyboard to read.
	await chooseHold();
	expect(await until(toast)).toContain("sudo usermod -aG input $USER");
	const told = () => app.page<string[]>("mainWindow", "told");
	await desktop.run("xdotool", "key", "F8"); // is tapped again
	await until(async () => (await told()).includes("toggle"));
	// Forgets the toggle, so that the last comparison sees only what the hold brings.
	await app.page("mainWindow", "told.length = 0");
	expect(await app.page("mainWindow", "localStorage.getItem('activationMode')")).toBe("tap");

	const turn = await plugIn(folder);
	await chooseHold();
	// If it did toggle, the exact list at the end would contain it.
	await desktop.run("xdotool", "key", "F8"); // the shortcut itself does nothing now
	turn(true);
	// The release has to wait for the start: a hold let go too early never becomes a dictation.
	await until(async () => (await told()).length > 0);
	turn(false);
	await until(async () => (await told()).length > 1);
	expect(await told()).toEqual(["start", "stop"]);
	await app.quit();
});
