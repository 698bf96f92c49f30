/*
 * Checks what opening a store does to its database file, whether the file is new, was left by an
 * earlier release or was damaged on purpose. Most tests open a store on a temporary file, change
 * it by plain SQL, close it and open it again, because the mending happens on opening. Steps that
 * may run only once leave a marker in `app_meta`; a test that wants such a step to run again
 * deletes its marker before closing. What the store logs is compared too, since a start with
 * nothing to mend has to stay silent.
 */
import { tmpdir } from "node:os";
import BetterSqlite from "better-sqlite3";
import { expect, test } from "vitest";
import { openTestStore, temporaryStoreFile } from "#testing/openTestStore.ts";
import { PLAIN_LETTERS } from "#utils/notes/plainSpelling.ts";

/** A file as an older release left it. */
function olderFile(statements: string): string {
	const file = temporaryStoreFile();
	// The bare driver is used because a store would at once bring the file up to date. This way it
	// holds the given statements and nothing else, not even markers.
	const db = new BetterSqlite(file);
	db.exec(statements);
	db.close();
	return file;
}

test("a new file: tables, folders, VeskTasks, markers", () => {
	const { store, query, lines } = openTestStore();
	// The patterns leave out SQLite's own `sqlite_sequence`, which AUTOINCREMENT brings along, and
	// the search index with the tables FTS5 keeps behind it. `notes_searched` is a view and so
	// isn't counted.
	const tables = query<{ name: string }>(
		"SELECT name FROM sqlite_master WHERE type = 'table' AND name NOT LIKE 'sqlite_%' AND name NOT LIKE 'notes_fts%'",
	);
	expect(tables.map(({ name }) => name).sort()).toEqual(
		[
			"actions agent_conversations agent_messages app_meta calendar_capture_preferences calendar_events",
			"cloud_model_catalog cloud_models contacts custom_dictionary folders google_calendar_tokens google_calendars",
			"integration_catalog integration_connections local_model_catalog model_tier_catalog note_brews notes",
			"speaker_mappings transcription_groups transcription_jobs transcriptions",
		]
			.join(" ")
			.split(" "),
	);
	expect(store.getFolders()).toMatchObject([
		{ name: "Personal", sort_order: 0, is_default: 1 },
		{ name: "Meetings", sort_order: 1, is_default: 1 },
	]);
	expect(store.getActions().map((task) => task.sort_order)).toEqual([0, 1, 2, 3, 4, 5, 6, 7, 8, 9]);
	expect(store.getActions().filter((task) => task.is_default)).toMatchObject([{ name: "Generate Notes" }]);
	// A new file has nothing to mend, yet every one-time step must be marked as done. Otherwise it
	// would run at a later start, on what the user has made or deleted by then.
	expect(query("SELECT key, value FROM app_meta WHERE value = 'done' ORDER BY key")).toEqual(
		[
			"contacts_calendar_harvest_purge_v1",
			"dictionary_numbers_v1",
			"note_brews_seen_backfill_v1",
			"notes_auto_generate_brews_backfill_v1",
			"transcriptions_struck_out_v1",
			"transcriptions_summarised_backfill_v1",
			"vesk_tasks_builtin_v3",
		].map((key) => ({ key, value: "done" })),
	);
	// The driver switches foreign keys on by itself. They must be off, or the ON DELETE clauses in
	// the declarations would begin to act beside the operations that move or clear dependants.
	expect(store.db?.pragma("foreign_keys", { simple: true })).toBe(0);
	expect(lines).toEqual([]);
});

test("later starts change nothing, and bring back nothing that the user deleted", () => {
	const file = temporaryStoreFile();
	const first = openTestStore({ file });
	const { note } = first.store.saveNote("Plan", "words");
	first.store.updateNote(note.id, { enhanced_content: "Summary" });
	first.store.deleteAction(first.store.getActions()[1]?.id ?? 0);
	first.store.setDefaultAction(first.store.getActions()[2]?.id ?? 0);
	first.store.db?.close();

	const second = openTestStore({ file });
	// Deleted only in the second run, so that the third start could make them again from the
	// note's summary if the backfill didn't heed its marker.
	for (const brew of second.store.getBrewsForNote(note.id)) second.store.deleteBrew(brew.id);
	// Whole rows are compared, so a start that merely touched `updated_at` would show as well.
	const everything = (store: typeof second) =>
		["notes", "actions", "folders", "app_meta", "note_brews"].map((table) =>
			store.query(`SELECT * FROM ${table}`),
		);
	const before = everything(second);
	second.store.db?.close();

	const third = openTestStore({ file });
	expect(everything(third)).toEqual(before);
	expect(third.store.getActions()).toHaveLength(9);
	expect(third.store.searchNotes("wor")).toHaveLength(1);
});

