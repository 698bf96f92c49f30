/*
 * Runs the note, folder, note tree and search methods against a store that is opened anew in each
 * test, so nothing carries over between them. The expectations count on ids that start at 1 in a
 * new store, and on two default folders: 1 for personal notes and 2 for meetings. Where the
 * store's methods cannot set up a state, such as thousands of notes with chosen times, the tests
 * write it by SQL.
 */
import { expect, test } from "vitest";
import { openTestStore } from "#testing/openTestStore.ts";
import type { NoteItem } from "#types/store.ts";

/**
 * Takes undefined as well, because the answers leave out their lists of promoted or cascaded notes
 * when these are empty.
 */
const ids = (notes: readonly Pick<NoteItem, "id">[] | undefined) => notes?.map(({ id }) => id);

/** 1 > 2 > 3 and 1 > 4 in "Personal". */
function openFamily() {
	const opened = openTestStore();
	opened.store.saveNote("Root", "");
	// Ids follow the order of creation: note 2 goes under 1, note 3 under 2 and note 4 under 1.
	for (const parent of [1, 2, 1]) opened.store.createSubnote(parent, { title: " " });
	return opened;
}

// An upload lands in folder 1 like a personal note, since saveNote picks the meetings folder for
// the type "meeting" alone.
test.each([
	["personal", 1],
	["meeting", 2],
	["upload", 1],
] as const)("a new %s note is filed by its type", (type, folder) => {
	const { store } = openTestStore();
	store.setDefaultAutoGenerateBrews(false);
	expect(store.saveNote("Title", "Text", type).note).toMatchObject({
		folder_id: folder,
		auto_generate_brews: 0,
	});
	expect(store.getNotes(type, 5, folder)).toHaveLength(1);
	expect(store.getNotes(type, 5, 99)).toEqual([]);
});

test("only what may change changes", () => {
	const { store } = openTestStore();
	const { id } = store.saveNote("Title", "Text").note;
	// note_type is no writable column and an undefined value means "leave as it is", so just the
	// title gets through.
	const updates = { title: "New", note_type: "upload", transcript: undefined } as object;
	expect(store.updateNote(id, updates)).toMatchObject({ note: { title: "New", note_type: "personal" } });
	// With the one unknown key dropped there is nothing left to write, which is refused without an
	// error text.
	expect(store.updateNote(id, { note_type: "upload" } as object)).toEqual({ success: false });
	expect(store.updateNote(99, { title: "Lost" })).toEqual({ success: false, error: "Note not found" });
	// null is a value to write, unlike undefined, so it reaches the database and fails on the
	// column's constraint.
	expect(() => store.updateNote(id, { title: null } as object)).toThrow("NOT NULL");
});

test("a note takes its sub-notes to another folder and leaves its parent", () => {
	const { store } = openFamily();
	// Note 2 sits between 1 and 3: it has a parent to leave and a child to bring along.
	const moved = store.updateNote(2, { folder_id: 2 });
	expect(ids(moved.cascaded)).toEqual([3]);
	expect(moved.note).toMatchObject({ parent_note_id: null, folder_id: 2 });
	// The note is in folder 2 already, so this is no move and nothing is carried.
	expect(store.updateNote(2, { folder_id: 2 })).not.toHaveProperty("cascaded");
	expect([1, 3, 4].map((id) => store.getNote(id)?.folder_id)).toEqual([1, 2, 1]);
	expect(store.getNote(3)?.parent_note_id).toBe(2);
});

test("the children of a deleted note move up", () => {
	const { store } = openFamily();
	// Note 3 goes up to note 1, which is why deleting 1 next promotes 3 along with 4, both to the
	// top level.
	expect(ids(store.deleteNote(2).promoted)).toEqual([3]);
	expect(ids(store.deleteNote(1).promoted)).toEqual([3, 4]);
	// A second deletion finds no live row to mark.
	expect(store.deleteNote(1)).toEqual({ success: false, id: 1 });
	expect(store.getNotes().map((note) => note.parent_note_id)).toEqual([null, null]);
	expect(store.getNote(1)?.deleted_at).toBeTruthy();
});

