/*
 * Builds a store of 400 notes whose last changes are still in the log, damages a copy of it, and
 * checks what a rescue brings over, what it keeps under another name and which numbers are given
 * away afterwards. Each test works on the copy that beforeEach leaves in `file`; `pages` only aims
 * the damage. A rescue puts the new store at the same path, so later reads go there again.
 */
import {
	copyFileSync,
	existsSync,
	mkdirSync,
	readdirSync,
	readFileSync,
	truncateSync,
	writeFileSync,
} from "node:fs";
import { basename, dirname, join } from "node:path";
import BetterSqlite from "better-sqlite3";
import { beforeEach, expect, test } from "vitest";
import { DatabaseManager } from "#helpers/store/databaseManager.ts";
import { noKeyring, openTestStore, temporaryStoreFile } from "#testing/openTestStore.ts";
import { silentLog } from "#testing/silentLog.ts";
import { DamagedStore } from "./damagedStore.ts";
import { removeDamaged, rescueStore } from "./rescueStore.ts";

/**
 * Has to be the store's real page size, for all places in the file are reckoned from it.
 */
const PAGE = 4096;
const NOTES = 400;
let file: string;
/** Of the notes' table, with the places of all leaves; and of a leaf. */
let pages: { root: number; leaf: number };

/** Notes of one to eight pages, and the last changes only in the file beside it, as a crash leaves them. */
beforeEach(() => {
	const from = temporaryStoreFile();
	const { store, query } = openTestStore({ file: from });
	store.transaction(() => {
		for (let index = 0; index < NOTES; index++)
			store.saveNote(`Note ${index}`, `Grüße ${index} `.repeat(50 + (index % 8) * 300));
	});
	// Empties the log into the file, so that only the three changes below are in the log
	// afterwards.
	query("PRAGMA wal_checkpoint(TRUNCATE)");
	const [table] = query<{ rootpage: number }>("SELECT rootpage FROM sqlite_master WHERE name = 'notes'");
	store.updateNote(7, { title: "Changed at last" });
	store.saveTranscription("said", "heard");
	store.setSpeakerMapping(7, "speaker_0", "Ada");
	file = temporaryStoreFile();
	// Copied before the close, which would move the log into the file and delete it.
	for (const ending of ["", "-wal"]) copyFileSync(from + ending, file + ending);
	store.db?.close();
	const root = table?.rootpage ?? 0;
	// Pages count from 1. The four bytes at offset 8 of an inner page name its right-most child,
	// here the leaf with the highest ids.
	pages = { root, leaf: readFileSync(file).readUInt32BE((root - 1) * PAGE + 8) };
});

const overwrite = (start: number, length: number) => {
	const bytes = readFileSync(file);
	bytes.fill(0xa5, start, start + length);
	writeFileSync(file, bytes);
};

