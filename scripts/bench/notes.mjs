import { join } from "node:path";
import Database from "better-sqlite3";
import { fillStore, stopIndexing, tenHours } from "./storeData.mjs";
import { isQuick, load, median } from "./tools.mjs";

export const name = "notes";

/** In few notes of a workspace, however many there are. */
const RARE = isQuick ? ["zayu", "zaza"] : ["zayuxo", "zaza"];
const SIZE = { notes: isQuick ? 2000 : 100_000, recordings: 0 };

/** The notes view over a full store: from the press or the key to the new rows on the screen. */
export async function run(print) {
	const { startDesktop, until } = await load("testing/testDesktop.ts");
	const { startApp } = await load("testing/testApp.ts");
	const desktop = await startDesktop();
	try {
		const env = { START_MINIMIZED: "true" };
		const first = await startApp({ desktop, env });
		const file = await first.main(({ made }) => made.databaseManager.db.name);
		await first.quit();
		fill(file);

		const app = await startApp({ desktop, home: first.home, env });
		await app.main(({ made }) => made.windowManager.createControlPanelWindow());
		await until(() => app.page("controlPanelWindow", "document.querySelectorAll('.side .item').length > 40"));
		const measure = async (label, target, what, ...values) => {
			const all = isQuick ? values.slice(0, 1) : [...values, ...values, ...values];
			const times = await app.page("controlPanelWindow", `(${what})(${JSON.stringify(all)}, ${timed})`);
			print(`${label}: ${Math.round(median(times))} ms (at most ${target})`);
		};
		await measure("switching the workspace", 150, switchWorkspace, "Folder 5", "Folder 6");
		await measure("the list's first result, in a note that isn't listed", 250, searchList, ...RARE);
		const searches = [
			["a rare word", ...RARE],
			["two letters that begin a word of most notes", "an", "be"],
			["one letter", "a", "b"],
		];
		for (const [words, ...queries] of isQuick ? searches.slice(0, 1) : searches) {
			await measure(`command search after its pause, ${words}`, 300, searchEverywhere, ...queries);
		}
		await app.quit();
	} finally {
		await desktop.end();
	}
}

/** Whoever is listed has an hour of transcript. */
function fill(file) {
	const db = new Database(file);
	stopIndexing(db);
	fillStore(db, SIZE);
	const hour = JSON.stringify(JSON.parse(tenHours()).slice(0, 400));
	for (const folder of [null, 5, 6]) {
		db.prepare(
			`UPDATE notes SET transcript = ? WHERE id IN (SELECT id FROM notes
			WHERE deleted_at IS NULL AND folder_id = coalesce(?, folder_id) ORDER BY updated_at DESC LIMIT 50)`,
		).run(hour, folder);
	}
	db.close();
}

// ---- inside the page

/** Until the rows are others, and drawn. */
async function timed(act) {
	const rows = () => {
		const place = document.querySelector("[role=dialog]") ?? document.querySelector(".side");
		return [...place.querySelectorAll(".item, [role=option]")].slice(0, 3);
	};
	const text = () =>
		rows()
			.map((row) => row.textContent)
			.join();
	const before = text();
	const start = performance.now();
	act();
	while (text() === before || text() === "") await new Promise(requestAnimationFrame);
	const time = performance.now() - start;
	await new Promise((next) => setTimeout(next, 500));
	return time;
}

async function switchWorkspace(names, time) {
	const times = [];
	for (const name of names) {
		document.querySelector(".titlebar [aria-haspopup=menu]").click();
		await new Promise((next) => setTimeout(next, 500));
		const entries = [...document.querySelectorAll(".menu [role=menuitemradio]")];
		const entry = entries.find(({ textContent }) => textContent.startsWith(name));
		times.push(await time(() => entry.click()));
	}
	return times;
}

async function searchList(words, time) {
	const field = document.querySelector(".side input");
	const type = (text) => {
		Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, "value").set.call(field, text);
		field.dispatchEvent(new Event("input", { bubbles: true }));
	};
	const times = [];
	for (const word of words) {
		times.push(await time(() => type(word)));
		await time(() => type(""));
	}
	return times;
}

async function searchEverywhere(words, time) {
	const PAUSE_MS = 200;
	document.querySelector(".search-button").click();
	await new Promise((next) => setTimeout(next, 1000));
	const field = document.querySelector("[role=dialog] input");
	const type = (text) => {
		Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, "value").set.call(field, text);
		field.dispatchEvent(new Event("input", { bubbles: true }));
	};
	const times = [];
	for (const word of words) {
		await time(() => type("zabeza")); // what most notes have finds the latest ones, which stand there already
		times.push((await time(() => type(word))) - PAUSE_MS);
	}
	field.dispatchEvent(new KeyboardEvent("keydown", { key: "Escape", bubbles: true }));
	await new Promise((next) => setTimeout(next, 500));
	return times;
}
