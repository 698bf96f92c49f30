/*
 * Kills the running application in the middle of a meeting and starts it again on the same home
 * folder, to see both sides transcribed into the note. The engine, the desktop and the home
 * outlive the kill; only `app` is replaced.
 */
import { mkdirSync, symlinkSync } from "node:fs";
import { dirname, join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { installStandInWhisper, speak } from "#testing/standInWhisper.ts";
import { startApp, type TestApp } from "#testing/testApp.ts";
import { startDesktop, type TestDesktop, until } from "#testing/testDesktop.ts";
import { createResampler } from "#utils/speech/resamplePcm.ts";

let desktop: TestDesktop;
let app: TestApp;
let home: string;
const engine = installStandInWhisper();
const start = () => startApp({ desktop, home, appPath: engine.app.appPath });
beforeAll(async () => {
	desktop = await startDesktop();
	home = join(desktop.env.HOME, "user");
	const models = join(home, ".cache", "orvasi", "whisper-models");
	// Only the parent is made, since the link itself has to be new.
	mkdirSync(dirname(models), { recursive: true });
	symlinkSync(engine.modelsDir, models);
	app = await start();
});
afterAll(async () => {
	await app.quit();
	engine.remove();
	await desktop.end();
});

test("what was said before the application was killed stands in the note after the next start, side by side", async () => {
	// Drops the 44 bytes of WAV header and brings 16 kHz up to the 24 kHz of the recording, so
	// 16,000 samples become 24,000.
	const sides = ["the weather is nice", "this is another sentence"].map((sentence) =>
		createResampler(16_000, 24_000)(speak(sentence).subarray(44)),
	);
	const noteId = await app.main(({ made }, [mic, system]) => {
		const { id } = made.databaseManager.saveNote("Killed", "").note;
		const { page } = made.windowManager.controlPanelWindow!;
		const transcriptionOptions = { provider: "local", localModel: "base" } as const;
		const opened = made.pageRecordings.open(page, { kind: "meeting", noteId: id, transcriptionOptions });
		if (!opened.success) throw new Error(opened.error);
		const { token } = opened;
		made.pageRecordings.write({ token, source: "mic", buffer: mic! });
		made.pageRecordings.write({ token, source: "system", buffer: system! });
		return id;
	}, sides);
	// The inner process is the application's, the outer one the test's. SIGKILL can't be caught,
	// so no handler gets to close the recording.
	process.kill(await app.main(() => process.pid), "SIGKILL");
	// The second start uses the same home, so the first process has to be gone.
	await app.exited;
	app = await start();
	const lines = () =>
		app.main(({ made }, id) => JSON.parse(made.databaseManager.getNote(id)?.transcript || "[]"), noteId);
	await until(async () => (await lines()).length === 2);
	// Either side may be finished first; sorted by source, "mic" comes before "system".
	const bySide = (await lines()).sort((one: { source: string }, other: { source: string }) =>
		one.source.localeCompare(other.source),
	);
	expect(bySide).toMatchObject([
		{ text: expect.stringContaining("the weather is nice"), source: "mic", speaker: "you" },
		{ text: expect.stringContaining("this"), source: "system" },
	]);
});
