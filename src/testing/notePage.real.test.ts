/*
 * Checks the page around a note's text, with its title, tabs, bar and messages, when a note
 * changes from several sides at once. Each test opens its notes through `openNote`, acts on the
 * control panel, and uses `overlay`, a second window, for changes that come from elsewhere. What
 * is shown is read from the page, what is saved from the database through `stored`. The app is
 * shared, so each test deletes its notes at the end.
 */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { beforeAll, expect, test } from "vitest";
import { useKeyboard } from "./keyboard.ts";
import { sharedApp, type TestApp } from "./testApp.ts";
import { until } from "./testDesktop.ts";

let app: TestApp;
beforeAll(async () => {
	app = await sharedApp();
});

const panel = <T>(expression: string) => app.page<T>("controlPanelWindow", expression);
/** Another window. */
const overlay = <T>(expression: string) => app.page<T>("mainWindow", expression);
const { press, type } = useKeyboard(() => app);
const stored = (id: number) => app.main(({ made }, noteId) => made.databaseManager.getNote(noteId), id);
const shownTitle = () => panel<string>("document.querySelector('.note-title')?.textContent");
const chosenTab = () =>
	panel<string>("document.querySelector('.page [role=tab][aria-selected=true]')?.textContent");

async function openNote(title: string, content = ""): Promise<number> {
	const id = await app.main(
		async ({ made }, noteTitle, text) => {
			const { note } = made.databaseManager.saveNote(noteTitle, text);
			await made.windowManager.createControlPanelWindow();
			made.windowManager.controlPanelWindow?.focus();
			made.windowManager.sendToControlPanel("navigate-to-note", { noteId: note.id, folderId: null });
			return note.id;
		},
		title,
		content,
	);
	await until(async () => (await shownTitle()) === title);
	await until(() => panel("document.hasFocus()"));
	return id;
}

test("title and text are typed in one go while another window renames the note, and exported to the last letter", async () => {
	const id = await openNote("Plan");
	await panel("document.querySelector('.note-title').focus()");
	await press("End");
	await type(" B");
	await press("Return");
	// " B" is saved before the other window renames the note, so the rename is the later change
	// and has to win.
	await until(async () => (await stored(id))?.title === "Plan B");
	await type("First words");
	await overlay(`appBridge.updateNote(${id}, { title: "Renamed" })`);
	await until(async () => (await shownTitle()) === "Renamed");

	const file = join(app.home, "export.md");
	await app.main(({ shell: { dialogs } }, path) => {
		const { save } = dialogs;
		// Answers the next save dialog with the path, then puts the real one back, so a single
		// export is served.
		dialogs.save = async () => {
			dialogs.save = save;
			return path;
		};
	}, file);
	await type(", last");
	// The export follows the last letters at once and has to include what may not be saved yet.
	await press("ctrl+e");
	await until(() => readFileSync(file, "utf8").includes("First words, last"), "the last letter in the file");
	expect(await stored(id)).toMatchObject({ title: "Renamed", content: "First words, last" });
	await overlay(`appBridge.deleteNote(${id})`);
	await until(async () => (await shownTitle()) !== "Renamed");
});

test("a dictation turns the page of its note, but not under the hands of somebody who writes", async () => {
	const other = await openNote("Other");
	const id = await openNote("Plan");
	await panel("document.querySelector('[aria-label=\"Note body\"]').focus()");
	// The dictation arrives in the middle of "writing". The word has to come out whole and the tab
	// has to stay; a mark for the new dictation is enough.
	await type("wri");
	await overlay(`appBridge.appendDictationToNote(${id}, "spoken")`);
	await until(() => panel("document.querySelector('.page [aria-label=\"New dictation to read\"]') !== null"));
	await type("ting");
	await until(async () => (await stored(id))?.content === "writing");
	expect(await chosenTab()).toBe("Notes");

	// Without the keyboard in the text nobody counts as writing, and the same kind of dictation
	// turns the page.
	await panel("document.activeElement.blur()");
	await overlay(`appBridge.appendDictationToNote(${id}, "again")`);
	await until(async () => (await chosenTab()) === "Recordings");
	await panel("document.querySelector('.note-title').focus()");
	await press("Return"); // leads to the text, wherever one is
	await type("!");
	await until(async () => (await stored(id))?.content.includes("!"));

	await overlay(`appBridge.appendDictationToNote(${other}, "elsewhere")`);
	await until(() =>
		panel("document.querySelector('.toast')?.textContent.includes('Dictation added to Other')"),
	);
	await overlay(`Promise.all([${id}, ${other}].map((noteId) => appBridge.deleteNote(noteId)))`);
});

test("a new summary turns the page, but not away from an open transcript or a tab that was chosen", async () => {
	const id = await openNote("Call");
	await overlay(`appBridge.appendDictationToNote(${id}, "spoken")`);
	await until(async () => (await chosenTab()) === "Recordings");
	// Plays the two messages of a summary without making one. The pause after each gives the page
	// time to turn; without it, a tab that stayed would prove nothing.
	const summarize = () =>
		app.main(async ({ made }, noteId) => {
			for (const status of ["processing", "success"] as const) {
				made.windowManager.sendToControlPanel("auto-brew-status", { noteId, status });
				await new Promise((next) => setTimeout(next, 300));
			}
		}, id);
	// `click()` returns nothing, which `until` would take for "not yet"; the comparison makes it
	// true.
	const click = (selector: string) =>
		until(() => panel(`document.querySelector(${JSON.stringify(selector)}).click() === undefined`), selector);

	await click(".recording .item-cover");
	await until(() => panel("document.querySelector('[role=dialog]') !== null"));
	await summarize();
	expect(await panel("document.querySelector('[role=dialog]') !== null")).toBe(true);
	await press("Escape");
	await until(() => panel("document.querySelector('[role=dialog]') === null"));
	await summarize();
	await until(async () => (await chosenTab()) === "Summaries");
	// A tab chosen by hand holds: the same messages that turned the page just before now leave it.
	await click(".segmented [data-value=recordings]");
	await summarize();
	expect(await chosenTab()).toBe("Recordings");
	await overlay(`appBridge.deleteNote(${id})`);
});

test("what is written at the end of a long note stands above the bar for recordings", async () => {
	const id = await openNote("Long", "Line\n\n".repeat(80));
	await panel("document.querySelector('[aria-label=\"Note body\"]').focus()");
	await press("ctrl+End", "Return");
	// Return leaves the caret in an empty paragraph, so the selection's node is the element
	// itself. A text node has no `getBoundingClientRect`.
	const isInSight = `(() => {
		const line = getSelection().anchorNode;
		return line.getBoundingClientRect().bottom < document.querySelector(".capture button").getBoundingClientRect().top;
	})()`;
	await until(() => panel(isInSight));
	await overlay(`appBridge.deleteNote(${id})`);
});