test("notes nest three levels deep, by what the store holds now", () => {
	const { store } = openFamily();
	// A meeting note is filed in folder 2, away from the family in folder 1; that is what makes
	// nesting it under note 1 fail with "workspace".
	const other = store.saveNote("Elsewhere", "", "meeting").note.id;
	const leaf = store.saveNote("Leaf", "").note.id;
	const nest = (id: number, parent: number | null) => {
		const answer = store.setNoteParent(id, parent);
		return answer.success ? answer.note.parent_note_id : answer.reason;
	};
	// Evaluated in order on the same store: under 3 the leaf would be on a fourth level, while
	// under 2 it is on the third and fits. The last call detaches it again, so it is free for the
	// attempts below.
	expect([nest(leaf, 3), nest(1, 3), nest(other, 1), nest(leaf, 2), nest(leaf, null)]).toEqual([
		"depth",
		"cycle",
		"workspace",
		2,
		null,
	]);
	expect(store.createSubnote(3)).toEqual({ success: false, reason: "depth" });
	store.deleteNote(4);
	// A deleted note can be neither parent nor child.
	expect([nest(leaf, 4), nest(4, 1)]).toEqual(["generic", "generic"]);
	expect(store.createSubnote(2, { title: " Part ", sourceBrewId: 5 })).toMatchObject({
		note: { title: "Part", parent_note_id: 2, source_brew_id: 5, folder_id: 1 },
	});
	// The same brew under the same parent gives back the sub-note made before, whatever title is
	// asked for now.
	expect(store.createSubnote(2, { title: "Again", sourceBrewId: 5 })).toMatchObject({
		note: { title: "Part" },
	});
});

test("dictated words keep the form of the transcript", () => {
	const { store } = openTestStore();
	const { id } = store.saveNote("Note", "").note;
	const transcript = (answer: { note?: NoteItem }) => answer.note?.transcript;
	store.appendDictationToNote(id, " one ");
	// The stored text is still plain here, so the new words are joined to it by a blank line.
	expect(transcript(store.appendDictationToNote(id, "two"))).toBe("one\n\ntwo");
	// The blank segment is to be dropped, and so is the transcriptionId, because "12" is a string
	// and not an integer.
	const segments = [{ text: " three " }, { text: " " }, { text: "four", transcriptionId: "12" }] as never[];
	const lines = transcript(store.appendDictationSegmentsToNote(id, segments));
	// Appending segments turns the plain text into segments first: its two paragraphs become two
	// lines, and the two new ones with words follow.
	expect(JSON.parse(lines ?? "")).toMatchObject([
		{ text: "one", speaker: "you" },
		{ text: "two", speaker: "you" },
		{ text: "three", source: "mic" },
		{ text: "four" },
	]);
	expect(lines).not.toContain("12");
	// The transcript now has segment form, so dictated text is added as a fifth segment instead of
	// as a paragraph.
	expect(JSON.parse(transcript(store.appendDictationToNote(id, "five")) ?? "")).toHaveLength(5);
	expect(transcript(store.replaceNoteTranscriptSegments(id, [{ text: "six", source: "system" }]))).toBe(
		'[{"text":"six","source":"system"}]',
	);
	expect(store.appendDictationToNote(id, " ")).toMatchObject({ error: "Empty text" });
	expect(store.replaceNoteTranscriptSegments(id, [])).toMatchObject({ error: "No segments to save" });
	store.deleteNote(id);
	expect(store.appendDictationToNote(id, "lost")).toEqual({ success: false, error: "Note not found" });
});

test("folders: names, order and what a deletion takes along", () => {
	const { store, query } = openTestStore();
	const work = store.createFolder(" Work ");
	expect(work).toMatchObject({ folder: { id: 3, name: "Work", sort_order: 2 } });
	// "Work" is taken, the next two have characters that are not allowed, and the blank is empty
	// once trimmed. "work" passes because names are compared with their case.
	const refused = ["Work", "a/b", "a..b", " ", "work"].map((name) => store.createFolder(name).success);
	expect(refused).toEqual([false, false, false, false, true]);
	expect(store.renameFolder(1, "x")).toMatchObject({ error: "Cannot rename default folders" });
	// Whether the folder exists is checked before the name, so the empty name is not what gets
	// reported.
	expect(store.renameFolder(99, "")).toMatchObject({ error: "Folder not found" });
	expect(store.renameFolder(3, "Work")).toMatchObject({ success: true });
	const notes = Array.from(
		{ length: 4 },
		() => store.saveNote("Note", "", "personal", null, null, 3).note.id,
	);
	// Deleted notes are left out of the count, and deleting the folder moves this one to
	// "Personal" instead of removing it. Hence three notes below, not four.
	store.deleteNote(notes[0] ?? 0);
	expect(store.getFolderNoteCounts()).toEqual([{ folder_id: 3, count: 3 }]);
	// One summary belongs to a note in the folder and one to a note outside it; just the latter
	// may be left after the deletion.
	for (const id of [notes[1]!, store.saveNote("Elsewhere", "").note.id])
		store.createBrew(id, null, "Summary", "Short");
	// With a cloud id the folder's row is kept under another name rather than removed.
	query("UPDATE folders SET cloud_id = 'c' WHERE id = 3");
	expect(store.deleteFolder(3)).toMatchObject({
		success: true,
		id: 3,
		notes: notes.slice(1).map((id) => ({ id })),
	});
	expect(query("SELECT count(*) AS left FROM note_brews")).toEqual([{ left: 1 }]);
	expect(query("SELECT name FROM folders WHERE id = 3")).toEqual([{ name: "__deleted_3_Work" }]);
	expect(store.createFolder("Work")).toMatchObject({ success: true });
	expect(store.deleteFolder(2)).toMatchObject({ error: "Cannot delete default folders" });
});

