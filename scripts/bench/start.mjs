import { mkdtempSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { isQuick, load, median } from "./tools.mjs";

export const name = "start";

const ROUNDS = isQuick ? 1 : 7;
const PAINTED = `new Promise((resolve) => new PerformanceObserver((list) => {
	const paint = list.getEntries().find(({ name }) => name === "first-paint");
	if (paint) resolve(performance.timeOrigin + paint.startTime);
}).observe({ type: "paint", buffered: true }))`;

/** How soon the splash is there, beside two empty windows of the shell. */
export async function run(print) {
	const { startApp } = await load("testing/testApp.ts");
	const { startDesktop } = await load("testing/testDesktop.ts");
	const { buildNodeScript } = await load("testing/buildScripts.ts");
	const script = await buildNodeScript("src/testing/emptyWindows.ts");
	const desktop = await startDesktop();
	const ours = [];
	const bare = [];
	try {
		for (let round = 0; round <= ROUNDS; round++) {
			let start = Date.now();
			const app = await startApp({ desktop });
			const splash = (await app.page("controlPanelWindow", PAINTED)) - start;
			await app.quit();

			const folder = mkdtempSync(join(desktop.env.HOME, "empty-"));
			writeFileSync(join(folder, "index.html"), "<!doctype html><title>Empty</title><p>Empty");
			writeFileSync(join(folder, "bridge.js"), "");
			start = Date.now();
			const windows = Number(await desktop.run(process.execPath, script, folder)) - start;
			if (round === 0) continue; // builds and warms up
			ours.push(splash);
			bare.push(windows);
		}
	} finally {
		await desktop.end();
	}
	const [splash, windows] = [median(ours), median(bare)];
	print(
		`start to the painted splash: ${splash.toFixed(0)} ms, two empty windows ${windows.toFixed(0)} ms, ratio ${(splash / windows).toFixed(2)} (target: at most 1.3)`,
	);
}
