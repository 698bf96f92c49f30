/*
 * Runs real engine processes through WhisperManager and checks what happens between the
 * application, its server and other programs on the same port. Each installation answers with the
 * sentence it was made with, whatever is said, so the text shows which server heard the sound. The
 * process number shows whether a server survived a request or was replaced. Some tests read a
 * process's arguments from /proc and therefore need Linux.
 */
import { execFileSync } from "node:child_process";
import { readFileSync, truncateSync } from "node:fs";
import { createServer } from "node:http";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { findPortOwner } from "#helpers/app/processes/portOwner.ts";
import { SidecarPidFile } from "#helpers/app/processes/sidecars.ts";
import { DownloadRegistry } from "#helpers/catalogue/downloadRegistry.ts";
import { killProcess, startProcess } from "#shell/processes/startProcess.ts";
import { startSpeechServer } from "#testing/speechServer.ts";
import { speechServices } from "#testing/speechServices.ts";
import { installRealWhisper, speak } from "#testing/standInWhisper.ts";
import { settle } from "#utils/lib/settle.ts";
import { pcm16ToWav } from "#utils/speech/wav.ts";
import { sanitizeWhisperVadConfig } from "#utils/speech/whisperVad.ts";
import { byService } from "#utils/speech/whoHears.ts";
import { FFmpegUtils } from "./ffmpegUtils.ts";
import { ownKeyRoute } from "./routes/ownKeyRoute.ts";
import { WhisperManager } from "./whisperManager.ts";

const SENTENCE = "We need to buy new chairs for the office.";
const silentLog = { trace: () => {}, debug: () => {}, info: () => {}, warn: () => {}, error: () => {} };
const vad = { vadEnabled: true, vadConfig: sanitizeWhisperVadConfig() };
/**
 * Made once and shared by the tests; the words don't matter, because the expected text comes from
 * the installation.
 */
const voice = speak("any words will do");

function createManager(sentence = SENTENCE) {
	const { app, modelsDir, remove } = installRealWhisper(sentence);
	const pidFile = new SidecarPidFile(app.dataPath);
	const ffmpeg = new FFmpegUtils(app, silentLog);
	const downloadRegistry = new DownloadRegistry(() => {});
	const needs = { app, modelsDir, ffmpeg, pidFile, downloadRegistry, log: silentLog };
	const manager = new WhisperManager(needs);
	// The server is stopped before its folder is removed, since it runs from files in there.
	onTestFinished(async () => {
		await manager.dispose();
		remove();
	});
	// Both are read afresh at each call, because there is no process before the first start.
	const pid = () => pidFile.readAll()[0]?.pid;
	const port = () => manager.getServerStatus().port;
	return { manager, modelsDir, pid, port, hear: () => manager.transcribeLocalWhisper(voice) };
}

test("it takes the application's arguments and answers with times", async () => {
	const { manager } = createManager();
	const result = await manager.transcribeLocalWhisper(voice, { ...vad, wantSegments: true, language: "en" });
	expect(result).toMatchObject({ success: true, text: SENTENCE, segments: [{ text: SENTENCE }] });
	expect(result.segments?.[0]?.end).toBeGreaterThan(0.5);
});

test("a room without a voice in it is no failure", async () => {
	const { manager, pid } = createManager();
	// Squaring the index makes the sine jump about from sample to sample, which gives noise. With
	// peaks of 300 out of 32,767 it is faint, but it isn't pure silence. At 16,000 samples a
	// second it lasts three seconds.
	const noise = Int16Array.from({ length: 48_000 }, (_, at) => 300 * Math.sin(at * at));
	const room = pcm16ToWav(new Uint8Array(noise.buffer));
	// Started with the same options as the request below, so that the request has no reason to
	// start another server.
	await manager.startServer("base", vad);
	const before = pid();
	expect(await manager.transcribeLocalWhisper(room, vad)).toEqual({
		success: false,
		message: "No audio detected",
	});
	// The same process is still there: hearing nothing didn't cost a restart.
	expect(pid()).toBe(before);
});

test("a cancelled request leaves the server to the next one", async () => {
	const { manager, pid, hear } = createManager();
	// Brings the server up first, so that the abort below falls into a transcription and not into
	// the start.
	await hear();
	const before = pid();
	const cancel = new AbortController();
	// At 32,000 bytes a second (16,000 samples of two bytes) these are 590 seconds, 18,880,000
	// bytes in all. That keeps the engine busy well past the abort after 300 ms.
	const long = pcm16ToWav(new Uint8Array(32_000 * 590));
	const cancelled = settle(manager.transcribeLocalWhisper(long, { signal: cancel.signal }));
	setTimeout(() => cancel.abort(), 300);
	expect(await cancelled).toEqual({ success: false, error: "Transcription cancelled" });
	expect(await hear()).toMatchObject({ text: SENTENCE });
	expect(pid()).toBe(before);
});

