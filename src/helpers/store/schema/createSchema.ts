import type { Database } from "better-sqlite3";
import { PLAIN_LETTERS } from "#utils/notes/plainSpelling.ts";
import { contentTables } from "./contentTables.ts";
import { indexes, uniqueIndexes } from "./indexes.ts";
import { mirrorTables } from "./mirrorTables.ts";

/** Gives an empty file every table, and an older file the tables and columns that came since. */
export function createTables(db: Database): void {
	for (const [table, { columns, keys }] of Object.entries({ ...contentTables, ...mirrorTables })) {
		const present = db
			.prepare<[string], { name: string }>("SELECT name FROM pragma_table_info(?)")
			.all(table);
		if (present.length === 0) {
			const lines = Object.entries(columns).map(([name, declared]) => `${name} ${declared}`);
			db.exec(`CREATE TABLE ${table} (${[...lines, ...(keys ? [keys] : [])].join(", ")})`);
			continue;
		}
		const names = new Set(present.map(({ name }) => name.toLowerCase()));
		for (const [name, declared] of Object.entries(columns)) {
			if (names.has(name)) continue;
			// SQLite refuses to add a column whose default is the current time; the rows get theirs from a later step.
			db.exec(
				`ALTER TABLE ${table} ADD COLUMN ${name} ${declared.replace(" DEFAULT CURRENT_TIMESTAMP", "")}`,
			);
		}
	}
}

export function createIndexes(db: Database): void {
	for (const [name, on] of Object.entries(indexes)) db.exec(`CREATE INDEX IF NOT EXISTS ${name} ON ${on}`);
	for (const [name, on] of Object.entries(uniqueIndexes)) {
		db.exec(`CREATE UNIQUE INDEX IF NOT EXISTS ${name} ON ${on}`);
	}
}

/** The parsers of older SQLite programs, which shall read the file, too, take some fifteen calls inside each other. */
const MOST_CALLS = 10;
/**
 * `plainSpelling` in SQL alone, so that any program and any release may write notes. Each `replace` copies the whole text,
 * and most have none of these letters; where each letter is one byte, none need be looked for.
 */
const plain = (column: string): string => {
	const letters = Object.entries(PLAIN_LETTERS);
	let read = `SELECT ${column} AS t`;
	for (let place = 0; place < letters.length; place += MOST_CALLS) {
		const text = letters
			.slice(place, place + MOST_CALLS)
			.reduce((text, [letter, readAs]) => `replace(${text}, '${letter}', '${readAs}')`, "t");
		read = `SELECT ${text} AS t FROM (${read})`;
	}
	const isPlain = `length(${column}) = length(CAST(${column} AS BLOB))
		OR ${column} NOT GLOB '*[${Object.keys(PLAIN_LETTERS).join("")}]*'`;
	return `CASE WHEN ${isPlain} THEN ${column} ELSE (${read}) END`;
};
/** All summaries, not only the latest: what somebody has read in one is looked for a year later. */
const summaries = (row: string): string =>
	`ifnull(${plain(`${row}.enhanced_content`)}, '') || ifnull((SELECT group_concat(char(10) || ${plain("content")}, '')
		FROM (SELECT content FROM note_brews WHERE note_id = ${row}.id AND content IS NOT ${row}.enhanced_content
			ORDER BY id)), '')`;
const searched = (row: string): string =>
	[plain(`${row}.title`), plain(`${row}.content`), summaries(row)].join(", ");
/** What the search index has of a note. A file in which this reads otherwise has an index of an earlier release. */
export const SEARCHED_NOTES = `notes_searched (id, title, content, enhanced_content) AS SELECT notes.id, ${searched("notes")} FROM notes`;

/**
 * The index holds no text of its own, so each change must hand it the old values exactly as it was given them. It keeps
 * the first letters of all words apart: whoever begins to type has typed just these. Letters lose both of their accents,
 * which Vietnamese ones often have.
 */
export function createSearchIndex(db: Database): void {
	const remove =
		"INSERT INTO notes_fts (notes_fts, rowid, title, content, enhanced_content) " +
		`VALUES ('delete', old.id, ${searched("old")});`;
	const add =
		"INSERT INTO notes_fts (rowid, title, content, enhanced_content) " +
		`VALUES (new.id, ${searched("new")});`;
	db.exec(`
		CREATE VIEW IF NOT EXISTS ${SEARCHED_NOTES};
		CREATE VIRTUAL TABLE IF NOT EXISTS notes_fts
			USING fts5(title, content, enhanced_content, content='notes_searched', content_rowid='id', prefix='1 2',
			tokenize='unicode61 remove_diacritics 2');
		CREATE TRIGGER IF NOT EXISTS notes_fts_insert AFTER INSERT ON notes BEGIN ${add} END;
		CREATE TRIGGER IF NOT EXISTS notes_fts_update AFTER UPDATE OF title, content, enhanced_content ON notes
			BEGIN ${remove} ${add} END;
		CREATE TRIGGER IF NOT EXISTS notes_fts_delete AFTER DELETE ON notes BEGIN ${remove} END;
	`);
	// Notes are taken out before a summary of theirs changes, and come in again after it.
	const takeOut = "notes_fts (notes_fts, rowid, title, content, enhanced_content) SELECT 'delete', *";
	const takeIn = "notes_fts (rowid, title, content, enhanced_content) SELECT *";
	const events = {
		insert: ["INSERT", "new.note_id"],
		update: ["UPDATE OF note_id, content", "old.note_id, new.note_id"],
		delete: ["DELETE", "old.note_id"],
	};
	for (const [name, [event, ids]] of Object.entries(events)) {
		for (const [time, change] of Object.entries({ before: takeOut, after: takeIn })) {
			db.exec(`CREATE TRIGGER IF NOT EXISTS notes_fts_brew_${name}_${time} ${time} ${event} ON note_brews
				BEGIN INSERT INTO ${change} FROM notes_searched WHERE id IN (${ids}); END`);
		}
	}
}
