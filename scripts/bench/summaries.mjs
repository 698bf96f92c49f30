/*
 * Bundles the store and the runner from source, fills a temporary database with one note holding a
 * ten-hour transcript, and times request() on that note round after round. The fetch handed to the
 * runner records when it is called, and the gap from the start of the round to that moment is the
 * first figure. An event loop monitor gives the second. At the end the runner stops before the
 * database closes, and the folder goes last.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { monitorEventLoopDelay } from "node:perf_hooks";
import { pathToFileURL } from "node:url";
import { build } from "vite";
import { tenHours } from "./storeData.mjs";
import { isQuick, median } from "./tools.mjs";

export const name = "summaries";

/**
 * Odd, so that median() finds a true middle: of 15 sorted values it takes index 7, with seven on
 * either side.
 */
const ROUNDS = isQuick ? 1 : 15;
const nothing = () => {};
const log = { debug: nothing, info: nothing, warn: nothing, error: nothing };

/** From a transcript of ten hours to the first question that a model is asked about it. */
export async function run(print) {
	// Below node_modules, so that packages which the bundles still import by name are found by
	// walking up the folders.
	const outDir = join(process.cwd(), "node_modules/.cache/summaries-bench");
	const input = ["src/helpers/store/databaseManager.ts", "src/helpers/brews/autoBrewRunner.ts"];
	await build({
		configFile: false,
		logLevel: "silent",
		build: { ssr: true, rollupOptions: { input }, outDir, emptyOutDir: true, target: "node20" },
	});
	const load = (file) => import(pathToFileURL(join(outDir, file)).href);
	const { DatabaseManager } = await load("databaseManager.js");
	const { AutoBrewRunner } = await load("autoBrewRunner.js");
	const folder = mkdtempSync(join(tmpdir(), "summaries-bench-"));
	const store = new DatabaseManager({ file: join(folder, "store.db"), log, calendarTokens: {} });
	let askedAt = 0;
	const runner = new AutoBrewRunner({
		databaseManager: store,
		modelContext: { getModelContextLength: () => 1_000_000 },
		environmentManager: {
			getTextAgentCustomKey: () => "",
			getTextAgentCustomKeyServer: () => "",
			getLeftServerKeys: () => "",
		},
		noteChanges: { changed: nothing },
		windowManager: {},
		broadcastToWindows: nothing,
		fetch: () => {
			askedAt = performance.now();
			return Promise.resolve(new Response("Enough", { status: 401 }));
		},
	});
	runner.setPrefs({ provider: "lan", remoteUrl: "http://127.0.0.1:9" });
	try {
		const transcript = tenHours();
		const { id } = store.saveNote("Ten hours", "Words").note;
		const text = JSON.parse(transcript)
			.map((line) => line.text)
			.join(" ");
		store.saveTranscription(text, text, { noteId: id });
		store.updateNote(id, { transcript });
		const times = [];
		const held = [];
		for (let round = 0; round < ROUNDS; round++) {
			// A new monitor for each round, since its maximum would otherwise carry over from a
			// slower one.
			const delay = monitorEventLoopDelay({ resolution: 1 });
			delay.enable();
			const startedAt = performance.now();
			await runner.request(id);
			// askedAt keeps its value from the round before, so a round without a call would
			// otherwise add a negative time.
			if (askedAt < startedAt) throw new Error("No model was asked");
			times.push(askedAt - startedAt);
			// Gives the monitor's timer a turn, so that a block which has only just ended is
			// counted before the maximum is read. That comes in nanoseconds: 42,000,000 become 42
			// ms.
			await new Promise((next) => setTimeout(next, 5));
			held.push(delay.max / 1e6);
		}
		print(
			`ten hours, ${(transcript.length / 1e6).toFixed(1)} MB: the first question after ${median(times).toFixed(0)} ms (target: at most 200 ms)`,
		);
		print(
			`main process held at once: ${median(held).toFixed(0)} ms, the first time ${held[0].toFixed(0)} ms (target: at most 50 ms)`,
		);
	} finally {
		runner.stop();
		store.db.close();
		rmSync(folder, { recursive: true, force: true });
	}
}
