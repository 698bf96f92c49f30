import { mkdirSync, symlinkSync } from "node:fs";
import { dirname, join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { type SpeechAnswer, startSpeechServer } from "#testing/speechServer.ts";
import { installStandInWhisper, speak } from "#testing/standInWhisper.ts";
import { startApp, type TestApp } from "#testing/testApp.ts";
import { startDesktop, type TestDesktop, until } from "#testing/testDesktop.ts";

const LATE: SpeechAnswer = { body: Array.from({ length: 3000 }, () => Buffer.from(" ")) };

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
	symlinkSync(engine.modelsDir, models);
	app = await start();
}, 60_000);
afterAll(async () => {
	await app.quit();
	engine.remove();
	await desktop.end();
});

test("a recording that a service was working on when the application was killed is finished after the next start", async () => {
	const server = await startSpeechServer((_sent, count) =>
		count === 1 ? LATE : { body: { text: "from afar" } },
	);
	const voice = speak("the weather is nice");
	const record = () =>
		app.main(({ made }, sound) => {
			const { id } = made.databaseManager.createPendingTranscription();
			made.databaseManager.finalizeTranscription(id, { status: "failed" });
			made.audioStorageManager.saveAudio(id, sound);
			return id;
		}, voice);
	const again = (id: number, settings: object) =>
		app.page("controlPanelWindow", `appBridge.enqueueTranscriptionJob(${JSON.stringify({ id, settings })})`);
	const textOf = (id: number) =>
		app.main(({ made }, row) => made.databaseManager.getTranscriptionById(row)?.text, id);
	const [far, near] = [await record(), await record()];

	const service = { cloudTranscriptionProvider: "custom", cloudTranscriptionBaseUrl: server.url };
	expect(await again(far, service)).toMatchObject({ success: true, queued: false });
	await until(() => server.heard.length === 1);
	await again(near, { useLocalWhisper: true });
	await until(() => textOf(near));
	expect(await textOf(far)).toBe("");

	process.kill(await app.main(() => process.pid), "SIGKILL");
	await app.exited;
	app = await start();
	await until(() => textOf(far));
	expect(await textOf(far)).toBe("from afar");
	server.end();
});