// Each row gives a query and the ids of the notes it must find. The ids follow the order of the
// saves in the test, 1 for "A fact" up to 7 for "Đà Nẵng"; the deleted note would be 8.
test.each([
	["all words, the last unfinished", "well-known fa", [1]],
	["a first word must be whole", "wel fact", []],
	["another script", "проек", [2]],
	["a blank of a Japanese keyboard", "会議\u3000予算", [4]],
	["a word within a line that has no blanks", "議", [4]],
	["a name in such a line", "gpu", [4]],
	["an accent at the beginning", "Übu", [2]],
	["an operator on its own, as a word", "cats AND", [3]],
	["an operator between words", "cats OR проект", [2, 3]],
	["a pasted book", "cats ".repeat(400_000), [3]],
	["no words", "?!", []],
	["a deleted note", "gone", []],
	["a letter that few people type", "отчет", [5]],
	["another one that is typed", "Проёкт", [2]],
	["two letters for one", "boeuf strasse", [5]],
	["letters with two accents, or with a stroke", "nang lodz da", [7]],
	["a word without its article, in Hebrew", "לקוח ab", [6]],
	["in Arabic, and without its hamza", "ميزانية احمد", [6]],
])("search: %s", (_case, query, expected) => {
	const { store } = openTestStore();
	store.saveNote("A fact", "is well known");
	store.saveNote("Übung", "Новый проект");
	store.saveNote("Cats", "and dogs");
	store.saveNote("予算", "新しいGPUの会議 です");
	store.saveNote("Отчёт", "Bœuf, Straße");
	store.saveNote("הלקוח", "ABC الميزانية أحمد");
	store.saveNote("Đà Nẵng", "Łódź");
	store.deleteNote(store.saveNote("gone", "").note.id);
	// Sorted, because these cases are about which notes are found and not about their rank.
	expect(ids(store.searchNotes(query))?.sort()).toEqual(expected);
});

test("a word that thousands of notes have finds the latest ones, in one folder as well, and lists get no transcripts", () => {
	const { store, query } = openTestStore();
	// Note 1000 has the latest time, and 999 and 1001 share the next one. As the latest is in the
	// middle of the ids, an order by id could not pass. Even numbers go to folder 1 and odd ones
	// to folder 2, so a search in folder 2 starts with 999.
	query(`WITH RECURSIVE number(n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM number WHERE n < 2500)
		INSERT INTO notes (content, folder_id, updated_at, transcript) SELECT 'Plan', 1 + n % 2, 2100000 - abs(n - 1000), 'words' FROM number`);
	expect(ids(store.searchNotes("pl", 3))).toEqual([1000, 999, 1001]);
	expect(ids(store.searchNotes("pl", 2, 2))).toEqual([999, 1001]);
	const [listed] = store.searchListedNotes("pl", 1);
	expect(listed).not.toHaveProperty("transcript");
	expect(listed).toMatchObject({ has_transcript: 1, has_brews: 0 });
});

test("whoever types a title finds that note first, also among thousands that have its words", () => {
	const { store, query } = openTestStore();
	// Both words are in the text of every note, and a higher number means a later change. Notes 7
	// and 8 are among the oldest, so their titles alone can bring them to the front; 2500 follows
	// as the latest of the rest.
	query(`WITH RECURSIVE number(n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM number WHERE n < 2500)
		INSERT INTO notes (content, updated_at) SELECT 'The plan: 来年の予定', n FROM number`);
	query("UPDATE notes SET title = 'Plan' WHERE id = 7");
	query("UPDATE notes SET title = '予定' WHERE id = 8");
	expect(ids(store.searchNotes("plan", 2))).toEqual([7, 2500]);
	expect(ids(store.searchNotes("予定", 2))).toEqual([8, 2500]);
});

