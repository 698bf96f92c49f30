/*
 * Checks the note editor as a person meets it: notes are written, clicked and pasted into with
 * real key presses and mouse moves on the desktop, and the result is read from the page or the
 * database. Each test opens a fresh note with `openNote`, which leaves the caret at its end;
 * `isTyped` then waits for what is shown, and `stored` reads what is saved. One app is shared, so
 * its tests delete the notes they made. The last test starts an app of its own, because it
 * crashes, kills and quits it.
 */
import { beforeAll, expect, test } from "vitest";
import type { Page } from "#shell/browser/page.ts";
import { openTestStore } from "./openTestStore.ts";
import { sharedApp, startApp, type TestApp } from "./testApp.ts";
import { until } from "./testDesktop.ts";

let shared: TestApp;
beforeAll(async () => {
	shared = await sharedApp();
});

const panel = <T>(app: TestApp, expression: string) => app.page<T>("controlPanelWindow", expression);
/**
 * Keys go to whichever window has the desktop's keyboard, not to a given app, so a test makes sure
 * of the focus first.
 */
const press = (...keys: string[]) => shared.desktop.run("xdotool", "key", "--delay", "40", ...keys);
/**
 * `--` ends the options; words such as "- [ ] an" would otherwise be read as one.
 */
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
	// Compares five characters, since Markdown and blank lines don't show in the page's text:
	// "First\n\n- [ ] task" is looked for as "First". Content must therefore begin with five plain
	// characters.
	await until(() => panel(app, `${body}?.textContent.includes(${JSON.stringify(content.slice(0, 5))})`));
	await panel(app, `${body}.focus()`);
	await until(() => panel(app, "document.hasFocus()"), "the keyboard in the note");
	await press("ctrl+End");
	return id;
}
/**
 * Paragraphs are joined without a gap, so "First" and "Last!" read "FirstLast!". The text goes
 * into the expression unescaped: a double quote would break it, and a backslash followed by t
 * arrives as a tab.
 */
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
	// The app's menu has to get this key even with the caret in the text. The listener above keeps
	// the action's name where the page can be asked for it.
	await press("ctrl+alt+2");
	await until(() => panel(shared, "window.asked === 'toggle-list'"));
	await press("ctrl+alt+2"); // and back
	const wanted =
		"Words\n\n[brew:7|Summary|2026-01-31 10:00:00]\n\nbelow the chip\n\n## Heading\n\n- [ ] an ==open== **task**\n";
	await until(async () => (await stored(shared, id)) === wanted);
	await until(() => panel(shared, "document.querySelector('.statusbar').innerText.includes('Saved')"));

	// Escape goes first because Tab within the text can write a tab character instead of moving
	// on.
	await press("Escape", "Tab", "Tab", "Tab", "Tab", "space"); // past the chip's buttons to the task's box
	await until(async () => (await stored(shared, id)) === wanted.replace("[ ]", "[x]"), "a ticked task");
	await until(() => panel(shared, "document.activeElement.type === 'checkbox'"), "the keyboard at the box");
	await press("ctrl+z", "Tab");
	await until(
		() => panel(shared, "document.activeElement.matches('.capture *')"),
		"what comes after the text",
	);
	expect(await stored(shared, id)).toBe(wanted);
	await panel(shared, "document.querySelector('.ProseMirror').focus()");

	await press("shift+Tab", "shift+Tab", "End", "Home"); // out of the list, then to the tools
	await until(() => panel(shared, "document.activeElement.ariaLabel === 'Bold'"), "the first tool");
	await shared.main(({ made }, noteId) => made.databaseManager.deleteNote(noteId), id);
});

test("keys that are pressed at a task's box write nothing over marked words", async () => {
	const id = await openNote(shared, "First\n\n- [ ] task");
	await press("ctrl+a", "Escape", "Tab");
	await until(() => panel(shared, "document.activeElement.type === 'checkbox'"), "the keyboard at the box");
	// The words are still marked, so an "x" that reached the text would replace them. Space ticks
	// the box.
	await press("x", "space");
	await until(async () => (await stored(shared, id)) === "First\n\n- [x] task", "a ticked task");
	await shared.main(({ made }, noteId) => made.databaseManager.deleteNote(noteId), id);
});

