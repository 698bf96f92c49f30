/*
 * Starts the whole application on a desktop of its own with a store whose header is gone, answers
 * the question by keyboard, and expects the note in the new store.
 */
import { mkdirSync, readdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { openTestStore } from "#testing/openTestStore.ts";
import { startApp } from "#testing/testApp.ts";
import { startDesktop, until } from "#testing/testDesktop.ts";

test("a start with a damaged store offers a new one, and goes on with what could be read", async () => {
	const desktop = await startDesktop();
	const home = join(desktop.env.HOME, "user");
	const folder = join(home, ".config", "Corvalen-development");
	mkdirSync(folder, { recursive: true });
	const file = join(folder, "transcriptions.db");
	const { store } = openTestStore({ file });
	store.saveNote("Plan", "Body");
	const bytes = store.db?.serialize() ?? Buffer.alloc(0);
	store.db?.close();
	// Only SQLite's header of 100 bytes is wiped, so opening fails while the note's page stays
	// readable. Writing after the close keeps the close from changing these bytes.
	writeFileSync(file, bytes.fill(0, 0, 100));

	const app = await startApp({ desktop, home });
	await until(async () => {
		// The kept file's name shows that the rescue took place.
		if (readdirSync(folder).some((name) => name.includes("-damaged-"))) return true;
		await desktop.run("xdotool", "search", "--onlyvisible", "--name", "be read any more");
		await desktop.run("xdotool", "key", "Return");
	});
	expect(await app.main(({ made }) => made.databaseManager.getNotes())).toMatchObject([{ title: "Plan" }]);
	await app.quit();
	await desktop.end();
});
