import Database from "better-sqlite3";
import { fillStore, stopIndexing } from "./storeData.mjs";
import { isQuick, load, median } from "./tools.mjs";

export const name = "agentSearch";

const SIZE = { notes: isQuick ? 1000 : 100_000, recordings: 0 };
/** The first is in no text, the second in few, the third in most. */
const QUESTIONS = ["nowhere", "zayuxo", "ananan"];

/** What the notes agent looks up in a full store, and how long windows wait for their own answers meanwhile. */
export async function run(print) {
	const { startDesktop } = await load("testing/testDesktop.ts");
	const { startApp } = await load("testing/testApp.ts");
	const desktop = await startDesktop();
	try {
		const env = { START_MINIMIZED: "true" };
		const first = await startApp({ desktop, env });
		const file = await first.main(({ made }) => made.databaseManager.db.name);
		await first.quit();
		const db = new Database(file);
		stopIndexing(db);
		fillStore(db, SIZE);
		const app = await startApp({ desktop, home: first.home, env });
		await app.main(({ made }) => made.windowManager.createControlPanelWindow());
		await app.page("controlPanelWindow", "appBridge.notesAgentToolSchemas()"); // the thread starts

		const read = db.prepare("SELECT sum(length(transcript)) AS size FROM notes WHERE deleted_at IS NULL");
		const bare = median(Array.from({ length: 5 }, () => timed(() => read.get())));
		const { size } = read.get();
		db.close();
		print(`bare read of ${Math.round(size / 1e6)} MB of transcripts: ${Math.round(bare)} ms`);
		const ask = (question) => app.page("controlPanelWindow", `(${search})(${JSON.stringify(question)})`);
		const idle = await ask(null);
		print(`a window's list meanwhile idle: ${idle.waits}`);
		for (const question of QUESTIONS) {
			const { ms, found, waits } = await ask(question);
			const ratio = (ms / bare).toFixed(1);
			print(
				`"${question}": ${found} notes in ${Math.round(ms)} ms, ${ratio} times the bare read (at most 2)`,
			);
			print(`  a window's list meanwhile: ${waits}`);
		}
		await app.quit();
	} finally {
		await desktop.end();
	}
}

function timed(act) {
	const start = performance.now();
	act();
	return performance.now() - start;
}

// ---- inside the page

/** Without a question, for as long as a long one takes. */
async function search(query) {
	const context = { scope: { kind: "all" }, maxChars: 12_000 };
	const times = [];
	for (let round = 0; round < (query ? 3 : 1); round++) {
		const start = performance.now();
		let isAnswered = false;
		const answered = query
			? window.appBridge.notesAgentCallTool("search_notes", { query }, context)
			: new Promise((next) => setTimeout(next, 1500));
		const answer = answered.finally(() => (isAnswered = true));
		const waits = [];
		while (!isAnswered) {
			const asked = performance.now();
			await window.appBridge.getNotes(null, 50);
			waits.push(performance.now() - asked);
			await new Promise((next) => setTimeout(next, 5));
		}
		const found = (await answer)?.data.results.length;
		waits.sort((one, other) => one - other);
		const [usual, worst] = [waits[Math.floor(waits.length / 2)], waits.at(-1)];
		times.push({
			ms: performance.now() - start,
			found,
			waits: `${usual.toFixed(1)} ms, at worst ${worst.toFixed(1)} ms`,
		});
	}
	return times.sort((one, other) => one.ms - other.ms)[Math.floor(times.length / 2)];
}