// The number is the least count of notes to come back: 390 of 400 without one leaf, 200 when the
// last quarter of the file is cut off.
test.each<[string, () => void, number]>([
	["nothing is wrong", () => {}, NOTES],
	["the file's header is garbage", () => overwrite(0, 100), NOTES],
	[
		"the whole first page is garbage",
		() => {
			new BetterSqlite(file).close(); // which brings the last changes into the file, and its first page with them
			overwrite(0, PAGE);
		},
		NOTES,
	],
	[
		"the notes' place and their highest number are garbage",
		() => {
			// SQLite's own tables can be changed only in this mode, and with writable_schema on.
			const db = new BetterSqlite(file).unsafeMode();
			db.pragma("writable_schema = ON");
			db.exec("UPDATE sqlite_sequence SET seq = 9223372036854775807 WHERE name = 'notes'");
			// As a page number, 'x' becomes NaN: the notes have to be recognised by their columns.
			// The highest number above is no safe integer and is passed over; kept, it would leave
			// no id for a new note.
			db.exec("UPDATE sqlite_master SET rootpage = 'x' WHERE name = 'notes'");
			db.close();
		},
		NOTES,
	],
	["the page that leads to all notes is lost", () => overwrite((pages.root - 1) * PAGE, PAGE), NOTES],
	["a page of notes is lost", () => overwrite((pages.leaf - 1) * PAGE, PAGE), NOTES - 10],
	["the end of the file is lost", () => truncateSync(file, (readFileSync(file).length * 3) >> 2), NOTES / 2],
])("all that can be read is taken over when %s", (_case, damage, atLeast) => {
	damage();
	const before = readFileSync(file);
	const hasLog = existsSync(`${file}-wal`);
	const { notes, recordings, keptFile } = rescueStore(file, new Date("2026-01-02T03:04:05Z"));
	expect(notes).toBeGreaterThanOrEqual(atLeast);
	expect(recordings).toBe(1);
	expect(keptFile).toMatch(/transcriptions-damaged-2026-01-02-03-04-05\.db$/);
	expect(readFileSync(keptFile).equals(before)).toBe(true);
	// A log left beside the new store could be taken for its own.
	expect([existsSync(`${keptFile}-wal`), existsSync(`${file}-wal`)]).toEqual([hasLog, false]);

	const { store, query } = openTestStore({ file });
	expect(store.getNotes(null, 1000)).toHaveLength(notes);
	// Ids begin at 1, so note 7 was made with index 6.
	expect(store.getNote(7)).toMatchObject({
		title: "Changed at last",
		content: expect.stringMatching(/^(Grüße 6 )+$/),
	});
	expect(store.getTranscriptions()).toMatchObject([{ text: "said", raw_text: "heard" }]);
	expect(store.getSpeakerMappings(7)).toMatchObject([{ display_name: "Ada" }]);
	expect(store.getFolders().map(({ name }) => name)).toEqual(["Personal", "Meetings"]);
	expect(store.searchNotes("grüße").length).toBeGreaterThan(0);
	expect(query("PRAGMA integrity_check")).toEqual([{ integrity_check: "ok" }]);
	// Without the lost leaf, the highest ids are missing from the rows; the number taken over
	// keeps them from being given away again.
	expect(store.saveNote("New", "").note.id).toBeGreaterThan(NOTES);
	store.db?.close();
	removeDamaged(file);
	expect(readdirSync(dirname(file))).toEqual([basename(file)]);
});

test("foreign bytes in a note give way to what is usual there", () => {
	const db = new BetterSqlite(file);
	// Neither blob is accepted by its column, so both are left out of the insert: the date gets
	// its default, the transcript becomes null.
	db.exec("UPDATE notes SET updated_at = x'1e57', transcript = x'00' WHERE id = 9");
	db.close();
	rescueStore(file);
	const { store } = openTestStore({ file });
	const updated_at = expect.stringMatching(/^\d{4}-\d\d-\d\d /);
	expect(store.getNote(9)).toMatchObject({ title: "Note 8", updated_at, transcript: null });
});

test("damage stops the opening, and is told once when it shows later", () => {
	let told = 0;
	const open = () =>
		new DatabaseManager({ file, log: silentLog, calendarTokens: noKeyring, onDamage: () => told++ });
	open().db?.close(); // each file is read as a whole once
	overwrite((pages.leaf - 1) * PAGE, PAGE);
	// Opens without complaint, as the whole file was checked before; the damage shows only when a
	// query reaches the lost leaf.
	const store = open();
	for (let time = 0; time < 2; time++) expect(() => store.getNotes(null, 1000)).toThrow("malformed");
	expect(told).toBe(1);
	const { notes } = store.rescue();
	expect(store.getNotes(null, 1000)).toHaveLength(notes);
	store.db?.close();
	overwrite(0, 100);
	expect(open).toThrow(DamagedStore);
});

test("an emptied file is no new store: its log is read, and no recording gets the sound of a lost one", () => {
	mkdirSync(join(dirname(file), "audio"));
	writeFileSync(join(dirname(file), "audio", "Corvalen-2026-01-02-03-04-05-17.webm"), "sound");
	// SQLite itself would take an empty file for a new database.
	truncateSync(file);
	expect(() => openTestStore({ file })).toThrow(DamagedStore);
	expect(rescueStore(file).recordings).toBe(1);
	const { store } = openTestStore({ file });
	expect(store.getTranscriptions()).toMatchObject([{ text: "said" }]);
	// The only row has a lower number, but the sound file ends in 17, so the next id is 18.
	expect(store.saveTranscription("new").id).toBe(18);
	store.db?.close();
});
