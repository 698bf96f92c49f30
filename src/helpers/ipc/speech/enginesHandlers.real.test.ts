import { execFileSync } from "node:child_process";
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import { SidecarPidFile } from "#helpers/app/processes/sidecars.ts";
import { DownloadRegistry } from "#helpers/catalogue/downloadRegistry.ts";
import { FFmpegUtils } from "#helpers/speech/ffmpegUtils.ts";
import { ParakeetManager } from "#helpers/speech/parakeetManager.ts";
import { ReadinessWatch } from "#helpers/speech/readinessWatch.ts";
import { createRecognise } from "#helpers/speech/recognise.ts";
import { SpeechSettings } from "#helpers/speech/speechSettings.ts";
import { WhisperManager } from "#helpers/speech/whisperManager.ts";
import { builtInCatalogue } from "#models/builtInCatalogue.ts";
import { fakeShell } from "#testing/fakeShell.ts";
import { startFileServer } from "#testing/fileServer.ts";
import { openTestStore } from "#testing/openTestStore.ts";
import { speechServices } from "#testing/speechServices.ts";
import { installStandInWhisper, speak } from "#testing/standInWhisper.ts";
import type { WhisperDownloadProgressData } from "#types/downloads.ts";
import { pcm16ToWav } from "#utils/speech/wav.ts";
import { enginesHandlers } from "./enginesHandlers.ts";
import { speechSettingsHandlers } from "./speechSettingsHandlers.ts";

const SENTENCE = "the weather is very nice today";

function setUp() {
	const engine = installStandInWhisper();
	// A copy, because one test gives a model another address and size, and the built-in catalogue
	// is shared by everything in the process.
	const whisperModels = structuredClone(builtInCatalogue.whisperModels);
	const log = { trace() {}, debug() {}, info() {}, warn() {}, error() {} };
	const { app } = engine;
	const ffmpeg = new FFmpegUtils(app, log);
	const shared = {
		app,
		ffmpeg,
		pidFile: new SidecarPidFile(app.dataPath),
		downloadRegistry: new DownloadRegistry(() => {}),
		log,
	};
	const whisperManager = new WhisperManager({
		...shared,
		modelsDir: engine.modelsDir,
		// Hands out the same copy that `setUp` returns, so a test that changes an entry there
		// changes what the manager downloads.
		getWhisperModels: () => whisperModels,
	});
	const parakeetManager = new ParakeetManager({
		...shared,
		modelsDir: join(engine.modelsDir, "parakeet"),
		getParakeetModels: () => builtInCatalogue.parakeetModels,
	});
	// Stops the server process before the folder it works in is removed.
	onTestFinished(async () => {
		await whisperManager.dispose();
		engine.remove();
	});
	const { store } = openTestStore();
	const speechSettings = new SpeechSettings(store);
	const shell = fakeShell();
	const { page } = shell.windows.create({ width: 1, height: 1 });
	// The `modelManager` here says yes to everything, so anything reported as missing comes from
	// the speech engines.
	const speechReadiness = new ReadinessWatch({
		app,
		ffmpeg,
		whisperManager,
		parakeetManager,
		speechSettings,
		databaseManager: store,
		modelManager: { isModelDownloaded: async () => true, prewarmServer: async () => true },
		downloadRegistry: shared.downloadRegistry,
		broadcastToWindows: () => {},
		env: {},
	});
	const engines = { whisperManager, speechSettings, speechReadiness, parakeetManager };
	const hub = {
		...engines,
		ffmpeg,
		recognise: createRecognise({ ...engines, ...speechServices() }),
		dialogs: shell.dialogs,
		environmentManager: { syncStartupEnv: () => {} },
	};
	return {
		engine,
		store,
		page,
		whisperModels,
		handlers: { ...enginesHandlers(hub), ...speechSettingsHandlers(hub) },
	};
}

test("a changed setting counts from the next dictation and for the next start", async () => {
	const { engine, store, page, handlers } = setUp();
	const dictate = () => handlers.transcribeLocalWhisper.fromPage(page, speak(SENTENCE), undefined);
	expect(await dictate()).toMatchObject({ success: true, text: SENTENCE });
	const { config: before } = handlers.getWhisperVadConfig();
	// 2 is beyond the range and is cut to 0.95 rather than refused. The other settings keep their
	// values.
	expect(handlers.setWhisperVadConfig({ threshold: 2 })).toEqual({
		success: true,
		config: { ...before, threshold: 0.95 },
	});
	await dictate();
	// Takes the argument after `--vad-threshold` from each start. Exactly two starts show that the
	// engine was started anew for the second dictation, as a running one keeps the arguments it
	// began with.
	expect(engine.starts().map(({ start }) => start?.[start.indexOf("--vad-threshold") + 1])).toEqual([
		"0.5",
		"0.95",
	]);
	// A new `SpeechSettings` over the same store has nothing in memory, so the value must have
	// been written down.
	expect(new SpeechSettings(store).getWhisperVadSettings().threshold).toBe(0.95);
});

test("a cancelled dictation lets the next one in, also when the engine hangs over it", async () => {
	const { engine, page, handlers } = setUp();
	const dictate = () => handlers.transcribeLocalWhisper.fromPage(page, speak(SENTENCE), undefined);
	engine.script({ answers: [{ hangs: true }] });
	// Both outcomes are turned into words at once. A rejection that nobody handles yet could
	// otherwise fail the run while the test waits below.
	const first = Promise.resolve(dictate()).then(
		() => "answered",
		() => "cancelled",
	);
	// Waits until the engine has the request. Cancelling earlier would stop the dictation before
	// it reached the engine, and the hanging would go untested.
	await vi.waitFor(() => expect(engine.requests()).toHaveLength(1));
	// From here on the engine answers as usual; the request it already holds still hangs.
	engine.script({});
	void handlers.cancelLocalTranscription.fromPage(page);
	expect(await first).toBe("cancelled");
	expect(await dictate()).toMatchObject({ text: SENTENCE });
});