// Here the brew goes before there was any second start. The backfill's marker must then stem from
// the first run, when the file was still empty.
test("a brew deleted in the very first run doesn't come back", () => {
	const file = temporaryStoreFile();
	const { store } = openTestStore({ file });
	const { note } = store.saveNote("Plan", "words");
	store.updateNote(note.id, { enhanced_content: "Summary" });
	store.createBrew(note.id, null, "Summary", "Summary");
	for (const { id } of store.getBrewsForNote(note.id)) store.deleteBrew(id);
	store.db?.close();
	expect(openTestStore({ file }).store.getBrewsForNote(note.id)).toEqual([]);
});

test("a file of an early release gets its new shape, keeps its rows and is mended once", () => {
	// The rows are chosen for the steps they set off: notes without folder or client id and with
	// `auto_generate_brews` at 0, one real summary and one that is a mere blank, a built-in action
	// with outdated text, a harvested contact, and a speaker mapping that points to a voice
	// profile.
	const file = olderFile(`
		CREATE TABLE notes (id INTEGER PRIMARY KEY AUTOINCREMENT, title TEXT NOT NULL, content TEXT NOT NULL DEFAULT '',
			note_type TEXT NOT NULL DEFAULT 'personal', source_file TEXT, audio_duration_seconds REAL,
			created_at DATETIME, updated_at DATETIME, enhanced_content TEXT, auto_generate_brews INTEGER DEFAULT 0);
		INSERT INTO notes (title, enhanced_content) VALUES ('Old', 'Summary'), ('Plain', ' ');
		CREATE TABLE folders (id INTEGER PRIMARY KEY AUTOINCREMENT, name TEXT NOT NULL UNIQUE,
			is_default INTEGER NOT NULL DEFAULT 0, sort_order INTEGER NOT NULL DEFAULT 0, created_at DATETIME);
		INSERT INTO folders (name, is_default, created_at) VALUES ('Personal', 1, '2024-01-01 00:00:00');
		CREATE TABLE actions (id INTEGER PRIMARY KEY AUTOINCREMENT, name TEXT NOT NULL,
			description TEXT NOT NULL DEFAULT '', prompt TEXT NOT NULL, icon TEXT NOT NULL DEFAULT 'sparkles',
			is_builtin INTEGER NOT NULL DEFAULT 0, sort_order INTEGER NOT NULL DEFAULT 0, created_at DATETIME,
			updated_at DATETIME);
		INSERT INTO actions (name, prompt, is_builtin) VALUES ('Old name', 'Old prompt', 1);
		CREATE TABLE contacts (email TEXT PRIMARY KEY, display_name TEXT, created_at DATETIME, updated_at DATETIME);
		INSERT INTO contacts (email) VALUES ('harvested@example.com');
		CREATE TABLE speaker_profiles (id INTEGER PRIMARY KEY);
		INSERT INTO speaker_profiles VALUES (1);
		CREATE TABLE speaker_mappings (note_id INTEGER, speaker_id TEXT, display_name TEXT NOT NULL,
			profile_id INTEGER REFERENCES speaker_profiles(id), PRIMARY KEY (note_id, speaker_id));
		INSERT INTO speaker_mappings VALUES (1, 'speaker_0', 'Ada', 1);
		CREATE TABLE google_calendar_tokens (id INTEGER PRIMARY KEY AUTOINCREMENT, google_email TEXT NOT NULL,
			access_token TEXT NOT NULL, refresh_token TEXT NOT NULL, expires_at INTEGER NOT NULL, scope TEXT NOT NULL);
	`);
	const { store, query, lines } = openTestStore({ file });
	expect(store.getNotes()).toMatchObject([
		{
			title: "Old",
			folder_id: 1,
			auto_generate_brews: 1,
			client_note_id: expect.stringMatching(/^[\da-f-]{36}$/),
		},
		{ title: "Plain", folder_id: 1 },
	]);
	expect(store.getBrewsForNote(1)).toMatchObject([{ action_name: "Generate Notes", content: "Summary" }]);
	// The brew made from an old summary counts as seen; otherwise an update would show all old
	// summaries as unread.
	expect(store.getUnreadBrewCounts()).toEqual({});
	// "Meetings" isn't added where folders exist already. `updated_at` is a column that had to be
	// added without its default, so its value comes from `created_at`.
	expect(store.getFolders()).toMatchObject([{ name: "Personal", updated_at: "2024-01-01 00:00:00" }]);
	// Ten, not eleven: the old built-in action is rewritten in its own row, with id 1, and only
	// the others are added.
	expect(store.getActions()).toHaveLength(10);
	expect(store.getAction(1)).toMatchObject({ name: "Generate Notes", is_default: 1, icon: "list-checks" });
	expect(store.searchContacts()).toEqual([]);
	expect(store.getSpeakerMappings(1)).toMatchObject([{ display_name: "Ada", profile_id: null }]);
	expect(query("SELECT 1 FROM sqlite_master WHERE name = 'speaker_profiles'")).toEqual([]);
	expect(query("SELECT 1 FROM sqlite_master WHERE name = 'idx_google_calendar_tokens_email'")).toHaveLength(
		1,
	);
	expect(store.searchNotes("summary")).toHaveLength(1);
	expect(lines).toEqual([
		"info: Migrated enhanced_content to note_brews",
		"info: Destroyed stored voiceprints",
		"info: Purged harvested calendar contacts",
	]);

	// Contacts that arrive after the purge have to survive the next start, so the purge may run
	// only once.
	store.upsertContacts([{ email: "kept@example.com" }]);
	store.db?.close();
	const again = openTestStore({ file });
	expect(again.lines).toEqual([]);
	expect(again.store.searchContacts()).toHaveLength(1);
});

