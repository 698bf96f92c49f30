/*
 * Works the control panel's list of notes as a person would, with keys and clicks sent to the
 * desktop, and then looks for the outcome in the page, in the note store or in an exported file.
 * The tests share one application and run in order, so notes, folders, the open note and the
 * clipboard carry over from one to the next. That is why new notes are counted against a number
 * taken just before. Keys go out without waiting for an effect, so nearly every step is followed
 * by a wait for the state that the next one needs.
 */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { beforeAll, expect, test } from "vitest";
import { clickOn, useKeyboard } from "./keyboard.ts";
import { sharedApp, type TestApp } from "./testApp.ts";
import { until } from "./testDesktop.ts";

let app: TestApp;
// The side list must be there before the window is focused, and the focus must come before the
// first test: keys from xdotool go to whichever window has the keyboard.
beforeAll(async () => {
	app = await sharedApp();
	await until(() => panel("document.querySelector('.side') !== null"));
	await app.main(({ made }) => made.windowManager.controlPanelWindow?.focus());
});

const panel = <T>(expression: string) => app.page<T>("controlPanelWindow", expression);
/**
 * The application is handed over as a function because this line runs before beforeAll has
 * assigned it.
 */
const { press, type, walk } = useKeyboard(() => app);
/**
 * The selector is put between single quotes, so quotes inside it have to be double ones.
 */
const isFocused = (selector: string) => until(() => panel(`document.activeElement.matches('${selector}')`));
/**
 * Compares the whole list as one string, in page order with commas between titles. A row with a
 * --depth of its own gets "> " before it, however deep it lies: Beans under Roses reads "Roses,>
 * Beans". No rows give an empty string, so listIs("") waits for an empty list.
 */
const listIs = (expected: string) =>
	until(async () => {
		const rows = await panel(`[...document.querySelectorAll('.side .item')].map((row) =>
			(row.style.getPropertyValue('--depth') && '> ') + row.querySelector('.title').textContent).join()`);
		return rows === expected;
	}, expected);
/** Of the menu that was opened last, by the beginning of its letters, as menus are used without a pointer. */
const choose = async (entry: string, key = "Return") => {
	const isThere = `[...document.querySelectorAll('.menu .menu-item')].some(({ textContent }) => textContent.startsWith('${entry}'))`;
	await until(() => panel(isThere), entry);
	// Arrow keys pressed before the menu has the focus would go to the element that was focused
	// before.
	await until(() => panel("document.activeElement.closest('.menu') !== null"));
	// It looks before each step, so an entry that has the focus already needs no arrow. Twelve
	// steps down are the most it takes.
	for (let turn = 0; turn < 12; turn++) {
		if (
			await panel(
				`document.activeElement.matches('.menu-item') && document.activeElement.textContent.startsWith('${entry}')`,
			)
		)
			break;
		await walk("Down");
	}
	// Return chooses the entry, Right opens what lies beneath it, and Delete is meant for the
	// entry itself. After Right, the next call finds the submenu's entries too, since it searches
	// all menus on the page.
	await press(key);
};
/**
 * Focusing by script doesn't click the row. It doesn't wait either: the row must be in the list
 * already, or the call fails on null.
 */
const focusRow = (title: string) =>
	panel(`document.querySelector('.side .item-cover[aria-label="${title}"]').focus()`);
/**
 * A point nine pixels inside the element's top left corner, in screen coordinates and as strings
 * for xdotool. An element at 12.4 in a window at 100 gives 121.4, so "121".
 */
const placeOf = (selector: string) =>
	panel<string[]>(`(() => {
		const { x, y } = document.querySelector(${JSON.stringify(selector)}).getBoundingClientRect();
		return [x + screenX + 9, y + screenY + 9].map((place) => String(Math.round(place)));
	})()`);
async function makeNote(title: string): Promise<void> {
	await press("ctrl+n");
	// The note made before may still be open. Its title has to give way to the default one first,
	// or the new title would be typed over the old note's.
	await until(() => panel("document.querySelector('.note-title')?.textContent === 'Untitled Note'"));
	await isFocused(".ProseMirror");
	await panel("document.querySelector('.note-title').focus()"); // the default title gives way
	await app.desktop.run("xdotool", "type", "--delay", "200", title); // a second Ctrl+N at once is taken for a double click
	await press("Return");
	// The row is awaited because callers focus it or compare the list straight afterwards.
	await until(
		() => panel(`document.querySelector('.side .item-cover[aria-label="${title}"]') !== null`),
		title,
	);
}