/** A part of the text's place, or of what else is named. */
async function pressAt(toX: number, toY: number, held: string[] = [], of = "article"): Promise<void> {
	// Turns a part of the element's box into a point on the screen. A box 600 wide and 400 high at
	// (100, 50), pressed at (0.5, 0.8), gives (400, 370) in the page. The window's place and its
	// frame are added to that, with the frame's whole width counted at the left and its whole
	// height at the top.
	const [x = 0, y = 0] = await until(() =>
		panel<number[]>(
			shared,
			`(({ x, y, width, height }) => [
				screenX + outerWidth - innerWidth + x + width * ${toX}, screenY + outerHeight - innerHeight + y + height * ${toY},
			].map(Math.round))(document.querySelector(${JSON.stringify(of)}).getBoundingClientRect())`,
		),
	);
	const hand = ["mousemove", `${x}`, `${y}`, ...held.flatMap((key) => ["keydown", key])];
	// Held keys go down before the button and come up after it, in one command; a key left down
	// would change what later tests press.
	const release = ["sleep", "0.1", "mouseup", "1", ...held.flatMap((key) => ["keyup", key])];
	await shared.desktop.run("xdotool", ...hand, "mousedown", "1", ...release);
}

test("whoever presses into an empty page, below the text or beside it writes there", async () => {
	const id = await openNote(shared, "First\n\nLast");
	// Four fifths down is below the two lines, and the caret goes behind the last word. Near the
	// upper left corner it goes before the first.
	await pressAt(0.5, 0.8);
	await type("!");
	await isTyped(shared, "FirstLast!");
	await pressAt(0.02, 0.03);
	await type("The ");
	await isTyped(shared, "The FirstLast!");
	await panel(shared, "document.querySelector('.note-title').focus()");
	await pressAt(0.5, 0.8, ["shift"]); // marks nothing from a caret that nobody sees
	await type("!");
	await isTyped(shared, "The FirstLast!!");
	await press("ctrl+n");
	await isTyped(shared, "");
	await until(
		() => panel(shared, "document.activeElement.matches('.ProseMirror')"),
		"the keyboard in the new note",
	);
	await pressAt(0.5, 0.5);
	await type("my first words");
	await isTyped(shared, "my first words");
	// `ctrl+n` made the note after this one, so its id is one higher.
	await shared.main(({ made }, noteId) => [noteId, noteId + 1].map(made.databaseManager.deleteNote), id);
});

test("a click near the edge marks nothing and moves nothing; pulled past it, the marking goes on under a hand that rests", async () => {
	const lines = Array.from({ length: 80 }, (_, index) => `Line ${index}`);
	const id = await openNote(shared, lines.join("\n\n"));
	await press("ctrl+Home");
	const scrolled = () => panel<number>(shared, "document.querySelector('article').scrollTop");
	await panel(shared, "document.querySelector('article').scrollTop = 300");
	// Three numbers, as points on the screen: 20 pixels into the first line, 12 above the bar for
	// recordings, and 10 below the text's lower edge.
	const [x = 0, y = 0, below = 0] = await panel<number[]>(
		shared,
		`(() => {
			const { x, bottom } = document.querySelector("article p").getBoundingClientRect();
			const bar = document.querySelector(".capture").getBoundingClientRect();
			const [left, top] = [screenX + outerWidth - innerWidth, screenY + outerHeight - innerHeight];
			return [left + x + 20, top + bar.top - 12, top + document.querySelector("article").getBoundingClientRect().bottom + 10].map(Math.round);
		})()`,
	);
	const hand = (...words: (string | number)[]) => shared.desktop.run("xdotool", ...words.map(String));
	await hand(
		"mousemove",
		x,
		y,
		"mousedown",
		1,
		"sleep",
		0.1,
		"mousemove_relative",
		1,
		0,
		"sleep",
		0.1,
		"mouseup",
		1,
	);
	await until(() => panel(shared, "getSelection().focusNode?.textContent !== 'Line 0'"), "the caret");
	expect([await scrolled(), await panel(shared, "getSelection().isCollapsed")]).toEqual([300, true]);

	// The hand moves once, to below the text, and then rests. Getting from 300 past 1200 takes
	// scrolling that goes on without further mouse events.
	await hand("mousedown", 1, "mousemove", x, below);
	await until(async () => (await scrolled()) > 1200, "the lines below");
	await hand("mouseup", 1);
	await shared.main(({ made }, noteId) => made.databaseManager.deleteNote(noteId), id);
});