test("an update takes what was said for summarised, but not what is still to be recognised", () => {
	const file = temporaryStoreFile();
	const { store, query } = openTestStore({ file });
	const said = store.saveTranscription("Said").id;
	const { id } = store.createPendingTranscription();
	// Without the marker the next start takes the file for one from before this step.
	query("DELETE FROM app_meta WHERE key = 'transcriptions_summarised_backfill_v1'");
	store.db?.close();
	const updated = openTestStore({ file });
	// The text arrives after the backfill, so its row must still be 0, or what was said would
	// never count as waiting for a summary.
	updated.store.finalizeTranscription(id, { text: "Heard later" });
	expect(updated.query("SELECT id, is_summarised FROM transcriptions ORDER BY id")).toEqual([
		{ id: said, is_summarised: 1 },
		{ id, is_summarised: 0 },
	]);
});

test("the search index of an older file is made anew, and finds words as people type them", () => {
	const file = temporaryStoreFile();
	const { store, query } = openTestStore({ file });
	store.saveNote("Отчёт", "body");
	// This index reads `notes` directly and its update trigger passes on titles only. The trigger
	// has to be replaced along with the table, because CREATE TRIGGER IF NOT EXISTS would leave
	// one of the same name as it is.
	store.db?.exec(`
		DROP TRIGGER notes_fts_update;
		DROP TABLE notes_fts;
		DROP VIEW notes_searched;
		CREATE VIRTUAL TABLE notes_fts USING fts5(title, content, enhanced_content, content='notes', content_rowid='id');
		CREATE TRIGGER notes_fts_update AFTER UPDATE ON notes BEGIN
			INSERT INTO notes_fts (notes_fts, rowid, title) VALUES ('delete', old.id, old.title);
			INSERT INTO notes_fts (rowid, title) VALUES (new.id, new.title);
		END;
	`);
	// The old marker claims that the index is in order. It must not be believed, since the missing
	// view shows that the index is of another make.
	query("INSERT OR REPLACE INTO app_meta VALUES ('notes_fts_rebuild_v1', 'done')");
	store.db?.close();
	const renewed = openTestStore({ file });
	// Needs three things at once: "ё" read as "е", capitals ignored, and "b" found as the
	// beginning of "body", which stands in another column than the first word.
	expect(renewed.store.searchNotes("отчет b")).toHaveLength(1);
	renewed.store.updateNote(1, { content: "else" });
	// With rank 1, FTS5 compares the index with the text it stands for and throws where they
	// differ. After the update this holds only if the trigger handed over exactly the old values.
	renewed.query("INSERT INTO notes_fts (notes_fts, rank) VALUES ('integrity-check', 1)");
});