test("workspaces and notes are made, nested, found, exported, moved and deleted without a pointer", async () => {
	await press("ctrl+shift+n");
	await isFocused(".menu input");
	await type("Garden");
	await press("Return");
	// The new workspace starts empty, so the lists compared below hold just the notes made here,
	// the newest first.
	await listIs("");
	await makeNote("Beans");
	await makeNote("Roses");
	await listIs("Roses,Beans");

	await focusRow("Beans");
	await press("Menu");
	await choose("Nest under", "Right");
	await choose("Roses");
	await listIs("Roses,> Beans");
	await focusRow("Roses");
	await press("Right", "Down"); // it is unfolded already
	await isFocused('.item-cover[aria-label="Beans"]');

	await press("ctrl+k");
	await isFocused("[role=dialog] input");
	await type("bea");
	await until(() =>
		panel("document.querySelector('[role=dialog] [role=option]')?.textContent.startsWith('Beans')"),
	);
	// Return takes a result of the search, so the list must have narrowed to the one note before
	// it is pressed.
	await until(() => panel("document.querySelectorAll('[role=dialog] [role=option]').length === 1"));
	await press("Return");
	await until(() => panel("document.querySelector('.note-title').textContent === 'Beans'"));
	await isFocused(".ProseMirror");

	const file = join(app.home, "beans.md");
	// The save dialog is replaced by a function that answers with the path at once, so that
	// nothing waits for a person to choose a file.
	await app.main(({ shell }, path) => void Object.assign(shell.dialogs, { save: async () => path }), file);
	// The export follows the typing without a wait for the note to be saved, and the file must
	// have the last letters all the same.
	await type("Last letters");
	await press("ctrl+e");
	await until(() => readFileSync(file, "utf8").includes("Last letters"));

	await focusRow("Beans");
	await press("Menu");
	await choose("Move to workspace", "Right");
	await choose("Personal");
	// The panel has to follow the note into the other workspace, or its row couldn't be focused
	// next.
	await until(() =>
		panel("document.querySelector('.titlebar [aria-haspopup=menu]').textContent === 'Personal'"),
	);
	await focusRow("Beans");
	await press("Menu");
	await choose("Delete");
	await until(() => panel(`document.querySelector('.side .item-cover[aria-label="Beans"]') === null`));
	// Undoing has to bring back the note with its text and open it again, not just restore its
	// row.
	await press("ctrl+z");
	await until(() => panel("document.querySelector('.note-title').textContent === 'Beans'"));
	await until(() => panel("document.querySelector('.ProseMirror').textContent === 'Last letters'"));
	await focusRow("Beans");
	await press("Menu");
	await choose("Delete");
	await until(() => panel(`document.querySelector('.side .item-cover[aria-label="Beans"]') === null`));
	// From the first button of the title bar, going backwards leads round to the end of the page,
	// where the notice can be reached by keyboard. After Return the focus has to be on a title bar
	// button again, and Beans back in the list, as focusRow needs its row.
	await panel("document.querySelector('.titlebar button').focus()");
	await press("shift+Tab", "shift+Tab", "Return"); // the notice comes last in the page
	await isFocused(".titlebar button");
	await focusRow("Beans");
	await press("Menu");
	await choose("Delete");
	await until(() => panel(`document.querySelector('.side .item-cover[aria-label="Beans"]') === null`));

	await press("ctrl+shift+n", "Escape");
	await isFocused("[role=menuitem]"); // which was a field for a name
	await choose("Garden", "Delete");
	// The count is looked for within the question's text. "1 note" doesn't occur in "2 notes", so
	// the two questions can't be mistaken for each other.
	const isAsked = (count: string) =>
		until(() => panel(`document.querySelector('[role=alertdialog]')?.textContent.includes('${count}')`));
	// Roses is the one left: Beans was moved to Personal before it was deleted.
	await isAsked("1 note");
	// A second note gets into the folder while the question about one is still open. Confirming
	// must then ask again with the new count instead of deleting a note nobody was asked about.
	await app.main(({ made: { databaseManager: store } }) => {
		const garden = store.getFolders().find(({ name }) => name === "Garden");
		store.saveNote("Meanwhile", "Words", "personal", null, null, garden?.id);
	});
	await press("Tab", "Return");
	await isAsked("2 notes");
	// The new question starts on the button that isn't the dangerous one, so Return alone wouldn't
	// delete. Tab leads on to the other.
	await isFocused("[role=alertdialog] .btn:not(.btn-danger)");
	await press("Tab", "Return");
	const folders = () => app.main(({ made }) => made.databaseManager.getFolders().map(({ name }) => name));
	await until(async () => !(await folders()).includes("Garden"));
});