test("the end of a long note is behind its last word, though nobody has seen it yet", async () => {
	const lines = Array.from({ length: 300 }, (_, index) => `Line ${index}`);
	const id = await openNote(shared, lines.join("\n\n"));
	for (const keys of [["ctrl+End"], ["ctrl+a", "Right"]]) {
		await press("ctrl+Home", ...keys);
		await type("!");
	}
	await until(() =>
		panel(shared, "document.querySelector('.ProseMirror').textContent.endsWith('Line 299!!')"),
	);
	await shared.main(({ made }, noteId) => made.databaseManager.deleteNote(noteId), id);
});

test("a click into the title sets the caret there, whatever was marked in it before", async () => {
	const id = await openNote(shared, "Words");
	await panel(shared, "document.querySelector('.note-title').focus()");
	await press("ctrl+a");
	await pressAt(0.5, 0.5);
	await type("Later ");
	await pressAt(0.99, 0.5, [], ".note-title");
	await press("ctrl+z"); // is for the title
	// Were the title still marked, " B" would replace "Plan" instead of following it.
	await type(" B");
	await until(
		() => panel(shared, "document.querySelector('.note-title').textContent === 'Plan B'"),
		"Plan B",
	);
	expect(await panel(shared, "document.querySelector('.ProseMirror').textContent")).toContain("Later");
	await press("Return", "ctrl+Home");
	await type("!");
	await until(
		async () => (await stored(shared, id))?.startsWith("!"),
		"a pause: what follows is undone by itself",
	);
	// Typing "!" was saved first, so deleting it is a step of its own and the undo brings back
	// just that letter.
	await press("BackSpace", "ctrl+z");
	await until(
		() => panel(shared, "document.querySelector('.ProseMirror').textContent[0] === '!'"),
		"the letter",
	);
	expect(await panel(shared, "document.querySelector('.note-title').textContent")).toBe("Plan B");
	// Steps are undone across text and title, the latest first: "!" goes, then " B". "Later ",
	// typed before them, stays.
	await press("ctrl+z", "ctrl+z");
	await until(
		() => panel(shared, "document.querySelector('.note-title').textContent === 'Plan'"),
		"Plan again",
	);
	await panel(shared, "document.querySelector('.ProseMirror').focus()");
	await press("ctrl+a");
	await pressAt(0.99, 0.5, [], ".note-title");
	await press("Return"); // leads to the text, where all is marked
	await type("?");
	// Had the marking come back with the keyboard, "?" would have replaced "Later" too.
	await until(() => panel(shared, "/Later.*[?]/.test(document.querySelector('.ProseMirror').textContent)"));
	await shared.main(({ made }, noteId) => made.databaseManager.deleteNote(noteId), id);
});

