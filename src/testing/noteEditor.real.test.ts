import { beforeAll, expect, test } from "vitest";
import { openTestStore } from "./openTestStore.ts";
import { sharedApp, startApp, type TestApp } from "./testApp.ts";
import { until } from "./testDesktop.ts";

let shared: TestApp;
beforeAll(async () => {
	shared = await sharedApp();
});

const panel = <T>(app: TestApp, expression: string) => app.page<T>("controlPanelWindow", expression);
const press = (...keys: string[]) => shared.desktop.run("xdotool", "key", "--delay", "40", ...keys);
const type = (words: string) => shared.desktop.run("xdotool", "type", "--delay", "20", "--", words);

/** With the caret behind its last word. */
async function openNote(app: TestApp, content: string): Promise<number> {
	const id = await app.main(async ({ made }, content) => {
		const { note } = made.databaseManager.saveNote("Plan", content);
		await made.windowManager.createControlPanelWindow();
		made.windowManager.controlPanelWindow?.focus();
		made.windowManager.sendToControlPanel("navigate-to-note", { noteId: note.id, folderId: null });
		return note.id;
	}, content);
	const body = "document.querySelector('[aria-label=\"Note body\"]')";
	await until(() => panel(app, `${body}?.textContent.includes(${JSON.stringify(content.slice(0, 5))})`));
	await panel(app, `${body}.focus()`);
	await until(() => panel(app, "document.hasFocus()"), "the keyboard in the note");
	await press("ctrl+End");
	return id;
}
const isTyped = (app: TestApp, text: string) =>
	until(() => panel(app, `document.querySelector('.ProseMirror').textContent === "${text}"`), text);
const stored = (app: TestApp, id: number) =>
	app.main(({ made }, noteId) => made.databaseManager.getNote(noteId)?.content, id);

test("a note is written by keyboard alone, and the menu keeps its keys", async () => {
	const id = await openNote(shared, "Words\n\n[brew:7|Summary|2026-01-31 10:00:00]\n");
	await type("below the chip");
	await press("Return");
	await type("## Heading");
	await press("Return");
	await type("- [ ] an ==open== ");
	await press("ctrl+b");
	await type("task");
	await panel(shared, "void appBridge.onAppMenuAction(({ action }) => { window.asked = action })");
	await press("ctrl+alt+2");
	await until(() => panel(shared, "window.asked === 'toggle-list'"));
	await press("ctrl+alt+2"); // and back
	const wanted =
		"Words\n\n[brew:7|Summary|2026-01-31 10:00:00]\n\nbelow the chip\n\n## Heading\n\n- [ ] an ==open== **task**\n";
	await until(async () => (await stored(shared, id)) === wanted);
	await until(() =>
		panel(shared, "document.querySelector('.statusbar [role=status]').textContent === 'Saved'"),
	);

	await press("shift+Tab", "shift+Tab", "End", "Home"); // out of the list, then to the tools
	await until(() => panel(shared, "document.activeElement.ariaLabel === 'Bold'"), "the first tool");
	await shared.main(({ made }, noteId) => made.databaseManager.deleteNote(noteId), id);
});

test("what was typed a moment before a reload, a crash and a quit is there afterwards", async () => {
	const app = await startApp({ desktop: shared.desktop });
	const id = await openNote(app, "First");
	await type(" second");
	await isTyped(app, "First second");
	await panel(app, "window.isOld = true, void setTimeout(() => location.reload())");
	await until(async () => (await stored(app, id)) === "First second");
	await until(() => panel(app, "!window.isOld && document.querySelector('.ProseMirror') !== null"));

	await openNote(app, "Other");
	await type(" words");
	await until(() => panel(app, "Object.keys(localStorage).some((key) => key.startsWith('unsavedNote'))"));
	process.kill(await app.main(() => process.pid), "SIGKILL");
	await app.exited;
	const next = await startApp({ desktop: shared.desktop, home: app.home });
	await until(async () => (await stored(next, id + 1)) === "Other words");

	const last = await openNote(next, "Third");
	const file = await next.main(({ made }) => made.databaseManager.db?.name);
	await type(" time");
	await isTyped(next, "Third time");
	await next.quit();
	expect(openTestStore({ file }).store.getNote(last)?.content).toBe("Third time");
});