test("what is typed at once after Ctrl+N, a double click or a search belongs to the note that they open, and is found", async () => {
	const contents = () =>
		app.main(({ made }) => made.databaseManager.getNotes().map(({ content }) => content));
	// With all of it in one xdotool run, no new process gives the application time between the
	// shortcut and the first letter. Type takes every argument that follows as text, so these must
	// come last. The "--" keeps words that begin with a dash from being read as options.
	const typeOn = (words: string) => ["type", "--delay", "20", "--", words];
	await app.desktop.run("xdotool", "key", "ctrl+n", ...typeOn("Milk\n- eggs"));
	// The typed dash starts a list, which is stored as Markdown with a blank line before it. The
	// first note in the store is taken to be the one changed last.
	await until(async () => (await contents())[0] === "Milk\n\n- eggs");
	const button = await placeOf(".side-tools .btn");
	const count = (await contents()).length;
	// The double click must make one note, not two, hence one more than the count taken before it.
	await app.desktop.run("xdotool", "mousemove", ...button, "click", "--repeat", "2", "1", ...typeOn("Once"));
	await until(async () => (await contents())[0] === "Once");
	expect(await contents()).toHaveLength(count + 1);
	// "--args 1" ends the text after "Fresh", so that the next key command in the same run isn't
	// typed as words.
	const isFresh = ["key", "ctrl+n", "type", "--args", "1", "Fresh"]; // and still on its way when the next key is pressed
	await app.desktop.run("xdotool", ...isFresh, "key", "ctrl+k", ...typeOn("milk\nham"));
	await until(async () => (await contents()).includes("Fresh"));
	// "milk" goes into the search, the line break opens the note found, and "ham" lands behind its
	// list as a paragraph of its own. The changed note comes first again, although Fresh is newer.
	await until(async () => (await contents())[0] === "Milk\n\n- eggs\n\nham");
	await app.desktop.run("xdotool", ...typeOn(" and zebra"));
	// The word was typed a moment ago, and the search has to know it already.
	await app.desktop.run("xdotool", "key", "ctrl+k", ...typeOn("zebra"));
	await until(() => panel("document.querySelectorAll('[role=dialog] [role=option]').length === 1"));
	// Closing the search gives the caret back to where it was, so the "s" completes "zebra".
	await app.desktop.run("xdotool", "key", "Escape", ...typeOn("s"));
	await until(async () => (await contents())[0] === "Milk\n\n- eggs\n\nham and zebras");
});

test("after a click on a note in the list, or Enter in its search, letters go on in its text, and arrows through the list", async () => {
	// Of the two ids only that of "Clicked" is kept. It is saved last and so stands above "Below",
	// which is why Down leads from one to the other.
	const [, id = 0] = await app.main(({ made: { databaseManager: store, noteChanges } }) =>
		["Below", "Clicked"].map((title) => {
			const { note } = store.saveNote(title, "Frogs");
			noteChanges.added(note);
			return note.id;
		}),
	);
	await until(() => panel(`document.querySelector('.side .item-cover[aria-label="Clicked"]') !== null`));
	const click = ["mousemove", ...(await placeOf('.side .item-cover[aria-label="Clicked"]')), "click", "1"];
	await app.desktop.run("xdotool", ...click, "key", "Down");
	await isFocused('[aria-label="Below"]');
	await app.desktop.run("xdotool", ...click);
	const textBeforeCaret = () =>
		app.main(({ made }) => made.windowManager.controlPanelWindow?.page.ask("text-before-caret", [], 1000));
	await until(async () => (await textBeforeCaret()) === "Frogs"); // dictated words don't stick to it
	await app.desktop.run("xdotool", "type", "--delay", "20", " and toads");
	const content = () => app.main(({ made }, noteId) => made.databaseManager.getNote(noteId)?.content, id);
	await until(async () => (await content()) === "Frogs and toads");
	await panel("document.querySelector('.side input').focus()");
	// The words before the line break are a search, and Enter opens the note with the caret at its
	// end, where ", newts" goes on.
	await app.desktop.run("xdotool", "type", "--delay", "20", "and toads\n, newts");
	await until(async () => (await content()) === "Frogs and toads, newts");
	// The search is emptied, as its words would still be in the field when the rows "Below" and
	// "Above" are looked for.
	await panel("document.querySelector('.side input').focus()");
	await press("ctrl+a", "BackSpace");

	// The button is held down while another window adds a note that belongs above this row. If the
	// list moved at once, the release would hit a different row and the click would be lost. The
	// new row may appear after the click has opened "Below".
	await app.desktop.run("xdotool", "mousemove", ...(await placeOf('[aria-label="Below"]')), "mousedown", "1");
	await until(() => panel(`document.querySelector('.side [aria-label="Below"]').matches(":active")`));
	await app.page("mainWindow", "appBridge.saveNote('Above', '')");
	await panel("appBridge.getNotes()"); // and it has heard of the new one
	await app.desktop.run("xdotool", "mouseup", "1");
	await until(() => panel("document.querySelector('.note-title').textContent === 'Below'"));
	await until(() => panel(`document.querySelector('.side .item-cover[aria-label="Above"]') !== null`));
});

