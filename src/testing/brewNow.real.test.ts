import { afterAll, beforeAll, expect, test } from "vitest";
import { useKeyboard } from "./keyboard.ts";
import { type AskedModel, startModels } from "./standInModels.ts";
import { sharedApp, type TestApp } from "./testApp.ts";
import { until } from "./testDesktop.ts";

let app: TestApp;
let models: Awaited<ReturnType<typeof startModels>>;
/** Until it is called the model thinks. */
let answer: (words: string) => void;
const isTitle = ({ system }: AskedModel) => system.startsWith("Generate a concise");

beforeAll(async () => {
	models = await startModels((asked) =>
		isTitle(asked)
			? "A title"
			: new Promise((resolve) => {
					// Each request overwrites the resolver of the one before. A test that wants to
					// answer an older request must keep its `answer` first.
					answer = resolve;
				}),
	);
	app = await sharedApp();
	await app.main(({ made }) => made.windowManager.createControlPanelWindow());
	await until(() => panel("document.querySelector('.statusbar') !== null"));
	// What other tests have left would get its summaries in between.
	await app.main(
		({ made }) => void made.databaseManager.db?.exec("UPDATE notes SET auto_generate_brews = 0"),
	);
	// The settings are written inside the page, so the panel has to be there before.
	await chooseReader("providers", "custom", "stand-in", models.url);
});
afterAll(async () => {
	// The application is shared, so the settings are taken away again, and before the server they
	// point to ends.
	await chooseReader(null, null, null, null);
	models.end();
});

const panel = <T>(expression: string) => app.page<T>("controlPanelWindow", expression);
/** Null takes a setting away. */
const chooseReader = (...[mode, provider, model, address]: (string | null)[]) => {
	const settings = {
		textAgentMode: mode,
		textAgentProvider: provider,
		textAgentModel: model,
		textAgentCloudBaseUrl: address,
	};
	// A browser sends storage events only to other documents, not to the one that wrote. The event
	// is dispatched by hand so that listeners in this page hear of the change too.
	return panel(`(() => {
		for (const [key, newValue] of Object.entries(${JSON.stringify(settings)})) {
			if (newValue === null) localStorage.removeItem(key);
			else localStorage[key] = newValue;
			dispatchEvent(new StorageEvent("storage", { key, newValue, storageArea: localStorage }));
		}
	})()`);
};
/**
 * A function is passed because `app` is still unset when this line runs.
 */
const { press, type } = useKeyboard(() => app);
/**
 * Tries again until an enabled button or menu item with exactly this text is found, and then
 * clicks it once. Both arguments go into the expression as they are, so neither may hold a double
 * quote. `within` tells apart buttons that share a name, such as "Brew" in the toolbar and in a
 * recording.
 */
const click = (text: string, within = "body") =>
	until(() =>
		panel(`(() => {
			const found = [...document.querySelectorAll("${within} :is(button, [role^=menuitem])")]
				.find((one) => one.textContent.trim() === "${text}" && !one.disabled);
			found?.click();
			return found !== undefined;
		})()`),
	);
/**
 * The summaries come newest first: after a second one, `brews[0]` is the new one and `brews[1]`
 * the older.
 */
const read = (id: number) =>
	app.main(
		({ made: { databaseManager } }, noteId) => ({
			...databaseManager.getNote(noteId),
			brews: databaseManager.getBrewsForNote(noteId).map(({ content }) => content),
		}),
		id,
	);
/**
 * Makes a note with its recordings, shows it and gives back its id. The wait looks at the title
 * alone, so the title must differ from that of the note shown before, or it would end too early.
 */
