/*
 * Checks that saved data survives a sudden kill of the writing process. The store is bundled once,
 * then a child process writes rounds of notes and transcriptions and reports each finished round
 * on its output. The test kills the child after a set number of reports, opens the same file and
 * looks for everything that was reported.
 */
import { spawn } from "node:child_process";
import { mkdirSync, mkdtempSync, rmSync } from "node:fs";
import { join } from "node:path";
import { createInterface } from "node:readline";
import { build } from "vite";
import { afterAll, beforeAll, expect, test } from "vitest";
import { openTestStore, temporaryStoreFile } from "#testing/openTestStore.ts";

// Below node_modules, so that the bundle finds its packages.
const cache = join(process.cwd(), "node_modules/.cache");
mkdirSync(cache, { recursive: true });
const folder = mkdtempSync(join(cache, "store-crash-"));
afterAll(() => rmSync(folder, { recursive: true }));
/**
 * The child's endless program. It reports a round after all four writes have returned, and
 * writeSync hands the line over before the next round starts, so a report is a promise the file
 * must keep. The note body has 220,000 characters, which makes a kill in the middle of a write
 * likelier.
 */
const writer = `
	import { writeSync } from "node:fs";
	import { DatabaseManager } from ${JSON.stringify(join(folder, "databaseManager.js"))};
	const nothing = () => {};
	const log = { debug: nothing, info: nothing, warn: nothing, error: nothing };
	const store = new DatabaseManager({ file: process.argv[1], log, calendarTokens: {} });
	const words = "many words ".repeat(20_000);
	for (let round = 0; ; round++) {
		const { note } = store.saveNote("Note " + round, words);
		const recording = store.createPendingTranscription({ noteId: note.id }).id;
		store.finalizeTranscription(recording, { text: "Text " + round });
		store.appendDictationToNote(note.id, "Text " + round);
		writeSync(1, JSON.stringify({ note: note.id, recording, round }) + "\\n");
	}`;

// The child is started with plain JavaScript, so the TypeScript store and its imports are bundled
// first.
beforeAll(() =>
	build({
		configFile: false,
		logLevel: "silent",
		build: {
			ssr: "src/helpers/store/databaseManager.ts",
			outDir: folder,
			emptyOutDir: true,
			target: "node20",
		},
	}),
);

test("what was answered as saved is there after the process was killed while writing", async () => {
	const file = temporaryStoreFile();
	// One file serves all three runs, so the later children open a store that a killed one has
	// left behind.
	for (const enough of [1, 7, 20]) {
		const child = spawn(process.execPath, ["--input-type=module", "-e", writer, file]);
		const answered: { note: number; recording: number; round: number }[] = [];
		for await (const line of createInterface(child.stdout)) {
			answered.push(JSON.parse(line));
			// Strict equality sends the signal once. Lines already in the pipe still arrive
			// afterwards, which is why the count may end above `enough`.
			if (answered.length === enough) child.kill("SIGKILL");
		}
		expect(answered.length).toBeGreaterThanOrEqual(enough);

		// Opening the file again is part of the test: SQLite has to recover from the log left by
		// the killed process.
		const { store, query } = openTestStore({ file });
		for (const { note, recording, round } of answered) {
			expect(store.getNote(note)).toMatchObject({ title: `Note ${round}`, transcript: `Text ${round}` });
			expect(store.getTranscriptionById(recording)).toMatchObject({
				status: "completed",
				text: `Text ${round}`,
			});
		}
		expect(query("PRAGMA integrity_check")).toEqual([{ integrity_check: "ok" }]);
		// FTS5 takes this insert as a command, not as a row, and raises an error if the search
		// index and the notes disagree.
		query("INSERT INTO notes_fts (notes_fts, rank) VALUES ('integrity-check', 1)");
		// Closed before the next child opens the same file.
		store.db?.close();
	}
});