// Each row has the recording's text, the lines the note still has of it, and the text expected
// afterwards; null means untouched. In the first, "Soup." and "See you." are found in this order
// and join to "Soup. See you.", which lacks letters of the original, so the text is shortened.
// With no lines left at all it stays, as `findLeft` demands at least one.
test.each([
	["a line in the middle", "Soup. Ben is ill. See you.", ["Soup.", "See you."], "Soup. See you."],
	["nothing", "Soup. See you.", ["Soup.", "See you."], null],
	["nothing, in a script without blanks", "はい。\n\nでは", ["はい。", "では"], null],
	["every line", "Soup.", [], null],
	["a line, and another was heard otherwise since", "Soup. Ben is ill.", ["Soap."], null],
	["a line, and the others stand in another order", "Soup. Ben is ill. Bye.", ["Bye.", "Soup."], null],
	["a line that another word has in it", "I know that. No", ["no"], null],
	["a line of a script without blanks", "はい。私は病気です。では", ["はい。", "では"], "はい。では"],
])("struck out of a note before this release: %s", (_case, text, lines, left) => {
	const file = temporaryStoreFile();
	const { store, query } = openTestStore({ file });
	const { id: noteId } = store.saveNote("Talk", "").note;
	const { id } = store.saveTranscription(text, `${text} heard`, { noteId });
	// Carries no `transcriptionId`, so it belongs to no recording. If it were counted as a line of
	// this one, it wouldn't be found in the text and nothing would ever be shortened.
	const others = [{ text: "Dictated", source: "mic" }];
	const own = lines.map((line) => ({ text: line, source: "mic", transcriptionId: id }));
	store.updateNote(noteId, { transcript: JSON.stringify([...others, ...own]) });
	query("DELETE FROM app_meta WHERE key = 'transcriptions_struck_out_v1'");
	store.db?.close();
	// The raw text starts out different, with "heard" at its end, to show that shortening replaces
	// both columns and that an untouched recording keeps both.
	const kept = left === null ? { text, raw_text: `${text} heard` } : { text: left, raw_text: left };
	expect(openTestStore({ file }).store.getTranscriptionById(id)).toMatchObject(kept);
});

test("doses and dates leave the dictionary, words stay", () => {
	const file = temporaryStoreFile();
	const { store, query } = openTestStore({ file });
	// "B12" has digits and "斎藤" has no Latin letter, so neither of these alone may cost an entry
	// its place.
	const words = ["Corvalen", "B12", "斎藤"];
	store.setDictionary(["1.5", ...words, "150/90", "12.03.1965", "1-0-1"]);
	query("DELETE FROM app_meta WHERE key = 'dictionary_numbers_v1'");
	store.db?.close();
	expect(openTestStore({ file }).store.getDictionary()).toEqual(words);
});