test("dictated words leave the clipboard to whoever moves a line meanwhile, and are learned from where they are put right", async () => {
	const id = await openNote(shared, "Bread\n\nEggs");
	const dictionary = () => shared.main(({ made }) => made.databaseManager.getDictionary());
	const before = await dictionary();
	await press("shift+Home", "ctrl+x");
	// Not awaited yet, so that the next keys come while `pasteText` may still be at work. "Eggs",
	// cut just before, has to be what `ctrl+v` brings, and not the dictated words.
	const pasting = shared.page("mainWindow", `appBridge.pasteText("some white cinammon")`);
	await isTyped(shared, "Breadsome white cinammon");
	await press("Return", "ctrl+v");
	await isTyped(shared, "Breadsome white cinammonEggs");
	expect(await pasting).toBe("pasted");

	await press("Up", "End", "ctrl+shift+Left");
	await type("cinnamon");
	await until(async () => (await dictionary()).includes("cinnamon"), "a learned word");
	const notice = `[...document.querySelectorAll(".toast")].find(({ textContent }) => textContent.includes("“cinnamon”"))`;
	await until(
		() => shared.page("mainWindow", `${notice}?.querySelector(".btn").click() === undefined`),
		"Undo",
	);
	await expect.poll(dictionary).toEqual(before);
	await shared.main(({ made }, noteId) => made.databaseManager.deleteNote(noteId), id);
});

test("dictated words are parted from the next one, and a tidied-up list is a list", async () => {
	const id = await openNote(shared, "Please ask today");
	const say = (words: string) => shared.page("mainWindow", `appBridge.pasteText(${JSON.stringify(words)})`);
	// Sets the caret right before "today"; the space after "gardener" has to be added by the app.
	await press("End", "ctrl+Left");
	await say("the tall gardener");
	await isTyped(shared, "Please ask the tall gardener today");
	await press("End", "Return");
	await say("- milk\n- eggs");
	await until(() => panel(shared, "document.querySelectorAll('.ProseMirror li').length === 2"), "a list");
	await shared.main(({ made }, noteId) => made.databaseManager.deleteNote(noteId), id);
});

test("words that come while all of a note is marked aren't marked, and the next key leaves them", async () => {
	const id = await openNote(shared, "Bread\n\nEggs");
	await press("ctrl+Home");
	const place = await shared.page("mainWindow", "appBridge.takeDictationPlace()");
	await press("ctrl+a");
	const put = `appBridge.pasteText("and milk", { place: ${JSON.stringify(place)} })`;
	expect(await shared.page("mainWindow", put)).toBe("pasted");
	await press("x");
	// "x" replaces the marked "Bread" and "Eggs"; the words that came are outside the marking and
	// stay.
	await isTyped(shared, "x and milk");
	await shared.main(({ made }, noteId) => made.databaseManager.deleteNote(noteId), id);
});

/**
 * The selector stands in single quotes and may not hold any itself; `pressOn` has it quoted as
 * JSON and can take them.
 */
const shows = (selector: string) => panel(shared, `document.querySelector('${selector}') !== null`);
const pressOn = (selector: string) => pressAt(0.5, 0.5, [], selector);

