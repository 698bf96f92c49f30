import { isQuick, load, median } from "./tools.mjs";

export const name = "streaming";

const ROUNDS = isQuick ? 1 : 9;

/** From the last word of a service that hears live to the text in the window, beside a paste by hand. */
export async function run(print) {
	const { startStreamingDesk } = await load("testing/streamingDesk.ts");
	const { until } = await load("testing/testDesktop.ts");
	const desk = await startStreamingDesk();
	const { app, text, service } = desk;
	const times = { ours: [], bare: [] };
	try {
		service.lastWords = ["yes please"];
		service.faults.thinksMs = 300; // no real one is faster
		await app.desktop.run("sh", "-c", "printf bare | xclip -selection clipboard > /dev/null 2>&1");
		for (let round = 0; round <= ROUNDS; round++) {
			const before = text.read() ? text.changedAt() : 0;
			await desk.dictate("yes please");
			await until(() => text.read() && text.changedAt() > before, "dictated text");
			const ours = text.changedAt() - service.answeredAt;
			await until(async () => !(await desk.isRecording()));
			const pastedAt = Date.now();
			await app.desktop.run("xdotool", "key", "ctrl+v");
			await until(() => text.changedAt() > pastedAt, "pasted text");
			if (round === 0) continue; // the first connection, the first paste
			times.ours.push(ours);
			times.bare.push(text.changedAt() - pastedAt);
		}
	} finally {
		await desk.end();
	}
	const [ours, bare] = [median(times.ours), median(times.bare)];
	print(
		`from the service's last word to the text in the window: ${ours.toFixed(0)} ms, by hand ${bare.toFixed(0)} ms, ${(ours - bare).toFixed(0)} ms more (target: under 100 ms more)`,
	);
}
