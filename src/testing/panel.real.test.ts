/*
 * Drives the control panel of a running app with key presses and clicks, and reads the outcome
 * back from its DOM. Strings given to `panel` are evaluated in the page, while functions given to
 * `app.main` run beside the app's managers and get outside values as arguments. The tests share
 * one app, so the notes they make are deleted and the zoom is reset before the next test.
 */
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { beforeAll, expect, test } from "vitest";
import { clickOn, useKeyboard } from "./keyboard.ts";
import { sharedApp, type TestApp } from "./testApp.ts";
import { until } from "./testDesktop.ts";

let app: TestApp;
beforeAll(async () => {
	app = await sharedApp();
	// `panel` is declared further down; that works because this callback runs only after the whole
	// module has been evaluated. The status bar shows that the page has rendered.
	await until(() => panel("document.querySelector('.statusbar') !== null"));
});

const panel = <T>(expression: string) => app.page<T>("controlPanelWindow", expression);
/**
 * `app` is still undefined here, so the keyboard gets a function that looks it up instead of its
 * value.
 */
const { press } = useKeyboard(() => app);
const click = (name: string) => clickOn(panel, name);
const dialogs = () =>
	panel<string[]>("[...document.querySelectorAll('[role=dialog] h2')].map((title) => title.textContent)");

test("a required update locks everything else until the policy allows this version again", async () => {
	// The server reads this variable at each request, so assigning a new policy below changes its
	// answer without a restart.
	let policy = [{ latest_version: "99.0.0", min_version: "99.0.0" }];
	const server = createServer((_request, response) => response.end(JSON.stringify(policy)));
	// Port 0 lets the system pick a free one, which is known only once the server listens.
	await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
	const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
	// The parameter's name matters: the shorthand property makes it the name of the environment
	// variable.
	await app.main((_start, SUPABASE_URL) => {
		Object.assign(process.env, { SUPABASE_URL, SUPABASE_ANON_KEY: "public" });
	}, address);
	// Runs the update check, then asks for the dictation panel and answers whether it did appear:
	// false while the app is locked, true once it may be used.
	const check = () =>
		app.main(async ({ made }) => {
			await made.updateManager.runStartupOrPeriodicCheck();
			made.windowManager.showDictationPanel();
			return made.windowManager.isDictationPanelVisible();
		});
	expect(await check()).toBe(false);
	await until(async () => (await dialogs()).length > 0);
	// The keys below must reach this window, or they would prove nothing about the lock.
	await app.main(({ made }) => made.windowManager.controlPanelWindow?.focus());
	for (const key of ["Escape", "ctrl+comma", "ctrl+n"]) await press(key);
	await app.main(({ made }) => made.windowManager.openSettings());
	await new Promise((next) => setTimeout(next, 300)); // long enough for any of them to open something
	// The exact list proves two things: Escape didn't close the dialog, and neither the shortcuts
	// nor the settings opened another.
	expect(await dialogs()).toEqual(["Update required"]);

	policy = [];
	expect(await check()).toBe(true);
	await until(async () => (await dialogs()).length === 0);
	// The app outlives this test, so the address goes before the server behind it does.
	await app.main(() => delete process.env.SUPABASE_URL);
	server.close();
});

test("a narrow window shows a note alone, and the list comes back", async () => {
	const noteId = await panel<number>("appBridge.saveNote('Alone', 'words').then(({ note }) => note.id)");
	/** Both are sized by a transition. */
	const isAlone = (isNoteAlone: boolean) =>
		until(() =>
			panel(`document.querySelector('.rail').inert === ${isNoteAlone} &&
				document.querySelector('.side').offsetWidth === ${isNoteAlone ? 0 : 264}`),
		);
	await click("Alone");
	// In a wide window an open note keeps the list beside it, 264 pixels wide and usable.
	await isAlone(false);

	await panel("appBridge.snapToMeetingMode()"); // beside a call
	await isAlone(true);
	await click("Back to notes");
	await isAlone(false);

	// Zooming in makes each CSS pixel larger, so `innerWidth` shrinks though the window keeps its
	// size. Each round presses once more until the page is narrower than 1024.
	await until(async () => {
		await press("ctrl+plus");
		return panel("innerWidth < 1024");
	});
	await isAlone(true);
	await press("ctrl+shift+n"); // workspaces are named beside the list
	await isAlone(false);
	await until(() => panel("document.activeElement.matches('.menu input')"));
	await press("Escape");
	await press("Escape");
	await click("Alone");
	await isAlone(true);

	await press("ctrl+0");
	await until(() => panel("innerWidth > 1024"));
	expect(await panel(`appBridge.deleteNote(${noteId})`)).toMatchObject({ success: true });
});

test("a note chosen in the status bar stays the target of dictation", async () => {
	// The title is placed between single quotes in the expression, so it must not contain one.
	const make = (title: string) =>
		panel<number>(`appBridge.saveNote('${title}', '').then(({ note }) => note.id)`);
	const noteIds = [await make("Target"), await make("Other")];
	await click("Other");
	await click("Dictation → Other");
	await click("Choose a note…");
	await until(() => panel("document.querySelector('.note-picker [data-row]') !== null"), "notes to choose");
	await click("Target");
	/** Where the keyboard rests, a tip has the title. */
	const target = () =>
		panel(`document.activeElement.blur(),
			[...document.querySelectorAll(".statusbar > button")].map(({ title }) => title)[1]`);
	await until(async () => (await target()) === "Dictation → Target · Pinned");
	// An unpinned target would now follow the note that is opened; the pinned one has to stay.
	await click("Other");
	expect(await target()).toBe("Dictation → Target · Pinned");
	for (const id of noteIds) await panel(`appBridge.deleteNote(${id})`);
	// With the pinned note deleted, the target goes back to following.
	await until(async () => String(await target()).includes("Following"));
});

test("a button that opens a dialog can't be used behind it, so that screen readers learn it anew, and has the keyboard back", async () => {
	// The attribute's value has no quotes because the selector is put between single quotes below.
	const button = ".rail [aria-label=Settings]";
	await panel(`document.querySelector('${button}').focus()`);
	await press("Return");
	await until(() => panel(`getComputedStyle(document.querySelector('${button}')).interactivity === 'inert'`));
	await press("Escape");
	await until(() => panel(`document.activeElement.matches('${button}')`));
});