test("who types on in the chat while a note opens finds the rest there, not in the note that was open before", async () => {
	const save = (title: string) =>
		app.main(({ made }, name) => made.databaseManager.saveNote(name, "").note.id, title);
	const open = (id: number) =>
		app.main(
			({ made }, noteId) =>
				made.windowManager.sendToControlPanel("navigate-to-note", { noteId, folderId: null }),
			id,
		);
	const contentOf = (id: number) =>
		app.main(({ made }, noteId) => made.databaseManager.getNote(noteId)?.content, id);
	const [before, next] = [await save("Open before"), await save("Opens next")];
	await open(before);
	await until(() => panel("document.querySelector('.note-title')?.textContent === 'Open before'"));
	await clickOn(panel, "Chat");
	await isFocused("[data-chat-input]");
	// At 52 letters the typing lasts long enough for a note to open in the midst of it.
	const words = "abcdefghijklmnopqrstuvwxyz".repeat(2);
	// Both run at once: the next note is opened as soon as the chat's field has ten letters, while
	// the others are still coming.
	await Promise.all([
		type(words),
		until(() => panel("document.activeElement.value.length > 9")).then(() => open(next)),
	]);
	// If twenty letters stay in the chat, the note has the last 32. Every string ends with an
	// empty one, so an empty note is compared as a space, which the letters don't contain.
	await until(async () => words.endsWith((await contentOf(next)) || " "), "the rest in the note");
	expect(await contentOf(before)).toBe("");
	await clickOn(panel, "Chat"); // which keeps its beginning for whoever comes back
	await isFocused("[data-chat-input]");
	await press("ctrl+a", "BackSpace");
	await until(() => panel("document.activeElement.value === ''"));
	// Back to the notes, where the next test looks for its rows.
	await clickOn(panel, "Notes");
});

test("a list that is pasted at once after Ctrl+N, or after a click on a note, stays a list", async () => {
	const list = "Frogs\n\n- toads\n- newts";
	const [id = 0] = await app.main(
		({ made: { databaseManager: store, noteChanges } }, content) =>
			["Empty", "Copied"].map((title) => {
				const { note } = store.saveNote(title, title === "Copied" ? content : "");
				noteChanges.added(note);
				return note.id;
			}),
		list,
	);
	// Unlike the imported function of this name, it clicks nothing: it waits for the row and gives
	// the arguments for a click, so that a paste can follow in the same run.
	const clickOn = async (title: string) => {
		await until(() => panel(`document.querySelector('.side .item-cover[aria-label="${title}"]') !== null`));
		return ["mousemove", ...(await placeOf(`.side .item-cover[aria-label="${title}"]`)), "click", "1"];
	};
	await app.desktop.run("xdotool", ...(await clickOn("Copied")));
	// The second item shows that the whole list is on the page. Copying earlier could take the
	// text of the note open before.
	await until(() => panel("document.querySelector('.ProseMirror li + li')?.textContent === 'newts'"));
	await panel("document.querySelector('.ProseMirror').focus()");
	await press("ctrl+a", "ctrl+c");
	const count = await app.main(({ made }) => made.databaseManager.getNotes().length);
	// No delay between the two keys, so the paste arrives while the new note is still opening.
	await app.desktop.run("xdotool", "key", "--delay", "0", "ctrl+n", "ctrl+v");
	await until(() =>
		panel("document.querySelector('.side [aria-current] .title')?.textContent === 'Untitled Note'"),
	);
	// Measured only now that the new note has its row, because a row added above moves those below
	// it.
	const clickBelow = await clickOn("Empty"); // which stays there when the words come into the list
	await until(() =>
		app.main(
			({ made }, { count, list }) => {
				const notes = made.databaseManager.getNotes();
				return notes.length === count + 1 && notes[0]?.content === list;
			},
			{ count, list },
		),
	);
	await app.desktop.run("xdotool", ...clickBelow, "key", "ctrl+v");
	const content = () => app.main(({ made }, noteId) => made.databaseManager.getNote(noteId)?.content, id);
	await until(async () => (await content()) === list);
});