// The second note is newer and has the same letters and numbers without the signs. With a limit of
// 1, the first note must outrank it.
test.each(["c++", "10:30 course", "⭐"])("the note with %s itself comes first, signs and all", (query) => {
	const { store } = openTestStore();
	const { id } = store.saveNote("Templates", "A course in C++, 10:30 ⭐").note;
	store.saveNote("C", "Course 10, page 30");
	expect(ids(store.searchNotes(query, 1))).toEqual([id]);
});

test("a note is found by all of its summaries, whatever became of them", () => {
	const { store, query } = openTestStore();
	const { id } = store.saveNote("Calls", "").note;
	const summaries = ["Dąbrowski delivers on Friday", "The roof is finished", "A new lamp"];
	// enhanced_content is overwritten in each round and ends up with the last summary, so the
	// first two can be found through their brews alone.
	const [first = 0, second = 0, third = 0] = summaries.map((content) => {
		const made = store.createBrew(id, null, null, content);
		store.updateNote(id, { enhanced_content: content });
		return made.success ? made.brew.id : 0;
	});
	const found = () =>
		["calls dabrowski", "roof", "lamp", "chairs"].map((words) => store.searchNotes(words).length);
	// One count for each query in found: the name typed without its accent, then "roof", "lamp"
	// and "chairs", which nothing contains yet.
	expect(found()).toEqual([1, 1, 1, 0]);
	store.updateBrew(second, { content: "Twelve chairs" });
	store.deleteBrew(third);
	// The rewritten summary is found by its new word and no longer by "roof", and the deleted one
	// is not found by "lamp".
	expect(found()).toEqual([1, 0, 0, 1]);
	const other = store.saveNote("Other", "").note.id;
	// Moves the summary past the store's methods, so the search has to follow a change made by
	// plain SQL.
	query("UPDATE note_brews SET note_id = ? WHERE id = ?", other, first);
	expect(ids(store.searchNotes("dabrowski"))).toEqual([other]);
	// A command to FTS5 rather than a row: with a rank of 1 it also compares the index with the
	// content it was built from, and throws if they differ.
	query("INSERT INTO notes_fts (notes_fts, rank) VALUES ('integrity-check', 1)");
});

test("what was said is found, however many notes have the word in their text", () => {
	const { store } = openTestStore();
	const save = (title: string, said: string | null) => {
		const { id } = store.saveNote(title, "").note;
		store.updateNote(id, { transcript: said && JSON.stringify([{ id: "1", text: said, timestamp: 0 }]) });
		return id;
	};
	// Sixty notes with the word in their title and nothing said; they must not crowd out the ones
	// below.
	for (let number = 0; number < 60; number++) save("Orchard", null);
	const spoken = save("Monday", "The orchard needs water.");
	const half = save("Orchard", "Water it.");
	// In the first note both words were said. In the second just "water" was, and "orchard" comes
	// from its title.
	expect(store.searchSaid("water orchard.")).toEqual([spoken, half]);
	expect(store.searchSaid("speaker")).toEqual([]);
	expect(store.searchSaid(" ")).toEqual([]);
});

test("the agent searches notes, brews and transcripts within its scope", () => {
	const { store } = openTestStore();
	for (const folder of [1, 1, 2]) {
		const { id } = store.saveNote("Budget", "", "personal", null, null, folder).note;
		// "100%" must be taken literally: as a LIKE pattern its sign would match "1000 coins" as
		// well.
		store.createBrew(id, null, null, id === 2 ? "1000 coins" : "100% of it");
		store.updateNote(id, { transcript: "Проект" });
	}
	// The term is in lower case and the transcript has a capital, so case has to be ignored beyond
	// ASCII too. Folder 1 holds notes 1 and 2, which keeps note 3 out.
	const search = { match: '"budg"*', terms: ["100%", "проект"], folderId: 1 };
	expect(store.searchNotesForAgent(search)).toEqual({
		fts: expect.arrayContaining([1, 2]),
		texts: [],
		brews: [1],
		transcripts: expect.arrayContaining([1, 2]),
	});
	// Without a match expression the full text part stays empty, while the terms are still looked
	// up, here in note 2 alone.
	expect(store.searchNotesForAgent({ ...search, match: null, noteId: 2 })).toEqual({
		fts: [],
		texts: [],
		brews: [],
		transcripts: [2],
	});
	expect(store.searchNotesForAgent({ match: '"budg"*' })).toMatchObject({ brews: [], transcripts: [] });
});
