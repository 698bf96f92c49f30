/*
 * Checks the hotkey manager against a real X11 server, where a second client stands for another
 * program that holds keys. xdotool presses the keys, and a counter shows how many of them reached
 * the dictation callback. The last test starts the whole application and reads its notice instead.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { FakeWindows } from "#testing/fakeShell.ts";
import { silentLog } from "#testing/silentLog.ts";
import { startApp } from "#testing/testApp.ts";
import { startDesktop, type TestDesktop, until } from "#testing/testDesktop.ts";
import { startX11 } from "#testing/testX11.ts";
import { HotkeyManager } from "./hotkeyManager.ts";

let machine: TestDesktop;
beforeAll(async () => {
	machine = await startDesktop({ hasCompositor: false });
});
afterAll(() => machine.end());

test("on X11 a press counts once in front of any program, and a key that another one holds changes nothing", async () => {
	const ours = await startX11(machine);
	const other = await startX11(machine);
	expect(await other.shortcuts.register("F10", () => {})).toBe(true);
	const windows = new FakeWindows();
	// The environment names no desktop, so no backend is chosen and the keys are registered with
	// the X11 client itself.
	const manager = new HotkeyManager({
		shortcuts: ours.shortcuts,
		windows,
		environmentManager: { getDictationKey: () => "F9", saveDictationKey: () => ({ success: true }) },
		env: { XDG_SESSION_TYPE: "x11" },
		log: silentLog,
	});
	let presses = 0;
	const dictate = () => {
		presses += 1;
	};
	await manager.initializeHotkey(windows.create({ width: 1, height: 1 }), dictate);
	// Another program's window must be in front before the presses begin, as a global hotkey has
	// to work there too.
	machine.start("xterm", "-T", "letter");
	await until(async () => (await machine.run("xdotool", "getactivewindow", "getwindowname")) === "letter");

	expect(await manager.updateHotkey("F10", dictate)).toEqual({
		success: false,
		message: 'Could not register "F10". It may be in use by another application. Try: F8, F9, Pause',
		suggestions: ["F8", "F9", "Pause"],
	});
	/** All of it has been heard: the answer comes behind it. */
	const press = async (...keys: string[]) => {
		await machine.run("xdotool", ...keys);
		await ours.input.heldModifiers();
	};
	/** A moment after the key was let go. */
	const pressOnce = async (key: string) => {
		// Taken once, before the loop: the key is pressed again until a press counts, and the loop
		// ends with the first that does.
		const before = presses;
		await until(() => press("key", key).then(() => presses > before), key);
	};
	await press("keydown", "F9", "sleep", "1", "keyup", "F9"); // the keyboard repeats it
	expect(presses).toBe(1);
	await pressOnce("F9");
	expect(presses).toBe(2);

	// F7 is still down when it becomes the hotkey. Its repeats must not count, so the total stays
	// at 2 until it is let go and pressed anew.
	await machine.run("xdotool", "keydown", "F7"); // as it still is when it has just been recorded
	await manager.updateHotkey("F7", dictate);
	await press("sleep", "1", "keyup", "F7");
	expect(presses).toBe(2);
	await pressOnce("F7");
	await ours.close();
	await other.close();
});

test("who starts the application while its key is taken is told which one works", async () => {
	const other = await startX11(machine);
	// F8 is the default on X11, so the application meets a taken key and goes on to its fallbacks.
	await other.shortcuts.register("F8", () => {});
	const app = await startApp({ desktop: machine });
	const notices = () => app.page<string>("mainWindow", "document.querySelector('.toasts')?.textContent");
	await until(async () => (await notices()).includes('Using "F9" instead'));
	await app.quit();
	await other.close();
});