const open = async (title: string, content: string, recordings: string[] = []) => {
	const id = await app.main(
		({ made }, noteTitle, text, said) => {
			const { id } = made.databaseManager.saveNote(noteTitle, text).note;
			// Summaries are made only when a test asks for them. One that started by itself would
			// upset the count of requests.
			made.databaseManager.updateNote(id, { auto_generate_brews: 0 });
			for (const words of said) made.databaseManager.saveTranscription(words, null, { noteId: id });
			made.windowManager.controlPanelWindow?.focus();
			made.windowManager.sendToControlPanel("navigate-to-note", { noteId: id, folderId: null });
			return id;
		},
		title,
		content,
		recordings,
	);
	await until(async () => (await panel("document.querySelector('.note-title')?.textContent")) === title);
	return id;
};
/**
 * The total must match exactly. The third test, for instance, waits for 3 because the two before
 * it made one request each.
 */
const asked = (count: number) => until(() => models.asked.filter((one) => !isTitle(one)).length === count);

test("who writes on while a summary is made loses no letter, and it is made once", async () => {
	const id = await open("New note", "Tiles are ordered.");
	await click("Brew now");
	await asked(1);
	// This button is pressed while the model still thinks. The note must end with one summary all
	// the same.
	await panel(`document.querySelector(".capture .split button").click()`);
	await panel("document.querySelector('[aria-label=\"Note body\"]').focus()");
	await press("ctrl+End");
	// The answer arrives in the middle of the word "grout". Neither the letters typed before it
	// nor those after it may be lost when the chip is added to the text.
	await type(" And gro");
	answer("- Tiles");
	await type("ut, too.");
	await until(async () => (await read(id)).brews.length === 1, "summary");
	await until(async () => /grout, too\.\n\n\[brew:/.test((await read(id)).content ?? ""), "letters and chip");
	const note = await read(id);
	expect(note).toMatchObject({ title: "A title", enhanced_content: "- Tiles", brews: ["- Tiles"] });
	expect(note.content).toMatch(/^Tiles are ordered\. And grout, too\.\n\n\[brew:\d+\|[^\]]+\]\n*$/);
	expect(models.asked.map(({ path }) => path).every((path) => path.startsWith("/v1/"))).toBe(true);
	await until(() => panel("document.querySelector('.page [data-value=brews]') !== null"));
	// Whoever is writing isn't taken away from it: the tab for summaries has appeared, but "Notes"
	// stays selected.
	expect(await panel("document.querySelector('.page [aria-selected=true]').textContent")).toBe("Notes");
});

test("a summary's own words stay, whatever else is summarized", async () => {
	// Goes on with the note of the test before, which the panel still shows.
	const id = (await app.main(({ made }) => made.databaseManager.getNotes(null, 1)[0]?.id)) as number;
	await panel("document.querySelector('.page [data-value=brews]').click()");
	await until(() => panel("document.querySelector('.summaries .prose') !== null"));
	await panel("document.querySelector('.summaries .prose').focus()");
	await press("ctrl+End");
	await type(" in sage");
	await until(async () => (await read(id)).brews[0]?.includes("in sage"), "edit");
	// The note's `enhanced_content` follows an edit of its summary.
	expect((await read(id)).enhanced_content).toContain("in sage");
	await click("Brew now");
	await asked(2);
	await panel("document.querySelector('.summaries .prose').focus()");
	await press("ctrl+End");
	// Again the answer cuts a word in two. The rest, "me", must land in the summary being edited,
	// though the new one has taken the first place in the list.
	await type(" and thy");
	answer("- Another");
	await until(
		() => panel("document.querySelectorAll('.summaries nav .item').length === 2"),
		"second summary",
	);
	await type("me");
	await until(async () => (await read(id)).brews[1]?.includes("in sage and thyme"), "last letters");
	expect((await read(id)).brews[0]).toBe("- Another");
});

test("one that is cancelled leaves nothing, and the next one doesn't wait for it", async () => {
	const id = await open("Cancelled", "Words");
	await click("Brew now");
	await asked(3);
	// `click()` returns undefined, so the comparison turns true once the element has been clicked.
	for (const button of [".statusbar [title='Activity queue']", ".menu [aria-label=Cancel]"])
		await until(() => panel(`document.querySelector("${button}").click() === undefined`), button);
	await until(() => panel("document.querySelector('.brew-status') === null"));
	expect(await read(id)).toMatchObject({ brews: [], content: "Words" });
	// The next request overwrites `answer`, so the resolver of the cancelled one is kept. It
	// answers first below, and its words must not be stored.
	const late = answer;
	await click("Brew now");
	await asked(4);
	late("- Late");
	answer("- Next");
	await until(async () => (await read(id)).brews.length > 0, "summary");
	expect((await read(id)).brews).toEqual(["- Next"]);
});

