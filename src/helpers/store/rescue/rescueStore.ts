import { copyFileSync, existsSync, linkSync, readdirSync, renameSync, rmSync } from "node:fs";
import { basename, dirname, join } from "node:path";
import BetterSqlite, { type Database, type Statement } from "better-sqlite3";
import { contentTables } from "#helpers/store/schema/contentTables.ts";
import { createIndexes, createSearchIndex, createTables } from "#helpers/store/schema/createSchema.ts";
import { mirrorTables } from "#helpers/store/schema/mirrorTables.ts";
import { DamagedFile } from "./damagedFile.ts";
import { type Row, TableRows, type Value } from "./tableRows.ts";

export interface Rescued {
	notes: number;
	recordings: number;
	/** The damaged file, under its new name. */
	keptFile: string;
}
interface Column {
	name: string;
	type: string;
	notnull: 0 | 1;
	/** The column is the row's own number, and stored as nothing. */
	isNumber: 0 | 1;
	dflt_value: string | null;
}

const TABLES = Object.keys({ ...contentTables, ...mirrorTables });
/** Where SQLite keeps the highest number that each table has ever given away. */
const NUMBERS = "sqlite_sequence";
/** Enough to know a table by. */
const SAMPLE = 20;

/**
 * Puts a new store in the place of a damaged one, with every row that can still be read. The damaged file itself stays
 * as it is, under another name.
 */
export function rescueStore(file: string, now = new Date()): Rescued {
	const fresh = `${file}.new`;
	remove(fresh); // of a rescue that was cut off
	try {
		const counts = fill(fresh, file);
		return { ...counts, keptFile: replace(file, fresh, now) };
	} finally {
		remove(fresh);
	}
}

function fill(fresh: string, damaged: string): Pick<Rescued, "notes" | "recordings"> {
	const source = new DamagedFile(damaged);
	const db = new BetterSqlite(fresh);
	try {
		db.pragma("foreign_keys = OFF"); // what a row belongs to may be lost
		createTables(db);
		createIndexes(db);
		createSearchIndex(db);
		db.transaction(() => takeOver(new TableRows(source), db))();
		keepNumber(db, ["transcriptions", highestSound(join(dirname(damaged), "audio"))]);
		const count = (table: string) =>
			db.prepare<[], number>(`SELECT count(*) FROM ${table} WHERE deleted_at IS NULL`).pluck().get() ?? 0;
		return { notes: count("notes"), recordings: count("transcriptions") };
	} finally {
		db.close();
		source.close();
	}
}

function takeOver(source: TableRows, db: Database): void {
	const columns = new Map(TABLES.map((table) => [table, columnsOf(db, table)]));
	const roots = new Map<string, number>();
	for (const { values } of source.below(1)) {
		const [type, name, , root, sql] = values;
		if (type !== "table" || typeof name !== "string") continue;
		roots.set(name, Number(root));
		// Tables that grew with the releases have their columns in another order.
		const own = columns.has(name) ? columnsAsCreated(name, sql) : null;
		if (own) columns.set(name, own);
	}
	const insert = inserter(db, columns);
	for (const table of TABLES) for (const row of source.below(roots.get(table) ?? 0)) insert(table, row);
	for (const { values } of source.below(roots.get(NUMBERS) ?? 0)) keepNumber(db, values);
	for (const group of source.lost()) {
		const rows = Array.from({ length: SAMPLE }, () => group.next().value as Row | undefined).filter(
			(row) => row !== undefined,
		);
		const table = tableOf(rows, columns);
		if (!table) continue;
		for (const row of rows) insert(table, row);
		for (const row of group) insert(table, row);
	}
}

const columnsOf = (db: Database, table: string): Column[] =>
	db
		.prepare<[string], Column>(
			`SELECT name, type, "notnull", dflt_value, type = 'INTEGER' AND pk = 1 AND max(pk) OVER () = 1 AS isNumber
			FROM pragma_table_info(?)`,
		)
		.all(table);

function columnsAsCreated(table: string, sql: Value | undefined): Column[] | null {
	const scratch = new BetterSqlite(":memory:");
	try {
		scratch.prepare(String(sql)).run();
		return columnsOf(scratch, table);
	} catch {
		return null; // damaged as well
	} finally {
		scratch.close();
	}
}

