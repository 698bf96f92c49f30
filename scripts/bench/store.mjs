import { mkdtempSync, rmSync, statSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import Database from "better-sqlite3";
import { build } from "vite";
import { fillStore, stopIndexing, tenHours } from "./storeData.mjs";
import { isQuick } from "./tools.mjs";

export const name = "store";

const SIZE = isQuick ? { notes: 1000, recordings: 500 } : { notes: 100_000, recordings: 50_000 };
const nothing = () => {};
const log = { debug: nothing, info: nothing, warn: nothing, error: nothing };

/** The middle of several runs, in milliseconds; the first one warms up. */
function measure(run) {
	const started = performance.now();
	run();
	const runs = performance.now() - started > 200 ? 3 : 301;
	const times = Array.from({ length: runs }, () => {
		const start = performance.now();
		run();
		return performance.now() - start;
	});
	return times.sort((a, b) => a - b)[Math.floor(runs / 2)];
}
const once = (run) => {
	const start = performance.now();
	const result = run();
	return [result, performance.now() - start];
};

/** Each operation beside the bare statement that fetches the same rows. */
export async function run(print) {
	const outDir = join(process.cwd(), "node_modules/.cache/store-bench");
	const ssr = "src/helpers/store/databaseManager.ts";
	await build({
		configFile: false,
		logLevel: "silent",
		build: { ssr, outDir, emptyOutDir: true, target: "node20" },
	});
	const { DatabaseManager } = await import(pathToFileURL(join(outDir, "databaseManager.js")).href);
	const folder = mkdtempSync(join(tmpdir(), "store-bench-"));
	const file = join(folder, "transcriptions.db");
	const open = () => new DatabaseManager({ file, log, calendarTokens: {} });
	try {
		const empty = open();
		// The start after this one finds notes that were never indexed, and rebuilds the index as for an older file.
		stopIndexing(empty.db);
		fillStore(empty.db, SIZE);
		empty.db.close();
		const [first, firstMs] = once(open);
		first.db.close();
		print(`${SIZE.notes} notes, ${SIZE.recordings} recordings, ${Math.round(statSync(file).size / 1e6)} MB`);
		print(`first start with an older file: ${Math.round(firstMs)} ms, once`);

		const [bare, bareMs] = once(() => {
			const db = new Database(file);
			db.prepare("SELECT * FROM app_meta").all();
			return db;
		});
		bare.close();
		const [store, openMs] = once(open);
		print(
			`each later start: ${openMs.toFixed(1)} ms, bare opening ${bareMs.toFixed(1)} ms (target: less than 100 ms more)`,
		);
		compare(store, print);
		measureSaving(store, print);
		store.db.close();
	} finally {
		rmSync(folder, { recursive: true, force: true });
	}
}

function compare(store, print) {
	const rowsOf = (table, rows) => {
		const ids = JSON.stringify(rows.map(({ id }) => id));
		const statement = store.db.prepare(`SELECT * FROM ${table} WHERE id IN (SELECT value FROM json_each(?))`);
		return () => statement.all(ids);
	};
	const statement = (text, ...values) => {
		const prepared = store.db.prepare(text);
		return () => prepared.all(...values);
	};
	const found =
		"SELECT n.* FROM notes_fts f JOIN notes n ON n.id = f.rowid WHERE notes_fts MATCH ? ORDER BY f.rank LIMIT 50";
	const rows = [
		["the note list", 1.2, () => store.getNotes(), rowsOf("notes", store.getNotes())],
		["the tray's notes", 1.2, () => store.getNotes(null, 12), rowsOf("notes", store.getNotes(null, 12))],
		[
			"a folder's notes",
			1.2,
			() => store.getNotes(null, 100, 5),
			rowsOf("notes", store.getNotes(null, 100, 5)),
		],
		["recordings", 1.2, () => store.getTranscriptions(), rowsOf("transcriptions", store.getTranscriptions())],
		[
			"the last recording's time",
			1.2,
			() => store.getLastTranscriptionTimestamp(),
			statement(
				"SELECT timestamp FROM transcriptions WHERE deleted_at IS NULL ORDER BY timestamp DESC LIMIT 1",
			),
		],
		[
			"notes in each folder",
			1.2,
			() => store.getFolderNoteCounts(),
			statement("SELECT folder_id, count(*) FROM notes WHERE deleted_at IS NULL GROUP BY folder_id"),
		],
		[
			"the dashboard",
			1.2,
			() => store.getDashboardStats(),
			statement(
				"SELECT count(*), sum(audio_duration_seconds) FROM notes WHERE deleted_at IS NULL UNION ALL SELECT count(*), sum(audio_duration_ms) FROM transcriptions WHERE deleted_at IS NULL UNION ALL SELECT count(*), sum(audio_duration_ms) FROM transcriptions WHERE deleted_at IS NULL GROUP BY provider, model",
			),
		],
		["search, a rare word", 1.5, () => store.searchNotes("zayuxo"), statement(found, "zayuxo*")],
		["search, a word that no note has", null, () => store.searchNotes("qqq"), statement(found, "qqq*")],
		["search, a beginning that most notes have", 1.5, () => store.searchNotes("an"), statement(found, "an*")],
		[
			"nesting a note and taking it out",
			null,
			() => (store.setNoteParent(2, 3), store.setNoteParent(2, null)),
			() =>
				store.db.exec(
					"UPDATE notes SET parent_note_id = 3 WHERE id = 2; UPDATE notes SET parent_note_id = NULL WHERE id = 2",
				),
		],
	];
	for (const [label, target, operation, bare] of rows) {
		const [operationMs, bareMs] = [measure(operation), measure(bare)];
		const ratio = `${(operationMs / bareMs).toFixed(2)} times the bare statement`;
		print(`${label}: ${operationMs.toFixed(3)} ms, ${ratio}${target ? ` (at most ${target})` : ""}`);
	}
}

/** Each save of a note goes whole to every open window. */
function measureSaving(store, print) {
	const transcript = tenHours();
	const { id } = store.saveNote("Ten hours", "Words").note;
	const save = () => store.updateNote(id, { transcript }).note;
	const note = save();
	const size = (transcript.length / 1e6).toFixed(1);
	print(`saving a transcript of ten hours (${size} MB): ${measure(save).toFixed(1)} ms`);
	print(`encoding that note for the windows: ${measure(() => JSON.stringify(note)).toFixed(1)} ms each time`);
}
