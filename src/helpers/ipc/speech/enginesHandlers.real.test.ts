import { execFileSync } from "node:child_process";
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import { SidecarPidFile } from "#helpers/app/processes/sidecars.ts";
import { FFmpegUtils } from "#helpers/speech/ffmpegUtils.ts";
import { ParakeetManager } from "#helpers/speech/parakeetManager.ts";
import { ReadinessWatch } from "#helpers/speech/readinessWatch.ts";
import { createRecognise } from "#helpers/speech/recognise.ts";
import { SpeechSettings } from "#helpers/speech/speechSettings.ts";
import { WhisperManager } from "#helpers/speech/whisperManager.ts";
import { fakeShell } from "#testing/fakeShell.ts";
import { openTestStore } from "#testing/openTestStore.ts";
import { installStandInWhisper, speak } from "#testing/standInWhisper.ts";
import { pcm16ToWav } from "#utils/speech/wav.ts";
import { enginesHandlers } from "./enginesHandlers.ts";
import { speechSettingsHandlers } from "./speechSettingsHandlers.ts";

const SENTENCE = "the weather is very nice today";

function setUp() {
	const engine = installStandInWhisper();
	const log = { trace() {}, debug() {}, info() {}, warn() {}, error() {} };
	const { app } = engine;
	const ffmpeg = new FFmpegUtils(app, log);
	const whisperManager = new WhisperManager({
		app,
		modelsDir: engine.modelsDir,
		ffmpeg,
		pidFile: new SidecarPidFile(engine.app.dataPath),
		log,
	});
	onTestFinished(async () => {
		await whisperManager.dispose();
		engine.remove();
	});
	const { store } = openTestStore();
	const speechSettings = new SpeechSettings(store);
	const shell = fakeShell();
	const { page } = shell.windows.create({ width: 1, height: 1 });
	const speechReadiness = new ReadinessWatch({
		app,
		ffmpeg,
		whisperManager,
		speechSettings,
		broadcastToWindows: () => {},
		env: {},
	});
	const parakeetManager = new ParakeetManager(app);
	const engines = { whisperManager, speechSettings, speechReadiness, parakeetManager };
	const hub = {
		...engines,
		recognise: createRecognise(engines),
		dialogs: shell.dialogs,
		environmentManager: { syncStartupEnv: () => {} },
	};
	return { engine, store, page, handlers: { ...enginesHandlers(hub), ...speechSettingsHandlers(hub) } };
}

test("a changed setting counts from the next dictation and for the next start", async () => {
	const { engine, store, page, handlers } = setUp();
	const dictate = () => handlers.transcribeLocalWhisper.fromPage(page, speak(SENTENCE), undefined);
	expect(await dictate()).toMatchObject({ success: true, text: SENTENCE });
	const { config: before } = handlers.getWhisperVadConfig();
	expect(handlers.setWhisperVadConfig({ threshold: 2 })).toEqual({
		success: true,
		config: { ...before, threshold: 0.95 },
	});
	await dictate();
	expect(engine.starts().map(({ start }) => start?.[start.indexOf("--vad-threshold") + 1])).toEqual([
		"0.5",
		"0.95",
	]);
	expect(new SpeechSettings(store).getWhisperVadSettings().threshold).toBe(0.95);
});

test("the window that asked hears of silence", async () => {
	const { page, handlers } = setUp();
	const silence = pcm16ToWav(new Uint8Array(64_000));
	const answer = await handlers.transcribeLocalWhisper.fromPage(page, silence, undefined);
	expect(answer).toEqual({ success: false, message: "No audio detected" });
	expect(page.sent).toEqual([["no-audio-detected"]]);
});

test("a file is transcribed; one that isn't there is an answer", async () => {
	const { engine, handlers } = setUp();
	vi.spyOn(debugLogger, "error").mockReturnValue();
	const file = join(engine.modelsDir, "voice.mp3");
	writeFileSync(`${file}.wav`, speak(SENTENCE));
	execFileSync("ffmpeg", ["-v", "error", "-i", `${file}.wav`, file]);
	expect(await handlers.transcribeAudioFile(file, { provider: "whisper" })).toMatchObject({ text: SENTENCE });
	expect(await handlers.transcribeAudioFile(`${file}.gone`, undefined)).toMatchObject({ success: false });
	expect(await handlers.transcribeAudioFile(file, { provider: "nvidia" })).toMatchObject({ success: false });
});

test("what is missing is named", async () => {
	const { engine, page, handlers } = setUp();
	const ask = (model: string) => handlers.transcribeLocalWhisper.fromPage(page, speak("hello"), { model });
	const file = join(engine.modelsDir, "ggml-tiny.bin");
	const message = `The speech model is missing. Put it here: ${file}`;
	expect(await ask("tiny")).toMatchObject({ error: "model_not_found", message });
	expect(await handlers.getSpeechReadiness()).toEqual({ state: "ready" }); // for the chosen one
	expect(await handlers.downloadWhisperModel("tiny")).toMatchObject({
		success: false,
		error: expect.stringContaining(file) as string,
	});
	expect(await handlers.transcribeLocalParakeet.fromPage(page, speak("hello"), undefined)).toMatchObject({
		error: "parakeet_not_found",
	});
});