/** Foreign bytes that would stand in a list, where the usual value can take their place. */
const isGarbage = (column: Column, value: Value | undefined) =>
	!column.isNumber && !accepts(column, value) && (column.notnull === 0 || column.dflt_value !== null);

/** Rows that break a rule of their table are damaged, or older copies of one that is there. */
function inserter(db: Database, columns: ReadonlyMap<string, Column[]>): (table: string, row: Row) => void {
	const known = new Map(
		[...columns.keys()].map((table) => [table, new Set(columnsOf(db, table).map(({ name }) => name))]),
	);
	const statements = new Map<string, Statement<Value[]>>();
	return (table, { id, values }) => {
		const stored = (columns.get(table) ?? [])
			.slice(0, values.length)
			.map((column, index) => ({ column, value: column.isNumber ? id : values[index] }))
			.filter(({ column, value }) => known.get(table)?.has(column.name) && !isGarbage(column, value))
			.map(({ column: { name }, value }) => ({ name, value }));
		if (stored.length === 0 || !isUsable(id)) return;
		const names = stored.map(({ name }) => name).join(", ");
		const text = `INSERT OR IGNORE INTO ${table} (${names}) VALUES (${stored.map(() => "?").join(", ")})`;
		let statement = statements.get(text);
		if (!statement) statements.set(text, (statement = db.prepare<Value[]>(text)));
		statement.run(...stored.map(({ value }) => value ?? null));
	};
}

/** Larger numbers are garbage, and behind the largest there is none for a new row. */
const isUsable = (number: Value | undefined) => Number.isSafeInteger(Number(number));

/** The sound of a lost recording lies under its number: no other one may get it. */
function keepNumber(db: Database, [table, highest]: Value[]): void {
	if (!isUsable(highest)) return;
	const { changes } = db
		.prepare(`UPDATE ${NUMBERS} SET seq = max(seq, ?) WHERE name = ?`)
		.run(highest, table);
	if (changes === 0) db.prepare(`INSERT INTO ${NUMBERS} (name, seq) VALUES (?, ?)`).run(table, highest);
}

/** The one whose columns most of the rows fit. */
function tableOf(rows: readonly Row[], columns: ReadonlyMap<string, Column[]>): string | undefined {
	const fits = (own: Column[], { values }: Row) =>
		values.length === own.length && own.every((column, index) => accepts(column, values[index]));
	const found = [...columns].map(([table, own]) => ({
		table,
		count: rows.filter((row) => fits(own, row)).length,
	}));
	const best = found.reduce((most, one) => (one.count > most.count ? one : most));
	return best.count > 0 ? best.table : undefined;
}
function accepts(column: Column, value: Value | undefined): boolean {
	if (column.isNumber) return value === null;
	if (value === null) return column.notnull === 0;
	if (column.type === "DATETIME") return typeof value === "string" && /^\d{4}-\d\d-\d\d/.test(value);
	if (column.type === "TEXT") return typeof value === "string";
	return typeof value === "bigint" || typeof value === "number";
}

/** The number of the latest recording whose sound is there, whether or not its row could be read. */
function highestSound(folder: string): number {
	const names = existsSync(folder) ? readdirSync(folder) : [];
	return names.reduce((most, name) => Math.max(most, Number(/(\d+)\.\w+$/.exec(name)?.[1] ?? 0)), 0);
}

const keptName = (file: string) => file.replace(/(\.db)?$/, "-damaged-");

/** When nothing of the user's shall be left. */
export function removeDamaged(file: string): void {
	const names = readdirSync(dirname(file)).filter((name) => name.startsWith(basename(keptName(file))));
	for (const name of names) rmSync(join(dirname(file), name));
}

/** In an order in which a crash leaves either the damaged store in its place or the new one. */
function replace(file: string, fresh: string, now: Date): string {
	const kept = `${keptName(file)}${now.toISOString().slice(0, 19).replace(/\D/g, "-")}.db`;
	try {
		linkSync(file, kept);
	} catch {
		copyFileSync(file, kept); // not every file system knows a second name
	}
	for (const ending of ["-wal", "-shm"])
		if (existsSync(file + ending)) renameSync(file + ending, kept + ending);
	renameSync(fresh, file);
	return kept;
}

function remove(file: string): void {
	for (const ending of ["", "-wal", "-shm", "-journal"]) rmSync(file + ending, { force: true });
}
