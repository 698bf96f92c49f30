import { beforeAll, expect, test } from "vitest";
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
	const close = await openGtkWindow(desktop, "Recipe");
	await app.page("mainWindow", `appBridge.pasteText("buy some tumeric for dinner")`);
	await new Promise((next) => setTimeout(next, 1500)); // nobody finds a mistake sooner
	await desktop.run("xdotool", "key", "ctrl+Left", "ctrl+Left", "Left", "BackSpace", "BackSpace");
	await desktop.run("xdotool", "key", "BackSpace", "BackSpace", "BackSpace");
	await desktop.run("xdotool", "type", "rmeric");
	await until(async () => (await dictionary()).length > before.length, "a learned word");
	expect(await dictionary()).toEqual([...before, "turmeric"]);

	const toast = `[...document.querySelectorAll(".toast")].find(({ textContent }) => textContent.includes("“turmeric”"))`;
	await until(() => app.page("mainWindow", `Boolean(${toast})`), "the notice");
	expect(await ofOverlay()).toContain("turmeric");
	await app.page("mainWindow", `${toast}.querySelector("button").click()`);
	await until(() => app.page("mainWindow", `!${toast}`), "its end");
	expect([await dictionary(), await ofOverlay()]).toEqual([before, before]);
	close();
});