test("recordings are summarized one after the other, each by its own words", async () => {
	// The third recording is blank. All three are ticked, yet only two requests follow, the fifth
	// and the sixth.
	const id = await open("Recorded", "Body", ["Tiles are grey.", "Grout is white.", " "]);
	await click("Recordings");
	await until(() => panel("document.querySelectorAll('.recording').length === 3"));
	await panel("document.querySelectorAll('.recording [role=checkbox]').forEach((box) => box.click())");
	await until(() => panel("document.querySelector('.page .sticky .split') !== null"));
	await click("Brew", ".page .sticky");
	await asked(5);
	// While the first request is open, the second waits in the queue and hasn't reached the model.
	await until(() => panel("document.querySelector('.page').textContent.includes('Queued')"), "queue");
	answer("- First");
	await asked(6);
	answer("- Second");
	await until(async () => (await read(id)).brews.length === 2, "summaries");
	// Takes the one line below the heading from each request. Requests without that heading add
	// nothing, and the sets make the order of the recordings irrelevant.
	const texts = models.asked.flatMap(({ text }) => /^## Recording Transcript\n(.*)$/m.exec(text)?.[1] ?? []);
	expect(new Set(texts)).toEqual(new Set(["Grout is white.", "Tiles are grey."]));
	expect((await read(id)).enhanced_content).toBeNull(); // neither speaks for the whole note
});

test("a summary that was asked for takes the place of the one that is shown", async () => {
	await open("Asked twice", "Words");
	// The numbers go on from the six requests before. The model's "- First" is a list item in
	// Markdown, so the page shows "First" without the dash.
	for (const [words, count] of [["First", 7] as const, ["Second", 8] as const]) {
		await until(() => panel("document.querySelector('.brew-status') === null"), "rest");
		await click("Brew now");
		await asked(count);
		answer(`- ${words}`);
		await until(
			() => panel(`document.querySelector('.summaries .prose')?.textContent === '${words}'`),
			words,
		);
	}
});

test("a double click puts a summary into its note once, and makes one sub note without leaving the note", async () => {
	const id = (await app.main(({ made }) => made.databaseManager.searchNotes("Asked twice")[0]?.id)) as number;
	// Uses the real mouse, so the button gets two clicks as a hand would give them, 180 ms apart.
	const doubleClick = async (name: string) => {
		await until(() => panel("document.querySelector('.brew-status') === null"), "rest"); // the buttons move up then
		// Adds the window's place on the screen to the button's centre in the page. With `screenX`
		// 100, `left` 40 and `width` 80 the mouse goes to 100 + 40 + 40 = 180. This holds as long
		// as the page begins at the window's corner.
		const place = await until(() =>
			panel<number[] | undefined>(`(() => {
				const button = [...document.querySelectorAll(".summaries footer button")].find((one) => one.innerText === "${name}");
				const { left, top, width, height } = button.getBoundingClientRect();
				return [screenX + left + width / 2, screenY + top + height / 2].map(Math.round);
			})()`),
		);
		await app.desktop.run(
			"xdotool",
			"mousemove",
			...place.map(String),
			"click",
			"--repeat",
			"2",
			"--delay",
			"180",
			"1",
		);
	};
	await doubleClick("Add to Notes");
	await doubleClick("Add as sub note");
	await until(() => panel("document.body.innerText.includes('Sub note created')"), "a sub note");
	await until(async () => (await read(id)).content?.includes("- Second"), "the summary in its note");
	// Two pieces mean that the words occur once. Had both clicks counted, there would be three.
	expect((await read(id)).content?.split("- Second")).toHaveLength(2);
	expect(await panel("document.querySelector('.note-title').textContent")).toBe("Asked twice");
});

test("the page turns to the new summary, not to the one before", async () => {
	await until(() => panel("document.querySelector('.brew-status') === null"), "rest");
	// Visiting another note first makes the page load "Asked twice" anew, with its older summaries
	// not on display.
	await open("Summed up elsewhere", "Words");
	await app.main(({ made }) => {
		const noteId = made.databaseManager.searchNotes("Asked twice")[0]?.id ?? 0;
		made.windowManager.sendToControlPanel("navigate-to-note", { noteId, folderId: null });
	});
	await until(
		async () => (await panel("document.querySelector('.note-title')?.textContent")) === "Asked twice",
	);
	await until(() => panel("document.querySelector('.page [data-value=brews]') !== null"), "its summaries");
	await click("Brew now");
	await asked(9);
	answer("- Third");
	await until(() => panel("document.querySelector('.summaries .prose') !== null"), "the summaries");
	// Read once and without a wait for the text: the first summary to appear must already be the
	// new one.
	expect(await panel("document.querySelector('.summaries .prose').textContent")).toBe("Third");
});

test("what was written in a VeskTask is given up only after a question", async () => {
	await until(() => panel("document.querySelector('.brew-status') === null"), "rest");
	await panel(`document.querySelector(".capture .split [aria-haspopup]").click()`);
	await click("Manage VeskTasks...");
	await until(() => panel("document.querySelector('.task-manager textarea') !== null"), "the manager");
	const prompt = () => panel<string>("document.querySelector('.task-manager textarea').value");
	// `at` counts from 0, so `openTask(1)` opens the second entry.
	const openTask = (at: number) =>
		panel(`document.querySelectorAll(".task-manager .side .item")[${at}].querySelector("button").click()`);
	await openTask(1);
	await panel("document.querySelector('.task-manager textarea').focus()");
	await press("ctrl+End");
	await type(" My own rule.");
	// Escape and a change to another task are the two ways out tried here. Both must ask, and
	// "Keep editing" must leave the typed rule in place.
	for (const leave of [() => press("Escape"), () => openTask(2)]) {
		await leave();
		await click("Keep editing");
		await until(() => panel("document.querySelector('[role=alertdialog]') === null"), "no question");
		expect(await prompt()).toContain("My own rule.");
	}
	await press("Escape");
	await click("Discard");
	await until(() => panel("document.querySelector('.task-manager') === null"), "the end");
});

test("a line that is struck out while its summary is made isn't in it", async () => {
	const id = await open("Struck out", "", ["Ben is ill. Tiles are grey."]);
	// The note gets a transcript of separate lines, so that one of them can be deleted. The store
	// doesn't go through the page here, so the panel is told of the change.
	await app.main(({ made }, noteId) => {
		const lines = ["Ben is ill.", "Tiles are grey."].map((text) => ({ text, source: "mic" as const }));
		made.databaseManager.updateNote(noteId, { transcript: JSON.stringify(lines) });
		made.windowManager.sendToControlPanel("note-updated", made.databaseManager.getNote(noteId)!);
	}, id);
	await click("Recordings");
	await click("Brew", ".recording");
	await asked(10);
	await panel("document.querySelector('.recording .item-cover').click()");
	await until(() => panel("document.querySelector('[aria-label=\"Ben is ill.\"]')?.click() === undefined"));
	await click("Delete", "[role=dialog]");
	await click("Delete", "[role=dialog]");
	// Request 10 still held the deleted line and is never answered. The deletion leads to a new
	// request, and `answer` now belongs to that one.
	await asked(11);
	answer("- Tiles");
	await until(async () => (await read(id)).brews.length > 0, "summary");
	expect((await read(id)).brews).toEqual(["- Tiles"]);
	expect(models.asked.findLast((one) => !isTitle(one))?.text).not.toContain("Ben");
	await press("Escape");
});
