/*
 * Plays one scenario against a started application: it plants values in two windows, resets while
 * a folder stands in the way, then resets again once the folder is gone. The helpers run source
 * text inside a window and repeat it with `until`, so a step waits for the screen. The second
 * reset needs the state that the first one left.
 */
import { mkdirSync, readFileSync, rmdirSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { startApp } from "#testing/testApp.ts";
import { startDesktop, type TestDesktop, until } from "#testing/testDesktop.ts";

let desktop: TestDesktop;
beforeAll(async () => {
	desktop = await startDesktop();
});
afterAll(() => desktop.end());

test("a reset that leaves something says so; one that works leaves every window as on the first day", async () => {
	const app = await startApp({ desktop });
	const panel = <T>(expression: string) => app.page<T>("controlPanelWindow", expression);
	// Clicks the last button with this text and tells whether there was one, so that `until` can
	// try again.
	const press = (name: string) =>
		until(() =>
			panel(`(() => {
				const button = [...document.querySelectorAll("button")].findLast((one) => one.textContent === "${name}");
				button?.click();
				return button !== undefined;
			})()`),
		);
	const says = (text: string) =>
		until(() => panel(`document.body.textContent.includes(${JSON.stringify(text)})`), text);
	const reset = async () => {
		await press("Reset");
		await press("Delete Everything");
	};
	const dataPath = await app.main(({ shell }) => shell.app.dataPath);

	// `isOld` is a global of the loaded page: a reload loses it, which is how the test recognises
	// a fresh window.
	await panel("appBridge.saveOpenAIKey('sk-old').then(() => { localStorage.theme = 'dark'; isOld = true; })");
	await app.page("mainWindow", "isOld = true");
	await until(() => panel("document.querySelector('.titlebar') !== null"));
	await app.main(({ made }) => made.windowManager.sendToControlPanel("show-settings", "system"));
	const stuck = join(dataPath, "audio", "folder of somebody else");
	mkdirSync(stuck, { recursive: true });
	await reset();
	await says("Couldn't reset");
	await press("OK");
	expect(await app.page("mainWindow", "isOld")).toBe(true);

	// Throws if the folder is gone, so it also proves that the failed reset left it.
	rmdirSync(stuck);
	await reset();
	await says("All done");
	await until(() => app.page("mainWindow", "typeof isOld === 'undefined'"));
	await until(() => panel("typeof isOld === 'undefined' && document.readyState === 'complete'"));
	expect(await panel("[localStorage.theme ?? 'light', localStorage.openaiApiKey ?? '']")).toEqual([
		"light",
		"",
	]);
	// Quitting comes first, so that a late write of the file would be noticed too.
	expect(await app.quit()).toBe(0);
	expect(readFileSync(join(dataPath, ".env"), "utf8")).not.toContain("sk-old");
});
