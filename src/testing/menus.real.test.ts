/*
 * Opens the context menu and the application menu with real mouse and key events and checks what
 * their entries do in the control panel. The keys go to whichever window has the focus, so the
 * set-up waits until the panel has it. The app is shared, so each test puts away what it opened,
 * registered or saved.
 */
import { beforeAll, expect, test } from "vitest";
import { sharedApp, type TestApp } from "./testApp.ts";
import { until } from "./testDesktop.ts";

let app: TestApp;
beforeAll(async () => {
	app = await sharedApp();
	await until(() => panel("document.querySelector('.statusbar') !== null"));
	await app.main(({ made }) => made.windowManager.controlPanelWindow?.focus());
	await until(() => panel("document.hasFocus()"), "the keyboard in the panel");
});

const panel = <T>(expression: string) => app.page<T>("controlPanelWindow", expression);
const xdotool = (...words: string[]) => app.desktop.run("xdotool", ...words);

test("a right click offers what can be done with a text, and its field keeps the focus", async () => {
	await xdotool("key", "ctrl+k");
	await until(() => panel("document.activeElement.matches('input')"));
	await xdotool("type", "brave");
	await xdotool("key", "ctrl+a");
	// The mouse needs a place on the screen, so the window's own position is added: a window at
	// 200 with a field at 100 gives 340 across, and half the field's height puts the pointer in
	// its middle.
	const place = await panel<number[]>(`(({ left, top, height }) =>
		[screenX + left + 40, screenY + top + height / 2].map(Math.round))(document.activeElement.getBoundingClientRect())`);
	await xdotool("mousemove", ...place.map(String));
	// Takes the first entry. The whole list is compared before any key is sent, so a menu that
	// offers too much fails here. A menu opened by mouse has nothing selected, hence the Down.
	const choose = async (offered: string) => {
		await xdotool("click", "3");
		const entries = `[...document.querySelectorAll("[role=menuitem] .truncate")].map((entry) => entry.textContent).join()`;
		await until(async () => (await panel(entries)) === offered, offered);
		await xdotool("key", "Down", "Return");
	};
	const text = () => panel("document.activeElement.value");
	await choose("Cut,Copy,Paste,Select All");
	await until(async () => (await text()) === "");
	// Nothing is selected in the empty field, so there is nothing to cut or copy.
	await choose("Paste,Select All");
	await until(async () => (await text()) === "brave");
	await xdotool("key", "ctrl+a", "Menu");
	await until(() => panel("document.querySelector('[role=menuitem]') !== null"), "the menu");
	await xdotool("key", "Return"); // opened by key, it begins at its first entry
	await until(async () => (await text()) === "");
	await xdotool("key", "Escape");
	await until(() => panel("document.querySelector('[role=dialog]') === null"));
});

test("Alt alone opens the application menu, as part of a hotkey it doesn't", async () => {
	// Asking fails while no window is active, as can happen when a menu opens or closes; an empty
	// name keeps the polling going.
	const active = () => xdotool("getactivewindow", "getwindowname").catch(() => "");
	// Does nothing when pressed. It has to be registered so that Alt is held as part of a real
	// hotkey.
	await app.main(({ shell }) => shell.shortcuts.register("Alt+F7", () => {}));
	await xdotool("keydown", "Alt_L", "key", "F7", "keyup", "Alt_L");
	await xdotool("key", "--delay", "50", "shift+Alt_L"); // another keyboard layout, for many people
	await new Promise((next) => setTimeout(next, 1000)); // long enough for a menu to open
	expect(await active()).toContain("Control Panel");
	await xdotool("key", "Alt_L");
	await until(async () => (await active()) === "Menu");
	await xdotool("key", "Escape");
	await until(async () => (await active()) !== "Menu");
	await app.main(({ shell }) => shell.shortcuts.unregister("Alt+F7"));
});

test("the application menu undoes what the note editor has made of a line", async () => {
	const id = await app.main(({ made }) => {
		const { note } = made.databaseManager.saveNote("Shopping", "milk");
		made.windowManager.sendToControlPanel("navigate-to-note", { noteId: note.id, folderId: null });
		return note.id;
	});
	const body = `document.querySelector('[aria-label="Note body"]')`;
	await until(() => panel(`${body}?.textContent === "milk"`));
	await panel(`${body}.focus()`);
	await panel(`document.querySelector('[aria-label="Formatting"] [aria-label="Checklist"]').click()`);
	await until(() => panel(`${body}.querySelector("li") !== null`));
	await xdotool("key", "Alt_L");
	await until(async () => (await xdotool("getactivewindow", "getwindowname").catch(() => "")) === "Menu");
	// The entry is reached by its position, so a change in the order of the menus would make these
	// keys choose another one.
	await xdotool("key", "--delay", "60", "Down", "Right", "Return");
	await until(() => panel(`${body}.querySelector("li") === null`));
	await app.main(({ made }, noteId) => made.databaseManager.deleteNote(noteId), id);
});
