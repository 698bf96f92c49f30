/*
 * Runs the application with scripted speech and language engines and follows a dictation from the
 * hotkey to the pasted text. The tests share one desk and build on each other: the first needs the
 * model file to be missing, the second puts it in place, and the third counts on the request the
 * second one made. They have to run in this order.
 */
import { copyFileSync, mkdirSync } from "node:fs";
import { dirname } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { type DictationDesk, startDictationDesk } from "#testing/dictationDesk.ts";
import { installStandInLlama } from "#testing/standInLlama.ts";
import { installStandInWhisper } from "#testing/standInWhisper.ts";
import { until } from "#testing/testDesktop.ts";

const SENTENCE = "we need to buy new chairs for the office";
const TIDY = "We need to buy new chairs for the office.";

let desk: DictationDesk;
let engine: ReturnType<typeof installStandInLlama>;
let id: string;
let file: string;
beforeAll(async () => {
	const whisper = installStandInWhisper();
	// Installed before the desk starts, in the folder that holds the application's path.
	engine = installStandInLlama(dirname(whisper.app.appPath));
	engine.script({ answers: [{ to: SENTENCE, text: TIDY }] });
	desk = await startDictationDesk(whisper);
	// Runs inside the application's main process. It fetches the id of the first local model and
	// the path where the application expects its file.
	[id, file] = await desk.app.main(({ made }): [string, string] => {
		const { id, fileName } = made.localModelCatalog.getLocalProviders()[0]!.models[0]!;
		return [id, `${made.modelManager.modelsDir}/${fileName}`];
	});
	await desk.choose({ dictationDestination: "paste", textAgentProvider: "local", textAgentModel: id });
});
afterAll(() => desk.end());
/**
 * Relies on the newest transcription coming first.
 */
const lastRow = async () => (await desk.app.main(({ made }) => made.databaseManager.getTranscriptions()))[0];
const notice = () => desk.app.page<string>("mainWindow", `document.querySelector(".toasts")?.textContent`);

test("without its model a dictation keeps its words", async () => {
	await desk.dictate(SENTENCE);
	await until(notice, "notice");
	await until(desk.text.read, "the words");
	expect(desk.text.read()).toBe(SENTENCE);
	// Without a model file the server must not even be started.
	expect(engine.starts()).toEqual([]);
});

test("a model on this computer tidies up what was spoken", async () => {
	mkdirSync(dirname(file), { recursive: true });
	// From here on the chosen model counts as installed, which the next line checks.
	copyFileSync(engine.addModel("model.gguf"), file);
	expect(await desk.app.page("mainWindow", "appBridge.checkLocalReasoningAvailable()")).toBe(true);
	await until(desk.isIdle);
	await desk.pressHotkey();
	// The hotkey alone has to start the server, so that loading the model overlaps with speaking.
	await until(() => engine.starts().length === 1, "the model, before anything was said");
	await until(desk.isRecording);
	await desk.microphone.say(SENTENCE);
	await desk.pressHotkey();
	await until(() => desk.text.read().endsWith(TIDY), "text in the window");
});

test("a server that dies while it answers leaves the words, and the next dictation gets another one", async () => {
	// Twenty seconds keep the answer pending long enough to kill the server in the middle of it.
	engine.script({ answers: [{ to: SENTENCE, text: TIDY, afterMs: 20_000 }] });
	await desk.dictate(SENTENCE);
	// The second in all: the first came from the previous test.
	await until(() => engine.requests().length === 2, "question");
	process.kill(engine.notes().at(-1)!.pid, "SIGKILL");
	// The dictation still has to complete, with the words as they were spoken.
	await until(async () => (await lastRow())?.status === "completed", "the words");
	expect(await lastRow()).toMatchObject({ text: SENTENCE });
	engine.script({ answers: [{ to: SENTENCE, text: TIDY }] });
	await desk.dictate(SENTENCE);
	await until(async () => (await lastRow())?.text === TIDY, "tidied text");

	// Read before the restart. If there were no process, the 0 would make the check below address
	// the test's own process group, which exists, and the test would fail.
	const last = engine.notes().at(-1)?.pid ?? 0;
	await desk.restart();
	// Signal 0 sends nothing and only asks whether the process exists; ESRCH says that it doesn't.
	expect(() => process.kill(last, 0)).toThrow("ESRCH"); // no server outlives the application
});
