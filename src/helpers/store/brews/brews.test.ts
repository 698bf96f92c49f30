/*
 * Checks VeskTasks, the brews they produce and the chips that stand for brews in a note's text.
 * Each test opens its own store, so rows can be addressed by plain numbers counted from 1. A brew
 * belongs to one note, but its chip, `[brew:id|title|time]`, can stand in several; the later tests
 * change note texts first and then check who owns the brew and what `enhanced_content`, the note's
 * own copy of a summary, holds.
 */
import { expect, test } from "vitest";
import { changeLanguage, findTextsIn, i18nMain } from "#helpers/app/i18nMain.ts";
import { openTestStore } from "#testing/openTestStore.ts";
import type { NoteBrew, NoteItem } from "#types/store.ts";

/**
 * Collapsing leaves three of the 200 sentences: 3 × 18 characters and 2 spaces make the 56 that
 * are expected further down.
 */
const loop = Array(200).fill("The same sentence.").join(" ");

test("an edited built-in VeskTask becomes a copy", () => {
	const { store } = openTestStore();
	const tutorial = store.getActions()[1];
	// A function, because the same built-in is edited twice: each edit makes another copy under
	// the next free number. The null icon doesn't empty the copy's icon.
	const edit = () => store.updateAction(tutorial?.id ?? 0, { prompt: "Mine", icon: null } as object);
	expect(edit()).toMatchObject({
		forkedFrom: tutorial?.id,
		action: { name: "Tutorial 2", prompt: "Mine", icon: "list-checks", is_builtin: 0, sort_order: 10 },
	});
	expect(edit()).toMatchObject({ action: { id: 12, name: "Tutorial 3" } });
	expect(store.getAction(tutorial?.id ?? 0)).toEqual(tutorial);
	// 12 is a copy already, so it is changed in place and keeps its id and name.
	expect(store.updateAction(12, { description: "Edited in place", sort_order: 3 })).toMatchObject({
		action: { id: 12, name: "Tutorial 3", description: "Edited in place", sort_order: 3 },
	});
	expect(store.updateAction(12, { name: "" })).toEqual({ success: false, error: "nameRequired" });
	expect(store.updateAction(99, {})).toEqual({ success: false, error: "notFound" });
});

test("fifty VeskTasks are the limit, behind what is wrong with the new one", () => {
	const { store } = openTestStore();
	// Counting starts at 10 because a new store already holds ten VeskTasks.
	for (let count = 10; count < 50; count++) store.createAction("Task", "", "Do it");
	expect(store.createAction("Task", "", "Do it")).toEqual({
		success: false,
		error: "limitReached",
		errorParams: { max: 50 },
	});
	// The store is full, yet the prompt's length is reported: the input is checked before the
	// limit.
	expect(store.createAction("Task", "", "p".repeat(4001))).toMatchObject({
		error: "promptTooLong",
		errorParams: { actual: 4001 },
	});
	// Editing a built-in one needs room for its copy; editing number 50, which was created above,
	// doesn't.
	expect(store.updateAction(1, { prompt: "Copy" })).toMatchObject({ error: "limitReached" });
	expect(store.updateAction(50, { prompt: "Edit" })).toMatchObject({ success: true });
});

test("such a copy has a name of its own in the user's language, too", async () => {
	findTextsIn({ resourcesPath: null, appPath: process.cwd() });
	await i18nMain.reloadResources("de"); // others may have looked for them in vain
	changeLanguage("de");
	const { store } = openTestStore();
	expect(store.updateAction(1, { name: "Notizen erstellen" })).toMatchObject({
		action: { name: "Notizen erstellen 2" },
	});
	// The language is shared by the whole module, so later tests would otherwise run in German.
	changeLanguage("en");
});

test("one VeskTask is the default, and a deleted one leaves its notes", () => {
	const { store } = openTestStore();
	for (const title of ["a", "b", "c"])
		store.updateNote(store.saveNote(title, "").note.id, { attached_action_id: 2 });
	store.deleteNote(3);
	expect(store.deleteAction(1)).toEqual({ success: false, error: "cannotDeleteDefault" });
	expect(store.setDefaultAction(4)).toMatchObject({
		action: { id: 4, is_default: 1 },
		previous: { id: 1, is_default: 0 },
	});
	expect(store.setDefaultAction(4)).toMatchObject({ previous: null });
	expect(store.setDefaultAction(99)).toEqual({ success: false, error: "notFound" });
	// Three notes were attached, but the deleted one isn't counted. It still exists and is
	// detached like the others, as the next line shows.
	expect(store.deleteAction(2)).toEqual({ success: true, id: 2, detachedNoteCount: 2 });
	expect([1, 2, 3].map((id) => store.getNote(id)?.attached_action_id)).toEqual([null, null, null]);
});