test("what was only said in a note is found as well, and leads to its recordings", async () => {
	await app.main(({ made: { databaseManager: store } }) => {
		const { id } = store.saveNote("Pond", "").note;
		store.updateNote(id, { transcript: "A heron stands in the water" });
		store.saveTranscription("A heron stands in the water", null, { noteId: id });
	});
	await press("ctrl+k");
	await isFocused("[role=dialog] input");
	await type("heron");
	// The page's function for announcements is covered by one that keeps the text.
	await panel("void (document.ariaNotify = (text) => { window.told = text; })");
	await press("Return");
	await until(() => panel("document.querySelector('.note-title').textContent === 'Pond'"));
	await until(() =>
		panel("document.querySelector('main').innerText.includes('A heron stands in the water')"),
	);
	// Deleting the document's own property uncovers the built-in function again. It answers true,
	// so the kept text is the result.
	expect(await panel("delete document.ariaNotify && window.told")).toBe("Pond"); // to a screen reader
});

test("a sentence is found where it was said, also when the note's summary has its words", async () => {
	await app.main(({ made: { databaseManager: store } }) => {
		const { id } = store.saveNote("Lake", "Bring the boat").note;
		store.updateNote(id, { transcript: "An ibis stands in the reeds" });
		store.saveTranscription("An ibis stands in the reeds", null, { noteId: id });
		store.createBrew(id, null, "Summary", "They saw an ibis");
	});
	await press("ctrl+k");
	await isFocused("[role=dialog] input");
	await type("ibis");
	// Note and summary both have "ibis", so the result is picked by the whole sentence, which only
	// the transcript has.
	const said = `[...document.querySelectorAll("[role=dialog] [role=option]")].find(({ textContent }) =>
		textContent.includes("An ibis stands in the reeds"))`;
	await until(() => panel(`Boolean(${said})`), "the sentence");
	await panel(`${said}.click()`);
	await until(() => panel("document.querySelector('.note-title').textContent === 'Lake'"));
	await until(() =>
		panel("document.querySelector('main').innerText.includes('An ibis stands in the reeds')"),
	);
});

test("the list follows what other windows do to notes", async () => {
	const elsewhere = <T>(expression: string) => app.page<T>("mainWindow", expression);
	const id = await elsewhere<number>("appBridge.saveNote('Elsewhere', 'words').then(({ note }) => note.id)");
	await until(() => panel(`document.querySelector('.side .item-cover[aria-label="Elsewhere"]') !== null`));
	await panel(`document.querySelector('.side .item-cover[aria-label="Elsewhere"]').click()`);
	await until(() => panel("document.querySelector('.note-title').textContent === 'Elsewhere'"));
	await elsewhere(`appBridge.updateNote(${id}, { title: 'Renamed' })`);
	await until(() => panel("document.querySelector('.note-title').textContent === 'Renamed'"));
	await elsewhere(`appBridge.deleteNote(${id})`);
	// With no note open there is no title at all, which counts as gone too.
	await until(() => panel("document.querySelector('.note-title')?.textContent !== 'Renamed'"));
	await until(() => panel(`document.querySelector('.side .item-cover[aria-label="Renamed"]') === null`));
});

test("whoever writes in a note that another program deletes goes on in a new one, with all words", async () => {
	// The highest id is the note made last. The store's own order won't do, as changing an older
	// note brings that to the front.
	const newest = () =>
		app.main(({ made }) => made.databaseManager.getNotes().toSorted((one, other) => other.id - one.id)[0]);
	await press("ctrl+n");
	await app.desktop.run("xdotool", "type", "--delay", "20", "Half a ");
	await until(() => panel("document.querySelector('.ProseMirror')?.textContent.startsWith('Half a')"));
	const deleted = await newest();
	await app.page("mainWindow", `appBridge.deleteNote(${deleted?.id})`);
	await app.desktop.run("xdotool", "type", "--delay", "20", "sentence");
	// The new note needs the words from before the deletion as well as those after it, and an id
	// of its own shows that the deleted one didn't come back.
	await until(async () => (await newest())?.content === "Half a sentence");
	expect((await newest())?.id).not.toBe(deleted?.id);
});