test("whoever presses or looks at something beside the text writes on where the caret was", async () => {
	const id = await openNote(shared, "First\n\n[brew:7|Summary|2026-01-31 10:00:00]\n\nLast");
	await press("ctrl+Home", "End");
	// As on a busy computer, where the next letters come before the window is done with the keys before them
	await panel(
		shared,
		"addEventListener('focusin', window.slowDown = () => { for (const end = Date.now() + 260; Date.now() < end; ); })",
	);
	let words = "First";
	const line = "document.querySelector('.ProseMirror p').textContent";
	// Sends the closing key and the words in one command, so the letters come while the window is
	// still busy. `words` grows with each call, "First", "First search", "First search menu", so a
	// letter that is lost or put elsewhere fails the wait.
	const writeOn = async (what: string, ...keys: string[]) => {
		const hand = keys.length > 0 ? ["key", ...keys] : [];
		await shared.desktop.run("xdotool", ...hand, "type", "--delay", "20", "--args", "1", "--", ` ${what}`);
		words += ` ${what}`;
		await until(() => panel(shared, `${line} === "${words}"`), words);
	};
	await press("ctrl+k");
	await until(() => shows("[role=dialog] input"));
	await type("Anna");
	await writeOn("search", "Escape");
	await pressOn("[aria-label=Export]");
	await until(() => shows("[role=menu]"));
	await writeOn("menu", "Escape");
	await pressOn(".statusbar button");
	await until(() => shows(".layer[role=dialog]"));
	await writeOn("panel", "Escape");
	await pressOn(".side .item [aria-haspopup=menu]");
	await until(() => shows("[role=menu]"));
	await writeOn("row", "Escape");
	await pressOn(".rail [aria-label=Settings]");
	await until(() => shows(".layer-dialog.settings[data-open]"));
	await writeOn("settings", "Escape");
	await pressOn(".page-head .chip");
	await pressOn("[role=menu] [role=menuitem]"); // a new workspace
	await until(() => shows("[role=menu] input"));
	await type("Garden");
	// A click elsewhere ends the naming. The next words come without a closing key, so that click
	// has to bring the caret back.
	await pressOn(".page-head time");
	await until(() => panel(shared, "document.querySelector('.page-head .chip').innerText === 'Garden'"));
	await writeOn("named");
	await pressOn(".page-head .chip");
	await pressOn("[role=menu] [role=menuitemradio]:not([aria-disabled=true])");
	await writeOn("moved");
	await press("shift+Home");
	await pressOn("[aria-label=Link]");
	await until(() => panel(shared, "document.activeElement.matches('[type=url]')"));
	await type("example.org");
	await writeOn("link", "Return");
	await pressOn("[title='Remove summary chip']");
	await until(async () => !(await shows(".brew-chip")));
	await writeOn("chip");

	await panel(shared, "document.querySelector('.note-title').focus()");
	await press("End", "ctrl+k");
	await until(() => shows("[role=dialog] input"));
	await shared.desktop.run("xdotool", "key", "Escape", "type", " B");
	await until(() => panel(shared, "document.querySelector('.note-title').textContent === 'Plan B'"));
	// In a note that is still opening, Tab leads nowhere else either
	const keys = ["key", "ctrl+n", "type", "--args", "1", "Plan", "key", "Tab", "type", "call Ann"];
	// `--args 1` ends the typing after "Plan"; without it xdotool would type "key" and "Tab" as
	// words too.
	await shared.desktop.run("xdotool", ...keys);
	await isTyped(shared, "Plan\\tcall Ann");
	// Taking the listener off needs the same function, hence `window.slowDown`. Left on, it would
	// slow the shared window for later tests.
	await panel(shared, "removeEventListener('focusin', window.slowDown)");
	await shared.main(({ made: { databaseManager } }, noteId) => {
		for (const { id, name } of databaseManager.getFolders())
			if (name === "Garden") databaseManager.deleteFolder(id);
		[noteId, noteId + 1].map(databaseManager.deleteNote);
	}, id);
});

test("words of an input method go below a chip that is selected", async () => {
	const chip = "[brew:7|Summary|2026-01-31 10:00:00]";
	const id = await openNote(shared, `Words\n\n${chip}\n`);
	await press("ctrl+Home", "Down");
	await until(() => shows(".brew-chip.ProseMirror-selectednode, .ProseMirror-selectednode .brew-chip"));
	await shared.main(async ({ made }) => {
		const page = made.windowManager.controlPanelWindow?.page as Page;
		// An input method announces itself with the key "Process", shows unfinished text, then
		// replaces it with the final words. The chip is selected meanwhile and must not be
		// overwritten.
		const press = { type: "rawKeyDown" as const, key: "Process", code: "KeyK", windowsVirtualKeyCode: 229 };
		await page.call("Input.dispatchKeyEvent", press);
		await page.call("Input.imeSetComposition", { text: "か", selectionStart: 1, selectionEnd: 1 });
		await page.call("Input.insertText", { text: "漢字" });
	});
	await until(
		async () => (await stored(shared, id))?.trimEnd() === `Words\n\n${chip}\n\n漢字`,
		"words below the chip",
	);
	await shared.main(({ made }, noteId) => made.databaseManager.deleteNote(noteId), id);
});