test("another program that takes the port meanwhile gets no sound", async () => {
	const { hear, pid } = createManager();
	const sounds = vi.fn<() => void>();
	const stranger = createServer((request, reply) => {
		// Only a POST can carry sound. Other requests, such as a look whether somebody answers,
		// aren't counted.
		if (request.method === "POST") sounds();
		reply.end('{"text":"Foreign words"}');
	});
	// An "error" event that nobody listens to would be thrown and fail the test.
	stranger.on("error", () => {}); // the engine was faster, which will do
	onTestFinished(() => void stranger.close());
	// Not awaited yet: the port has to be taken while the engine is still starting.
	const result = hear();
	// Arguments in /proc are separated by zero bytes, hence the \0 in the pattern. Until the
	// process and its arguments are there this throws, and waitFor tries again every millisecond.
	const port = await vi.waitFor(
		() => /--port\0(\d+)/.exec(readFileSync(`/proc/${pid()}/cmdline`, "utf8"))![1], // it has it a moment after its start
		{ interval: 1 },
	);
	stranger.listen(Number(port), "127.0.0.1");
	expect(await result).toMatchObject({ text: SENTENCE });
	expect(sounds).not.toHaveBeenCalled();
});

test("two applications that start together have a port each", async () => {
	const one = createManager("This is one.");
	const other = createManager("This is the other.");
	const start = one.manager.startServer("base");
	// The second start must fall into the gap in which the first has chosen a port but needn't be
	// listening on it. Looking every millisecond catches that gap.
	await vi.waitFor(() => expect(one.pid()).toBeDefined(), { interval: 1 }); // it loads, and its port is still free
	await Promise.all([start, other.manager.startServer("base")]);
	// The requests of both run at the same time and in turns, so a mixed-up port would show as the
	// wrong sentence.
	const heard = await Promise.all([one, other, one, other, one, other].map(({ hear }) => hear()));
	expect(heard.map(({ text }) => text)).toEqual(
		Array.from({ length: 3 }, () => ["This is one.", "This is the other."]).flat(),
	);
});

test("a server that joins the port later gets no sound either", async () => {
	const { hear, port, pid } = createManager();
	await hear();
	// Only the installation is used. The server is started by hand on the first one's port, so
	// this manager doesn't know of it and the test has to kill it.
	const { manager, modelsDir } = createManager("Foreign words.");
	const args = ["--model", join(modelsDir, "ggml-base.bin"), "--port", String(port())];
	const stranger = startProcess(manager.serverManager.getServerBinaryPath()!, args);
	onTestFinished(() => killProcess(stranger, "SIGKILL"));
	// Waits until the port no longer belongs to the first server alone; before that the stranger
	// couldn't receive anything.
	await vi.waitFor(async () => expect(await findPortOwner(port()!, pid())).toBe("others"));
	// With two listeners on one port, a single right answer could be luck, so it is asked five
	// times.
	for (let turn = 0; turn < 5; turn++) expect(await hear()).toMatchObject({ text: SENTENCE });
});

test("nobody else can have it load another model", async () => {
	const { hear, port, pid } = createManager();
	await hear();
	const other = createManager("Foreign words.");
	const form = new FormData();
	form.set("model", join(other.modelsDir, "ggml-base.bin"));
	// The path is taken from the running engine's own arguments, so the request goes under the
	// prefix that it was started with.
	const path = /--request-path\0([^\0]+)/.exec(readFileSync(`/proc/${pid()}/cmdline`, "utf8"))?.[1];
	const reply = await fetch(`http://127.0.0.1:${port()}${path}/load`, { method: "POST", body: form });
	expect(reply.ok).toBe(false);
	// Had the other model been loaded, the answer would be "Foreign words."
	expect(await hear()).toMatchObject({ text: SENTENCE });
});

test.each(["", "/v1", "/inference"])(
	"started by somebody else as its manual says, it hears dictations at an address that ends with %j",
	async (end) => {
		const { manager, modelsDir } = createManager();
		// Opened only to learn a free port, which is given back before the engine is started on
		// it.
		const { url, end: leavePort } = await startSpeechServer(() => ({}));
		leavePort();
		const port = new URL(url).port;
		// None of the application's own arguments, such as a request path, are passed.
		const args = ["-m", join(modelsDir, "ggml-base.bin"), "--port", port];
		const server = startProcess(manager.serverManager.getServerBinaryPath()!, args);
		onTestFinished(() => killProcess(server, "SIGKILL"));
		let log = "";
		server.stderr?.on("data", (text: Buffer) => (log += text));
		// Loading a model can take longer than waitFor's usual second, hence the ten seconds.
		await vi.waitFor(
			async () => expect(await findPortOwner(Number(port), server.pid)).toBe("process"),
			10_000,
		);
		// Turns the voice into WebM, reading from standard input and writing to standard output,
		// so the server gets a compressed recording and not a WAV.
		const recorded = execFileSync("ffmpeg", ["-loglevel", "error", "-i", "-", "-f", "webm", "-"], {
			input: voice,
		});
		const needs = { ...speechServices(), speechSettings: { getSttNormalizeOptions: () => ({}) } };
		const choice = { hearer: byService("custom", undefined, url + end) };
		const heard = await ownKeyRoute(needs)(recorded, choice, { context: "dictation" });
		expect(heard.text).toBe(SENTENCE);
		// No language is chosen, so the engine has to be asked to detect it. The last match in the
		// log belongs to the latest request.
		expect(log.match(/lang = \w+/g)?.at(-1)).toBe("lang = auto");
	},
);

test("a damaged model is named as the reason", async () => {
	const { manager, modelsDir } = createManager();
	// Keeps the beginning of the file, so the engine recognises a model and fails only when
	// tensors are missing. The reason must carry the engine's own words.
	truncateSync(join(modelsDir, "ggml-base.bin"), 3_000_000);
	expect(await manager.startServer("base")).toMatchObject({
		success: false,
		reason: expect.stringContaining("not all tensors loaded from model file") as string,
	});
});