test("the window that asked hears of silence", async () => {
	const { page, handlers } = setUp();
	// 64,000 zero bytes are 32,000 samples of 16 bits: a valid recording with no sound in it.
	const silence = pcm16ToWav(new Uint8Array(64_000));
	const answer = await handlers.transcribeLocalWhisper.fromPage(page, silence, undefined);
	expect(answer).toEqual({ success: false, message: "No audio detected" });
	// The event goes to the page that asked, carries no data and is sent once.
	expect(page.sent).toEqual([["no-audio-detected"]]);
});

test("a file is transcribed; one that isn't there is an answer", async () => {
	const { engine, handlers } = setUp();
	vi.spyOn(debugLogger, "error").mockReturnValue();
	const file = join(engine.modelsDir, "voice.mp3");
	writeFileSync(`${file}.wav`, speak(SENTENCE));
	// Encoded as MP3, so the handler has to convert the file before whisper can hear it.
	execFileSync("ffmpeg", ["-v", "error", "-i", `${file}.wav`, file]);
	expect(await handlers.transcribeAudioFile(file, { provider: "whisper" })).toMatchObject({ text: SENTENCE });
	expect(await handlers.transcribeAudioFile(`${file}.gone`, undefined)).toMatchObject({ success: false });
	expect(await handlers.transcribeAudioFile(file, { provider: "nvidia" })).toMatchObject({ success: false });
	// The same path now exists but holds no audio. Unlike the file that is gone, this one fails in
	// the conversion and gets that message.
	writeFileSync(file, "no sound");
	const error = "Audio conversion failed. The recording may be corrupted.";
	expect(await handlers.transcribeAudioFile(file, undefined)).toMatchObject({ success: false, error });
});

test("what is missing is named", async () => {
	const { engine, page, handlers } = setUp();
	const ask = (model: string) => handlers.transcribeLocalWhisper.fromPage(page, speak("hello"), { model });
	const file = join(engine.modelsDir, "ggml-tiny.bin");
	// Asked before the deletion too, so that the missing model further down is known to come from
	// it.
	expect(await handlers.getSpeechReadiness()).toEqual({ state: "ready" });
	await handlers.deleteAllWhisperModels();
	// The message has to contain the full path, so that one can see which file was looked for.
	const missing = { error: "model_not_found", message: expect.stringContaining(file) };
	expect(await ask("tiny")).toMatchObject(missing);
	expect(await handlers.getSpeechReadiness()).toMatchObject({ what: "model" });
	expect(await handlers.transcribeLocalParakeet.fromPage(page, speak("hello"), undefined)).toMatchObject({
		error: "parakeet_not_found",
	});
});

test("a model is stopped on its way, goes on from there, serves, and is deleted", async () => {
	const { engine, page, whisperModels, handlers } = setUp();
	const body = Buffer.alloc(3_000_000, "model");
	// The server pauses between its pieces and falls silent after 2,000,000 of the 3,000,000
	// bytes, so the download can't finish before it is cancelled.
	const server = await startFileServer({ body, etag: '"v1"', silentAfter: 2_000_000, pauseMs: 20 });
	onTestFinished(() => server.close());
	// The size is replaced along with the address, as the model's real size wouldn't fit this
	// body.
	Object.assign(whisperModels.tiny!, { downloadUrl: server.address, expectedSizeBytes: body.length });
	const download = () => handlers.downloadWhisperModel.fromPage(page, "tiny");
	const told = () => page.sent.map(([, progress]) => progress as WhisperDownloadProgressData);

	const stopped = download();
	// Waits for more than 500,000 bytes, so that there is a part on the disk from which the next
	// attempt can go on.
	await vi.waitFor(() => expect(told().at(-1)?.downloaded_bytes).toBeGreaterThan(500_000));
	expect(await handlers.cancelWhisperDownload()).toEqual({ success: true, message: "Download cancelled" });
	const refusal = { error: "Download interrupted by user", code: "DOWNLOAD_FAILED" };
	expect(await stopped).toEqual({ success: false, ...refusal });
	expect(told().at(-1)).toEqual({ type: "error", model: "tiny", ...refusal });

	// The etag is the same as before, which tells the client that its part still belongs to this
	// file.
	server.replies = [{ body, etag: '"v1"' }];
	// Two requests for one model at the same time share a single download and get the same answer.
	const [one, other] = await Promise.all([download(), download()]);
	expect(one).toMatchObject({ downloaded: true, size_bytes: body.length });
	expect(other).toEqual(one);
	expect(told().at(-1)).toEqual({ type: "complete", model: "tiny", percentage: 100 });
	// Two requests in all: the stopped one from the beginning, and one with a range for the rest.
	// A second download for the other caller would show up here as a third.
	expect(server.requests.map(({ range }) => range !== undefined)).toEqual([false, true]);
	const answer = await handlers.transcribeLocalWhisper.fromPage(page, speak(SENTENCE), { model: "tiny" });
	expect(answer).toMatchObject({ text: SENTENCE });
	// The first start already names the tiny model, so the file put together from two parts is the
	// one that was loaded.
	expect(engine.starts()[0]?.start?.join(" ")).toContain("ggml-tiny.bin");
	expect(await handlers.deleteWhisperModel("tiny")).toMatchObject({ freed_bytes: body.length });
	expect(await handlers.checkModelStatus("tiny")).toMatchObject({ downloaded: false });
});
