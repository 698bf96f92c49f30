/*
 * Kills the application in the middle of a recognition and starts it again on the same home
 * folder, to see the job taken up from what is on the disk. A scripted engine takes the place of
 * the real one, so the test decides when it hangs and when it answers.
 */
import { mkdirSync, symlinkSync } from "node:fs";
import { dirname, join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { installStandInWhisper, speak } from "#testing/standInWhisper.ts";
import { startApp, type TestApp } from "#testing/testApp.ts";
import { startDesktop, type TestDesktop, until } from "#testing/testDesktop.ts";

let desktop: TestDesktop;
let app: TestApp;
let home: string;
const engine = installStandInWhisper();
const start = () => startApp({ desktop, home, appPath: engine.app.appPath });
beforeAll(async () => {
	desktop = await startDesktop();
	home = join(desktop.env.HOME, "user");
	const models = join(home, ".cache", "orvasi", "whisper-models");
	mkdirSync(dirname(models), { recursive: true });
	// Linked before the first start, so the application finds the models in its usual folder.
	symlinkSync(engine.modelsDir, models);
	app = await start();
});
afterAll(async () => {
	await app.quit();
	engine.remove();
	await desktop.end();
});

test("a recording that was being recognised when the application was killed is finished after the next start", async () => {
	const id = await app.main(({ made }, sound) => {
		const row = made.databaseManager.createPendingTranscription();
		made.databaseManager.finalizeTranscription(row.id, { status: "failed" });
		made.audioStorageManager.saveAudio(row.id, sound);
		return row.id;
	}, speak("the weather is nice"));
	const textOf = () => app.main(({ made }, row) => made.databaseManager.getTranscriptionById(row)?.text, id);

	engine.script({ answers: [{ hangs: true }] });
	const asked = { id, settings: { useLocalWhisper: true } };
	await app.page("controlPanelWindow", `appBridge.enqueueTranscriptionJob(${JSON.stringify(asked)})`);
	// The engine must have the request before the kill; otherwise the job might not have begun.
	await until(() => engine.requests().length === 1);
	process.kill(await app.main(() => process.pid), "SIGKILL");
	await app.exited;
	// Without the hanging answer, the next start can finish the job.
	engine.script({});
	app = await start();
	await until(textOf);
	expect(await textOf()).toBe("the weather is nice");
});
