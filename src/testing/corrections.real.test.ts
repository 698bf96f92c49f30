import { beforeAll, expect, onTestFinished, test } from "vitest";
import type { Start } from "#main/start.ts";
import { openGtkWindow } from "./gtkWindow.ts";
import { sharedApp, type TestApp } from "./testApp.ts";
import { until } from "./testDesktop.ts";

let app: TestApp;
beforeAll(async () => {
	app = await sharedApp();
	// It takes the keyboard when it opens.
	await until(() => app.main(({ made }) => made.windowManager.controlPanelWindow?.isVisible), "panel");
});

test("a word that is put right where it was pasted enters the dictionary, and leaves it by Undo", async () => {
	const { desktop } = app;
	const dictionary = () => app.main(({ made }) => made.databaseManager.getDictionary());
	const ofOverlay = () => app.page<string[]>("mainWindow", "JSON.parse(localStorage.customDictionary)");
	await until(async () => (await dictionary()).length > 0, "the agent's name");
	const before = await dictionary();
	const recipe = await openGtkWindow(desktop, "Recipe");
	onTestFinished(() => void recipe.kill());
	await app.page("mainWindow", `appBridge.pasteText("buy some tumeric for dinner")`);
	let isWatched = false;
	const hears = ({ made }: Start) =>
		new Promise<void>((resolve) => void made.textEditMonitor.once("text-edited", () => resolve()));
	void app.main(hears).then(() => (isWatched = true));
	await until(async () => {
		await desktop.run("xdotool", "key", "space"); // taken back at once, it would be seen by luck alone
		return isWatched;
	}, "somebody who watches the field");
	const mistake = Array<string>(5).fill("BackSpace");
	await desktop.run("xdotool", "key", "ctrl+Left", "ctrl+Left", "Left", ...mistake, "type", "rmeric");
	await until(async () => (await dictionary()).length > before.length, "a learned word");
	expect(await dictionary()).toEqual([...before, "turmeric"]);

	const toast = `[...document.querySelectorAll(".toast")].find(({ textContent }) => textContent.includes("“turmeric”"))`;
	await until(() => app.page("mainWindow", `Boolean(${toast})`), "the notice");
	expect(await ofOverlay()).toContain("turmeric");
	// For a day it can be found there.
	const bell = "document.querySelector('.bell button')";
	await app.page("controlPanelWindow", `${bell}.click()`);
	const entry = `document.querySelector(".menu [aria-label*=turmeric] .btn")`; // others may be there from before
	await until(() => app.page("controlPanelWindow", `Boolean(${entry})`), "the notice under the bell");
	await app.page("controlPanelWindow", `${entry}.click()`);
	await expect.poll(async () => [await dictionary(), await ofOverlay()]).toEqual([before, before]);
	await until(() => app.page("controlPanelWindow", `!${entry}`), "its end");
	await app.page("controlPanelWindow", `${bell}.click()`);
	await until(
		() => app.page("controlPanelWindow", "document.querySelector('.menu') === null"),
		"a closed bell",
	);
});
