/*
 * Tests the view of transcriptions against the application's own database and sound files.
 * Dictations are saved inside the application through `made` before the view opens, then keys or
 * clicks work on the view, and the result is read from the page, the disk or another program's
 * window. Both tests share one application, so each closes the gallery window it opened.
 */
import { existsSync } from "node:fs";
import { beforeAll, expect, test } from "vitest";
import { openGallery } from "./gallery/openGallery.ts";
import { sharedApp, type TestApp } from "./testApp.ts";
import { until } from "./testDesktop.ts";
import { openTextWindow } from "./textWindow.ts";

let app: TestApp;
beforeAll(async () => {
	app = await sharedApp();
});

test("dictations that are selected by keyboard are deleted with their sound", async () => {
	const sounds = await app.main(({ made }) =>
		["Keep", "First", "Second"].map((word) => {
			const { id } = made.databaseManager.saveTranscription(`${word} dictation`);
			// Nine empty bytes are enough, as the test looks only at whether the file exists.
			const saved = made.audioStorageManager.saveAudio(id, new Uint8Array(9));
			return saved.success ? saved.path : "";
		}),
	);
	const view = await openGallery(app, "?view=transcriptions");
	const press = async (key: string, button: string) => {
		// Each try sets the focus anew and then checks it. Without the wait for
		// `document.hasFocus()`, the key could go to another window.
		const isFocused = `document.hasFocus() && document.activeElement === (${button})`;
		await until(() => view.page(`(${button})?.focus(), ${isFocused}`), button);
		await app.desktop.run("xdotool", "key", key);
	};
	const pickOf = (words: string) =>
		`[...document.querySelectorAll(".dictation")].find(({ innerText }) => innerText.includes("${words}"))?.querySelector(".pick")`;
	const called = (name: string) =>
		`[...document.querySelectorAll("button")].find(({ innerText }) => innerText === "${name}")`;
	await press("space", pickOf("First dictation"));
	await press("space", pickOf("Second dictation"));
	await press("Return", called("Delete"));
	await until(() => view.page(`document.activeElement === ${called("Cancel")}`));
	// The question starts on Cancel, so one Tab is needed before Return confirms the deletion.
	await app.desktop.run("xdotool", "key", "Tab", "Return");
	const listed = () => view.page<string>("document.querySelector('.history-log').innerText");
	await until(async () => !/First|Second/.test(await listed()));
	expect(await listed()).toContain("Keep dictation");
	expect(sounds.map((sound) => existsSync(sound))).toEqual([true, false, false]);
	await view.close();
});

test("a dictation is pasted again into the application that was in front before", async () => {
	await app.main(({ made }) => made.databaseManager.saveTranscription("Once more"));
	// Opened before the gallery, so that it is the window in front when the gallery takes over.
	const letter = await openTextWindow(app.desktop, "Letter");
	const view = await openGallery(app, "?view=transcriptions");
	const button = `document.querySelector(".dictation [aria-label='Paste again']")`;
	// `click()` returns undefined, so `??` goes on to ask whether the button exists: true ends the
	// wait right after the click, false means another try.
	await until(() => view.page(`${button}?.click() ?? ${button} !== null`), "the button");
	await until(letter.read, "the text");
	expect(letter.read()).toBe("Once more");
	await view.close();
	letter.close();
});