test("programs with an older SQLite, whose parser takes some fifteen calls inside each other, can read the file", () => {
	const [written] = openTestStore().query("SELECT group_concat(sql) AS sql FROM sqlite_master");
	// Makes sure that the nested calls are in the text at all; without them the next check would
	// pass on anything.
	expect(written?.sql).toContain("replace(");
	// Sixteen names with an opening bracket, one directly behind the other. `plain` nests ten
	// `replace` calls at most and then starts a new SELECT, which ends the run.
	expect(written?.sql).not.toMatch(/(?:\w+\(){16}/);
});

test("the index of the last release, whose view reads notes alike, isn't made anew", () => {
	const file = temporaryStoreFile();
	const { store, query } = openTestStore({ file });
	const letters = Object.entries(PLAIN_LETTERS);
	// Gives the same result as the present `plain` in other SQL: one `instr` for each letter, and
	// all `replace` calls in a single nest. The texts of the two views differ, so comparing them
	// as text would not be enough to see that the index can stay.
	const plain = (column: string) => {
		const isPlain = letters.map(([letter]) => `instr(${column}, '${letter}') = 0`).join(" AND ");
		const read = letters.reduce((text, [one, other]) => `replace(${text}, '${one}', '${other}')`, column);
		return `CASE WHEN ${isPlain} THEN ${column} ELSE ${read} END`;
	};
	store.db?.exec(`DROP VIEW notes_searched;
		CREATE VIEW notes_searched (id, title, content, enhanced_content) AS SELECT notes.id, \
${plain("notes.title")}, ${plain("notes.content")}, ifnull(${plain("notes.enhanced_content")}, '') || \
ifnull((SELECT group_concat(char(10) || ${plain("content")}, '')
		FROM (SELECT content FROM note_brews WHERE note_id = notes.id AND content IS NOT notes.enhanced_content
			ORDER BY id)), '') FROM notes`);
	store.saveNote(letters.join(" "), "Łódź");
	// No note has the id 9, so an index filled again from the notes would lose this entry. That it
	// is still found after the start proves that the index was left alone.
	query("INSERT INTO notes_fts (rowid, title) VALUES (9, 'kept')");
	query("INSERT INTO app_meta VALUES ('notes_fts_rebuild_v1', 'done')");
	store.db?.close();

	const renewed = openTestStore({ file });
	expect(renewed.query("SELECT rowid FROM notes_fts WHERE notes_fts MATCH 'kept'")).toEqual([{ rowid: 9 }]);
	// Taken out with the very value it was put in with; otherwise the check at the end would
	// stumble over the test's own entry.
	renewed.query("INSERT INTO notes_fts (notes_fts, rowid, title) VALUES ('delete', 9, 'kept')");
	renewed.store.updateNote(1, { content: "Straße" });
	expect(renewed.store.searchNotes("strasse")).toHaveLength(1);
	renewed.query("INSERT INTO notes_fts (notes_fts, rank) VALUES ('integrity-check', 1)");
});

test("an index that was filled again at every start is healed", () => {
	const file = temporaryStoreFile();
	const { store, query } = openTestStore({ file });
	store.saveNote("Title", "body");
	// Enters every note a second time, on top of what the insert trigger has already indexed.
	query("INSERT INTO notes_fts (rowid, title, content) SELECT id, title, content FROM notes");
	const check = "INSERT INTO notes_fts (notes_fts, rank) VALUES ('integrity-check', 1)";
	expect(() => query(check)).toThrow("malformed");
	store.db?.close();
	const healed = openTestStore({ file });
	// This is itself an assertion: the same statement threw before the restart.
	healed.query(check);
	expect(healed.store.searchNotes("body")).toHaveLength(1);
});

// Only the first case sets the marker back a generation; the others show what is mended although
// the marker is in place. In the first, the six presets with a `sort_order` above 3 come back, but
// "Tutorial", which the user had from the earlier generation and deleted, does not: 9 of 10.
test.each([
	[
		"a generation later, only its own presets arrive",
		`DELETE FROM actions WHERE sort_order > 3 OR name = 'Tutorial';
		UPDATE app_meta SET key = 'vesk_tasks_builtin_v2' WHERE key = 'vesk_tasks_builtin_v3'`,
		{ count: 9, marked: "Generate Notes" },
	],
	[
		"of two marks the shipped one stays",
		"UPDATE actions SET is_default = 1 WHERE id > 4",
		{ count: 10, marked: "Generate Notes" },
	],
	[
		"without mark and shipped default the first built-in gets it",
		"DELETE FROM actions WHERE is_default = 1",
		{ count: 9, marked: "Tutorial" },
	],
	[
		"an edited preset is refreshed",
		"UPDATE actions SET name = 'x', icon = 'zap'",
		{ count: 10, marked: "Generate Notes" },
	],
])("VeskTasks: %s", (_case, change, { count, marked }) => {
	const file = temporaryStoreFile();
	const { store } = openTestStore({ file });
	store.db?.exec(change);
	store.db?.close();
	const tasks = openTestStore({ file }).store.getActions();
	expect(tasks).toHaveLength(count);
	// Comparing the list of names also proves that exactly one action carries the mark.
	expect(tasks.filter((task) => task.is_default).map(({ name }) => name)).toEqual([marked]);
});

test("a file that is no database stops the start with its message", () => {
	// A directory can't be opened as a database. The error has to reach the caller, not end in a
	// store without a file behind it.
	expect(() => openTestStore({ file: tmpdir() })).toThrow("unable to open database file");
});
