/*
 * Drives message boxes and the application menu of a running shell with key presses from xdotool.
 * The tests share one shell, which starts before them and ends after them, so the windows they
 * create are gone again at their end. Keys go to whichever window has the focus, hence the waits
 * for a window title before keys are pressed.
 */
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { until } from "#testing/testDesktop.ts";
import { startShell, type TestShell } from "#testing/testShell.ts";

let running: TestShell;
beforeAll(async () => {
	running = await startShell({
		pages: { "index.html": "<!doctype html><title>Notes</title><input id=field value=text autofocus>" },
	});
});
afterAll(() => running.end());

const keys = (...names: string[]) => running.desktop.run("xdotool", "key", ...names);
/** Waits until the window manager has given the keyboard to the window. */
const focused = (title: string) =>
	vi.waitFor(async () =>
		expect(await running.desktop.run("xdotool", "getwindowfocus", "getwindowname")).toBe(title),
	);

test("a message box opens before any other window and answers the button", async () => {
	const { dialogs } = running.shell;
	const options = {
		title: "Delete?",
		message: "Gone <for> ever",
		buttons: ["Cancel", "Delete"],
		defaultId: 1,
		cancelId: 0,
	};
	// Return presses the focused default button, whose value "1" comes back as the number 1.
	// Escape answers null, which becomes the `cancelId`, 0.
	const accepted = dialogs.message(options);
	await focused("Delete?");
	await keys("Return");
	expect(await accepted).toBe(1);
	const cancelled = dialogs.message(options);
	await focused("Delete?");
	await keys("Escape");
	expect(await cancelled).toBe(0);
	expect(running.shell.windows.all()).toEqual([]);
});

test("a question that comes by itself leaves the keyboard where it is", async () => {
	const { dialogs, windows } = running.shell;
	const window = windows.create({ width: 500, height: 300, title: "Letter" });
	await window.page.loadApp();
	window.show();
	await focused("Letter");
	const options = { title: "Allow?", message: "Sound", buttons: ["Allow", "Not now"], defaultId: 1 };
	const late = new AbortController();
	// Aborting counts as no answer: the message resolves with its `cancelId`, 1, although no
	// button was pressed.
	const unanswered = dialogs.message({ ...options, cancelId: 1, signal: late.signal });
	await focused("Allow?");
	late.abort();
	expect(await unanswered).toBe(1);
	const answer = dialogs.message({ ...options, isUnasked: true });
	const search = ["search", "--onlyvisible", "--name", "^Allow\\?$"];
	const [id] = (await until(() => running.desktop.run("xdotool", ...search), "the question")).split("\n");
	// If the question had taken the keyboard, the space would press its button and the "a" would
	// never reach the field. Only after `windowactivate` does a space answer it, with the default
	// button 1.
	await window.page.run("field.focus()");
	await keys("space", "a");
	await vi.waitFor(async () => expect(await window.page.run("field.value")).toContain("a"));
	expect(await running.desktop.run("xdotool", "getwindowfocus", "getwindowname")).toBe("Letter");
	await running.desktop.run("xdotool", "windowactivate", "--sync", id!, "key", "space");
	expect(await answer).toBe(1);
	window.destroy();
});

test("the application menu works by keys and from its button, on the window that has the focus", async () => {
	const { menus, windows } = running.shell;
	const chosen: string[] = [];
	const item = (label: string, accelerator?: string) => ({
		label,
		accelerator,
		click: () => void chosen.push(label),
	});
	menus.setApplicationMenu([
		{ label: "File", submenu: [item("New", "CmdOrCtrl+N"), { role: "close" }] },
		{ label: "Edit", submenu: [{ role: "selectAll" }, { role: "cut" }, item("Search")] },
	]);
	const window = windows.create({ width: 500, height: 300, title: "Notes" });
	await window.page.loadApp();
	window.show();
	await focused("Notes");
	await keys("ctrl+n");
	await vi.waitFor(() => expect(chosen).toEqual(["New"]));

	const choose = async (...names: string[]) => {
		// Awaited only after the keys, because the menu must be open to receive them.
		const done = menus.openApplicationMenu(window, { x: 10, y: 40 });
		await focused("Menu");
		await keys(...names);
		await done;
		await focused("Notes");
	};
	// Down goes from File to Edit, Right enters its items, and Up goes round from the first item
	// to the last, Search.
	await choose("Down", "Right", "Up", "Return");
	expect(chosen).toEqual(["New", "Search"]);
	await choose("Escape");
	await window.page.run("field.focus()");
	// Select all and then Cut must both act on the field of the window below, so the selection has
	// to outlast the second opening of the menu.
	await choose("Down", "Right", "Return");
	await choose("Down", "Right", "Down", "Return");
	await vi.waitFor(async () => expect(await window.page.run("field.value")).toBe(""));
	// The close item names no accelerator, yet Ctrl+W is expected to close the window.
	await keys("ctrl+w");
	await vi.waitFor(() => expect(window.isDestroyed).toBe(true));
});