// A first line that ends in a colon before a heading or fence is dropped only if it counts as an
// introduction; one that says when and with whom stays. An answer that consists of nothing but a
// made-up link keeps it, since removing it would leave an empty brew. The repeated dashes of a
// wide table must not be taken for a loop.
test.each([
	["a loop", loop, "The same sentence. The same sentence. The same sentence."],
	["words before it", "Here is the summary:\n\n```\n## Plan\n- a\n```", "## Plan\n- a"],
	["words before it in another language", "Aquí está el resumen:\n\n# Plan", "# Plan"],
	[
		"nothing that its first line says",
		"Weekly, 14 March, with Ms Brown:\n\n# Plan",
		"Weekly, 14 March, with Ms Brown:\n\n# Plan",
	],
	["a link that the model made up", "Text [brew:1|a|b]\n\n\nMore", "Text\n\nMore"],
	["a picture", "![Plan](http://a.test/p.png)", "[Plan](http://a.test/p.png)"],
	["nothing but such a link", "[brew:1|a|b]", "[brew:1|a|b]"],
	[
		"a wide table",
		"| a | b | c | d | e |\n| --- | --- | --- | --- | --- |",
		"| a | b | c | d | e |\n| --- | --- | --- | --- | --- |",
	],
])("a brew is stored without %s", (_case, content, expected) => {
	const { store } = openTestStore();
	// An empty action name is replaced by the default one.
	expect(store.createBrew(1, null, "", content)).toMatchObject({
		brew: { content: expected, action_name: "VeskTask" },
	});
	expect(store.createBrew(1, null, "", " \n")).toEqual({ success: false, error: "Brew content is required" });
});

test("brews are unread until their note was looked at", () => {
	const { store } = openTestStore();
	const { id } = store.saveNote("Note", "").note;
	const gone = store.saveNote("Gone", "").note.id;
	for (const noteId of [id, id, gone]) store.createBrew(noteId, 1, "Task", "Text");
	store.deleteNote(gone);
	expect(store.getUnreadBrewCounts()).toEqual({ [id]: 2 });
	// Brews created at the same time are ordered by id, the higher one first.
	expect(store.getBrewsForNote(id).map((brew) => brew.id)).toEqual([2, 1]);
	expect([store.markBrewsSeen(id).changed, store.markBrewsSeen(id).changed]).toEqual([2, 0]);
	expect(store.getUnreadBrewCounts()).toEqual({});
	expect([store.deleteBrew(1).success, store.deleteBrew(1).success]).toEqual([true, false]);
});

test("a deleted brew is no longer the note's summary, and leaves no chip", () => {
	const { store } = openTestStore();
	const { id } = store.saveNote("Note", "").note;
	for (const text of ["Old", "New"]) store.createBrew(id, 1, "Task", text);
	const chips = ["[brew:1|Task|now]", "[brew:2|Task|now]"];
	// The note's copy equals brew 2, so deleting that brew replaces the copy with "Old" from the
	// brew that is left.
	store.updateNote(id, { enhanced_content: "New", content: ["Mine", ...chips].join("\n\n") });
	store.deleteBrew(2);
	expect(store.getNote(id)).toMatchObject({ enhanced_content: "Old", content: `Mine\n\n${chips[0]}` });
	// This brew has no source hash, so the note's copy stays "Old" and no longer matches it. The
	// copy must still go below, because no brew is left at all.
	store.updateBrew(1, { content: "Edited" });
	store.deleteBrew(1);
	expect(store.getNote(id)?.enhanced_content).toBeNull();
});