test("a summary that was copied into another note outlives its own one", async () => {
	const call = await openNote(shared, "Talked");
	const chip = await shared.main(({ made }, id) => {
		const saved = made.databaseManager.createBrew(id, null, "Minutes", "Ann brings the chairs");
		return saved.success ? `[brew:${saved.brew.id}|Minutes|2026-01-31 10:00:00]` : "";
	}, call);
	await panel(shared, `appBridge.updateNote(${call}, { content: ${JSON.stringify(`Talked\n\n${chip}\n`)} })`);
	const opener = "document.querySelector('.brew-chip-open')";
	await until(() => panel(shared, `${opener} !== null`), "the chip");
	await press("ctrl+a", "ctrl+c");
	const copy = await openNote(shared, "Later");
	await press("Return", "ctrl+v");
	await until(async () => (await stored(shared, copy))?.includes(chip), "the copy");
	const isRead = async () => {
		await panel(shared, `${opener}.click()`);
		await until(() =>
			panel(shared, "document.querySelector('[role=dialog]')?.innerText.includes('Ann brings')"),
		);
		await press("Escape");
		await until(() => panel(shared, "document.querySelector('[role=dialog]') === null"));
	};
	await isRead();
	// The copy is what remains of the chip now. It names the summary by the same id, which must
	// still lead to its text.
	await panel(shared, `appBridge.deleteNote(${call}).then(() => appBridge.forgetDeletedNote(${call}))`);
	await isRead();
	await shared.main(({ made }, id) => made.databaseManager.deleteNote(id), copy);
});

test("what was typed a moment before a reload, a crash and a quit is there afterwards", async () => {
	const app = await startApp({ desktop: shared.desktop });
	const id = await openNote(app, "First");
	await type(" second");
	await isTyped(app, "First second");
	// The timer lets this expression answer before the page goes. `isOld` is lost with the old
	// page, so its absence shows that the new one is there.
	await panel(app, "window.isOld = true, void setTimeout(() => location.reload())");
	await until(async () => (await stored(app, id)) === "First second");
	await until(() => panel(app, "!window.isOld && document.querySelector('.ProseMirror') !== null"));

	await openNote(app, "Other");
	await press("Home");
	// Position 1 is before the first letter, as the paragraph itself begins at 0.
	await until(() => panel(app, "localStorage.lastCaret.endsWith(' 1')"), "the caret before the word");
	await app.main(async ({ made }) => {
		const page = made.windowManager.controlPanelWindow?.page as Page;
		// Listens before the crash, so that the page's return can't be missed.
		const loaded = new Promise<void>((resolve) => void page.once("loaded", resolve));
		page.call("Page.crash").catch(() => {}); // never answered
		await loaded;
	});
	// Nothing here sets the focus or the caret; the app has to bring back both, or "Some " would
	// not stand before "Other".
	await until(() => panel(app, "document.hasFocus() && document.activeElement.matches('.ProseMirror')"));
	await type("Some ");
	await isTyped(app, "Some Other");
	await press("End");
	await type(" words");
	const isKept = `appBridge.getUnsavedNote(${id + 1}).then((kept) => kept?.content?.now === "Some Other words")`;
	// Either place will do, the store for unsaved text or the database, as long as the words are
	// out of the page before the kill.
	await until(async () => (await panel(app, isKept)) || (await stored(app, id + 1)) === "Some Other words");
	// SIGKILL leaves the app no moment to save. The next one starts with the same home and has to
	// find the words.
	process.kill(await app.main(() => process.pid), "SIGKILL");
	await app.exited;
	const next = await startApp({ desktop: shared.desktop, home: app.home });
	await until(async () => (await stored(next, id + 1)) === "Some Other words");

	const last = await openNote(next, "Third");
	// Asked for while the app runs, because after the quit the file is opened directly.
	const file = await next.main(({ made }) => made.databaseManager.db?.name);
	await type(" time");
	await isTyped(next, "Third time");
	await next.quit();
	// Read once, without waiting: the words must be in the file by the time the app has quit.
	expect(openTestStore({ file }).store.getNote(last)?.content).toBe("Third time");
});
