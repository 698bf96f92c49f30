/*
 * Runs a reset twice in a started app: once with a folder in the way, which must end in a message
 * and leave the app running, and once without it, which must end the process with code 0 and bring
 * up a successor. The desktop is shared through `desktop` and ended after the test.
 */
import { mkdirSync, rmdirSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { clickOn } from "#testing/keyboard.ts";
import { endSuccessor, startApp } from "#testing/testApp.ts";
import { startDesktop, type TestDesktop, until } from "#testing/testDesktop.ts";

let desktop: TestDesktop;
beforeAll(async () => {
	desktop = await startDesktop();
});
afterAll(() => desktop.end());

test("a reset that leaves something says so; one that works ends in another start", async () => {
	const app = await startApp({ desktop });
	const panel = <T>(expression: string) => app.page<T>("controlPanelWindow", expression);
	const press = (name: string) => clickOn(panel, name);
	/** The page looks out for it: it may have only a moment left. */
	const says = (text: string) =>
		panel(`new Promise((resolve) => {
			const look = () => (document.body.textContent.includes("${text}") ? resolve(null) : setTimeout(look, 15));
			look();
		})`);
	const reset = async () => {
		await press("Reset");
		await press("Delete Everything");
	};
	const dataPath = await app.main(({ shell }) => shell.app.dataPath);

	// A mark on the page's global object. It would be gone after a reload or a new start, so
	// finding it later proves that the failed reset left the window alone.
	await app.page("mainWindow", "isOld = true");
	await until(() => panel("document.querySelector('.titlebar') !== null"));
	await app.main(({ made }) => made.windowManager.sendToControlPanel("show-settings", "system"));
	const stuck = join(dataPath, "audio", "folder of somebody else");
	mkdirSync(stuck, { recursive: true });
	await reset();
	await says("Couldn't reset");
	await press("OK");
	expect(await app.page("mainWindow", "isOld")).toBe(true);

	rmdirSync(stuck);
	// The watch begins before the reset, as the page that shows these words goes away soon after.
	const farewell = says("All done");
	await reset();
	await farewell;
	expect(await app.exited).toBe(0);
	expect(app.output()).not.toContain("connection is not open");
	await endSuccessor(app);
});