test("a summary goes where its chip was moved to, but not where that was copied to", () => {
	const { store } = openTestStore();
	const [from, to] = ["From", "To"].map((title) => store.saveNote(title, "").note.id) as [number, number];
	store.createBrew(from, 1, "Task", "Text");
	const chip = "[brew:1|Task|now]";
	for (const id of [from, to]) store.updateNote(id, { content: chip, enhanced_content: "Text" });
	// The first note still shows the chip, so this one counts as a copy and nothing moves.
	expect(store.followBrewChips(to)).toEqual([]);
	store.updateNote(from, { content: "Cut" });
	expect(store.followBrewChips(to, `${chip}\n`)).toEqual([]); // of the copy another word was changed
	// Now the chip is gone from its owner and wasn't in the target before, so the brew moves. The
	// target's text already has the chip and doesn't get a second one.
	expect(store.followBrewChips(to)).toMatchObject([
		{ id: from, content: "Cut", enhanced_content: null },
		{ id: to, content: chip },
	]);
	expect([from, to].map((id) => store.getBrewsForNote(id).length)).toEqual([0, 1]);
});

test("a copied chip stands for its summary wherever it is read, also when that is deleted in its own note", () => {
	const { store } = openTestStore();
	const [own, copy] = ["Own", "Copy"].map((title) => store.saveNote(title, "").note.id) as [number, number];
	store.createBrew(own, 1, "Task", "Text");
	for (const id of [own, copy]) store.updateNote(id, { content: "[brew:1|Task|now]" });
	const owners = () =>
		[own, copy].map((id) => store.getShownBrews(store.getNote(id) as NoteItem).map((brew) => brew.note_id));
	// The second note owns no brew; it finds the first one's through the chip in its text.
	expect(owners()).toEqual([[own], [own]]);
	expect(store.getNotesWithBrew(store.getBrew(1) as NoteBrew).map(({ id }) => id)).toEqual([own, copy]);
	// The row isn't deleted here but handed to the note that still shows the chip, while the
	// former owner loses its chip.
	expect(store.deleteBrew(1).changed.map(({ id }) => id)).toEqual([own, copy]);
	expect(owners()).toEqual([[], [copy]]);
	// No other note shows the chip any more, so this time the row itself goes.
	store.deleteBrew(1);
	expect([store.getBrew(1), store.getNote(copy)?.content]).toEqual([null, ""]);
});

test("a note's loops are shown first and then repaired, once", () => {
	const { store, query } = openTestStore();
	const { id } = store.saveNote("Note", "").note;
	store.updateNote(id, {
		transcript: JSON.stringify([{ text: loop, source: "mic" }]),
		enhanced_content: loop,
	});
	store.createBrew(id, null, "Task", "Text");
	// Written past the store, because createBrew would have collapsed the loop at once.
	query("UPDATE note_brews SET content = ?", loop);
	expect(store.previewNoteRepetitionRepair(id)).toMatchObject({
		repairable: true,
		brewCount: 1,
		transcript: { after: 56 },
	});
	const repaired = store.repairNoteRepetition(id);
	expect(repaired).toMatchObject({
		repaired: true,
		brewsRepaired: 1,
		note: { enhanced_content: expect.stringMatching(/^.{56}$/) },
	});
	expect(store.getBrewsForNote(id)[0]?.content).toHaveLength(56);
	// The repaired texts have no loop left, so a second run finds nothing to do.
	expect(store.repairNoteRepetition(id)).toMatchObject({ repaired: false, removedChars: 0 });
	expect(store.previewNoteRepetitionRepair(99)).toEqual({ success: false, error: "Note not found" });
});

test("an edited summary keeps the user's words, and so does the note that was made from the same text", () => {
	const { store } = openTestStore();
	const { id } = store.saveNote("Note", "").note;
	store.updateNote(id, { enhanced_content: "Old", enhanced_at_content_hash: "h1" });
	store.createBrew(id, null, "Task", "Old", "h1");
	// Blank space is trimmed only to see whether anything is there; the user's text is stored with
	// its line break.
	expect(store.updateBrew(1, { content: "Mine\n" })).toMatchObject({ brew: { content: "Mine\n" } });
	expect(store.getNote(id)?.enhanced_content).toBe("Mine\n");
	// This is now the newest brew, but its hash h2 differs from the note's h1, so editing it
	// leaves the note's copy alone.
	store.createBrew(id, null, "Task", "Of one recording", "h2", 7);
	store.updateBrew(2, { content: "Mine too" });
	expect(store.getNote(id)?.enhanced_content).toBe("Mine\n");
	expect(store.updateBrew(2, { content: " " })).toMatchObject({ success: false });
	expect(store.updateBrew(9, { content: "x" })).toMatchObject({ success: false });
});
