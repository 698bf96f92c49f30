import { execFileSync } from "node:child_process";
import { readFileSync, utimesSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { SidecarPidFile } from "#helpers/app/processes/sidecars.ts";
import { DownloadRegistry } from "#helpers/catalogue/downloadRegistry.ts";
import { startSpeechServer } from "#testing/speechServer.ts";
import { installStandInWhisper, type StandInWhisper, speak } from "#testing/standInWhisper.ts";
import { settle } from "#utils/lib/settle.ts";
import { pcm16ToWav } from "#utils/speech/wav.ts";
import { sanitizeWhisperVadConfig } from "#utils/speech/whisperVad.ts";
import { FFmpegUtils } from "./ffmpegUtils.ts";
import { WhisperManager } from "./whisperManager.ts";

const SENTENCE = "we need to buy new chairs for the office";
const silentLog = { trace: () => {}, debug: () => {}, info: () => {}, warn: () => {}, error: () => {} };
const vad = { vadEnabled: true, vadConfig: sanitizeWhisperVadConfig() };

let engine: StandInWhisper;
let manager: WhisperManager;
beforeEach(() => {
	engine = installStandInWhisper();
	manager = createManager();
});
// The manager goes first, so that no server is running any more when the engine's files are
// removed.
afterEach(async () => {
	await manager.dispose();
	engine.remove();
});

/**
 * The defaults are read at each call, so an engine has to be installed before. Passing undefined
 * for the first keeps its data path while the folder of models changes.
 */
const createManager = (dataPath = engine.app.dataPath, modelsDir = engine.modelsDir) =>
	new WhisperManager({
		app: engine.app,
		modelsDir,
		ffmpeg: new FFmpegUtils(engine.app, silentLog),
		pidFile: new SidecarPidFile(dataPath),
		downloadRegistry: new DownloadRegistry(() => {}),
		log: silentLog,
	});

/** A soft tone of a length by which the engine recognises it. */
const tone = (seconds: number) =>
	pcm16ToWav(
		new Uint8Array(Int16Array.from({ length: seconds * 16_000 }, (_, at) => 3000 * Math.sin(at / 5)).buffer),
	);
const isAlive = (pid: number) => {
	try {
		// Signal 0 isn't delivered, it just asks whether the process exists; where it doesn't,
		// `kill` throws.
		return process.kill(pid, 0);
	} catch {
		return false;
	}
};

test("a dictation uses the server that was started for it", async () => {
	const startup = { localTranscriptionProvider: "whisper", whisperModel: "base", ...vad };
	await manager.initializeAtStartup(startup);
	const result = await manager.transcribeLocalWhisper(speak(SENTENCE), { ...vad, wantSegments: true });
	expect(result).toMatchObject({ success: true, text: SENTENCE });
	expect(result.segments?.[0]?.end).toBeGreaterThan(1.5);
	const [started, ...others] = engine.starts();
	// One start in all: the dictation found the server from startup and began no other.
	expect(others).toEqual([]);
	expect(manager.getServerStatus()).toMatchObject({ running: true, modelName: "base" });

	// The threshold is an argument of the server's start, so a change of it can't reach one that
	// runs. A second start is expected, and the end of the first.
	const changed = { ...vad, vadConfig: { ...vad.vadConfig, threshold: 0.95 } };
	await manager.transcribeLocalWhisper(speak(SENTENCE), changed);
	expect(engine.starts()[1]?.start?.join(" ")).toContain("--vad-threshold 0.95");
	// Process 0 means the own group, which is alive, so a missing first start would fail here and
	// not pass unseen.
	expect(isAlive(started?.pid ?? 0)).toBe(false);
});

test.each(["turbo", "another-computers"])("until the model %s is here, another one hears", async (model) => {
	expect(await manager.transcribeLocalWhisper(speak(SENTENCE), { model })).toMatchObject({ text: SENTENCE });
});

test("a phone's recording, whose index stands at its end", async () => {
	const folder = engine.modelsDir;
	writeFileSync(join(folder, "voice.wav"), speak(SENTENCE));
	// Silence fills the clip up to 30 seconds. ffmpeg writes the index of such a file behind the
	// sound unless told otherwise, so a reader that can't go back would meet it too late.
	const args = ["-v", "error", "-i", join(folder, "voice.wav"), "-af", "apad=whole_dur=30", "-c:a", "aac"];
	execFileSync("ffmpeg", [...args, join(folder, "voice.m4a")]);
	const result = await manager.transcribeLocalWhisper(readFileSync(join(folder, "voice.m4a")));
	expect(result).toEqual({ success: true, text: SENTENCE });
});

test("a server that is killed while it decodes loses nothing", async () => {
	engine.script({ answers: [{ seconds: 2, hangs: true }] });
	// Not awaited: the server has to be killed while this request is still open.
	const result = manager.transcribeLocalWhisper(tone(2));
	await vi.waitFor(() => expect(engine.requests()).toHaveLength(1));
	// Scripted before the kill, since the repetition may follow at once and would otherwise hang
	// as well.
	engine.script({ answers: [{ seconds: 2, text: "hello" }] });
	process.kill(engine.requests()[0]?.pid ?? 0, "SIGKILL");
	expect(await result).toEqual({ success: true, text: "hello" });
	// The clip was sent twice, to two servers: the one that was killed and its successor.
	expect(engine.requests()).toHaveLength(2);
	expect(engine.starts()).toHaveLength(2);
});

// The last number counts the requests. A crash is worth a second try with a new server, while any
// answer, however bad, is final after one.
test.each([
	[
		"it crashes, and again when it is asked once more",
		vad,
		{ crashes: true },
		/socket hang up|ECONNRESET/,
		2,
	],
	["decoding fails", {}, { status: 500 }, /returned status 500: .*failed to process audio/, 1],
	["unreadable audio", {}, { status: 400 }, /returned status 400/, 1],
	[
		"the same, said by older ones",
		{},
		{ body: '{"error":"failed to read audio"}' },
		/returned status 200/,
		1,
	],
	["nonsense", {}, { body: "<html>" }, /Failed to parse whisper-server response/, 1],
	["no record", {}, { body: "7" }, /Unexpected Whisper output type: number/, 1],
])("the server fails: %s", async (_case, options, answer, expected, requests) => {
	engine.script({ answers: [{ seconds: 2, ...answer }] });
	// Settled, so that a thrown failure becomes a value whose words can be searched like those of
	// an answered one.
	const result = await settle(manager.transcribeLocalWhisper(tone(2), options));
	expect(JSON.stringify(result)).toMatch(expected);
	expect(engine.requests()).toHaveLength(requests);
});

test("a stop by the application is no silence: the clip is tried again", async () => {
	engine.script({ answers: [{ seconds: 2, hangs: true }] });
	const result = manager.transcribeLocalWhisper(tone(2), vad);
	// The stop has to meet a request that is under way, so it waits until the engine has noted it.
	await vi.waitFor(() => expect(engine.requests()).toHaveLength(1));
	engine.script({ answers: [{ seconds: 2, text: "hello" }] });
	await manager.stopServer();
	expect(await result).toEqual({ success: true, text: "hello" });
});

test("a silent clip never reaches the server while it looks for voices", async () => {
	// 64,000 bytes are 32,000 samples of 16 bits, two seconds at 16 kHz.
	const silence = pcm16ToWav(new Uint8Array(64_000));
	expect(await manager.transcribeLocalWhisper(silence, vad)).toEqual({
		success: false,
		message: "No audio detected",
	});
	expect(engine.requests()).toEqual([]);
	engine.script({ answers: [{ seconds: 2, text: "hum" }] });
	// The same silence without looking for voices does reach the engine, whose answer is then
	// taken as it is.
	expect(await manager.transcribeLocalWhisper(silence)).toEqual({ success: true, text: "hum" });
});

test("a cancelled request leaves the server to the next one", async () => {
	const controller = new AbortController();
	engine.script({ answers: [{ seconds: 2, hangs: true }] });
	const cancelled = settle(manager.transcribeLocalWhisper(tone(2), { signal: controller.signal }));
	// An abort before this would test a request that was never sent.
	await vi.waitFor(() => expect(engine.requests()).toHaveLength(1));
	controller.abort();
	expect(await cancelled).toEqual({ success: false, error: "Transcription cancelled" });
	engine.script({ answers: [{ seconds: 2, text: "next" }] });
	expect(await manager.transcribeLocalWhisper(tone(2))).toEqual({ success: true, text: "next" });
	// Still the first server: cancelling gave up the request and not the process, although the
	// engine was hanging on it.
	expect(engine.starts()).toHaveLength(1);
});

test("a long recording goes to the server in pieces", async () => {
	const progress = vi.fn<(done: number, total: number) => void>();
	// A second of 16-bit mono sound at 16 kHz has 32,000 bytes, so this is 220 seconds, enough to
	// be cut in two.
	const recording = pcm16ToWav(new Uint8Array(32_000 * 220));
	expect(await manager.transcribeLocalWhisper(recording, { onProgress: progress })).toMatchObject({
		success: false,
	});
	expect(progress.mock.calls).toEqual([
		[1, 2],
		[2, 2],
	]);
	const lengths = engine.requests().map(({ seconds }) => seconds ?? 0);
	// The pieces add up to the whole: none overlap and nothing between them is left out.
	expect(lengths.reduce((sum, seconds) => sum + seconds)).toBeCloseTo(220);
});

test("a piece on which the engine crashes costs its own words, and two in a row all that follows", async () => {
	// Nine minutes, which make four pieces: one up to the gap and three behind it.
	const recording = tone(540);
	// The 44 bytes are the header of the WAV file. The gap lasts from 120 to 120.4 seconds, and
	// the cut falls inside it, which gives the first piece the length of 120.1 seconds scripted
	// below.
	recording.fill(0, 120 * 32_000 + 44, 120.4 * 32_000 + 44); // where it will be cut
	// The entry without a length answers all other pieces. Only the first one crashes, and a mark
	// stands in its place while the three behind it are heard.
	engine.script({ answers: [{ seconds: 120.1, crashes: true }, { text: "more" }] });
	expect(await manager.transcribeLocalWhisper(recording, vad)).toMatchObject({
		text: "[audio not transcribed] more more more",
	});
	// Now the first piece is heard and the others crash. After the second failure in a row the
	// rest is given up, and a single mark stands for all of it.
	engine.script({ answers: [{ seconds: 120.1, text: "the beginning" }, { crashes: true }] });
	expect(await manager.transcribeLocalWhisper(recording, vad)).toEqual({
		success: true,
		text: "the beginning [audio not transcribed]",
		incomplete: true,
	});
	// First recording: two tries for the crashing piece and one for each of the other three.
	// Second: one for the beginning and two for each of two crashing pieces. The fourth piece
	// isn't sent any more, which makes ten in all.
	expect(engine.requests()).toHaveLength(2 + 3 + 1 + 2 * 2);
	engine.script({ answers: [{ crashes: true }] });
	// Where not one piece was heard, there is no text to keep, and the failure itself is thrown.
	await expect(manager.transcribeLocalWhisper(recording, vad)).rejects.toThrow(/socket hang up|ECONNRESET/);
});

test("an engine that was built anew takes over at the next dictation", async () => {
	await manager.startServer("base");
	await manager.startServer("base");
	expect(engine.starts()).toHaveLength(1);
	// Another time of change on the program file is all that tells a new build from the old one
	// here.
	utimesSync(manager.serverManager.getServerBinaryPath()!, 0, 0);
	await manager.startServer("base");
	// The starts are in order, so the former server is the one that has ended.
	expect(engine.starts().map(({ pid }) => isAlive(pid))).toEqual([false, true]);
});

test("without a working graphics driver the processor takes over", async () => {
	await manager.initializeAtStartup({ useCuda: true });
	// The wish is kept although no such build is installed yet; the next start is what puts it to
	// the test.
	expect(manager.serverManager.useCuda).toBe(true); // nothing was started yet
	engine.installCuda({ dies: { code: 1, errors: "no CUDA device" } });
	const onFallback = vi.fn<() => void>();
	manager.serverManager.on("cuda-fallback", onFallback);
	// The caller sees a start that succeeded. That the graphics card wasn't used is told by the
	// event alone.
	expect(await manager.startServer("base")).toMatchObject({ success: true });
	expect(onFallback).toHaveBeenCalledOnce();
	expect(manager.getServerStatus().running).toBe(true);
});

test("quitting ends a server that is still starting, and nothing starts another", async () => {
	engine.installCuda({ neverReady: true });
	manager.serverManager.useCuda = true;
	const start = manager.startServer("base");
	// Waits for the process to exist, so that there is something to end while the start is still
	// pending.
	await vi.waitFor(() => expect(engine.starts()).toHaveLength(1));
	await manager.dispose();
	// The pending start is answered and not left open, and it doesn't reject.
	expect(await start).toEqual({ success: false, reason: "whisper-server is not running" });
	// After disposal a dictation is refused, and the count of starts below shows that it didn't
	// bring up a server.
	await expect(manager.transcribeLocalWhisper(tone(2))).rejects.toThrow("whisper-server is not running");
	expect(engine.starts().filter(({ pid }) => isAlive(pid))).toEqual([]);
	expect(engine.starts()).toHaveLength(1);
});

test("a server on another machine is asked until the next local start", async () => {
	const other = await startSpeechServer(() => ({ body: { text: SENTENCE } }));
	expect(await manager.transcribeViaLan(tone(2), other.url)).toEqual({ success: true, text: SENTENCE });
	expect(manager.getServerStatus()).toMatchObject({ isRemote: true, running: true });
	// A local start ends the remote state, without a separate call to leave the other machine.
	await manager.startServer("base");
	expect(manager.getServerStatus()).toMatchObject({ isRemote: false, modelName: "base" });
	other.end();
	const nowhere = "http://127.0.0.1:9"; // the other's port may have a new server
	await expect(manager.transcribeViaLan(speak(SENTENCE), nowhere)).rejects.toThrow(
		"Remote whisper-server unreachable",
	);
});

test.each([
	["no model", "tiny", 'Whisper model "tiny" not downloaded. Please download it from Settings.'],
	["a name that isn't in the catalogue", "../x", "Invalid model name: ../x. Valid models: tiny, base"],
])("refused at once: %s", async (_case, model, message) => {
	// A folder without any model, so there is no other one to step in, unlike in the test where a
	// missing model is replaced.
	const empty = createManager(undefined, join(engine.modelsDir, "empty"));
	await expect(empty.transcribeLocalWhisper(tone(2), { model })).rejects.toThrow(message);
	// Asked of the manager that does have models, so it is the empty sound that is refused.
	await expect(manager.transcribeLocalWhisper(new Uint8Array())).rejects.toThrow("Audio buffer is empty");
	// The refusals come before the engine is started, so a mistake in the request costs no loading
	// of a model.
	expect(engine.starts()).toEqual([]);
});
