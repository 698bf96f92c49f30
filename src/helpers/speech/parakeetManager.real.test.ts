import { execFileSync } from "node:child_process";
import { existsSync, readdirSync, readFileSync, renameSync, rmSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { SidecarPidFile } from "#helpers/app/processes/sidecars.ts";
import { DownloadRegistry } from "#helpers/catalogue/downloadRegistry.ts";
import { builtInCatalogue } from "#models/builtInCatalogue.ts";
import { startFileServer } from "#testing/fileServer.ts";
import { installStandInParakeet, writeParakeetModel } from "#testing/standInParakeet.ts";
import { installStandInWhisper, speak } from "#testing/standInWhisper.ts";
import { settle } from "#utils/lib/settle.ts";
import { pcm16ToWav } from "#utils/speech/wav.ts";
import { FFmpegUtils } from "./ffmpegUtils.ts";
import { ParakeetManager } from "./parakeetManager.ts";

const SENTENCE = "we need to buy new chairs for the office";
const MODEL = "parakeet-tdt-0.6b-v3";
const OTHER = "parakeet-unified-en-0.6b";
const log = { trace: () => {}, debug: () => {}, info: () => {}, warn: () => {}, error: () => {} };

function setUp({ models = [MODEL] } = {}) {
	const { app: shipped, modelsDir, remove } = installStandInWhisper();
	const app = { ...shipped, appPath: `${shipped.appPath} with blanks` };
	renameSync(shipped.appPath, app.appPath);
	const engine = installStandInParakeet({ app });
	for (const name of models) writeParakeetModel(join(modelsDir, name), name === OTHER ? "other" : "");
	// A copy, because the download test writes its own address and size into an entry. The manager
	// gets this same object, so such changes reach it.
	const catalogue = structuredClone(builtInCatalogue.parakeetModels);
	const manager = new ParakeetManager({
		app,
		modelsDir,
		ffmpeg: new FFmpegUtils(app, log),
		pidFile: new SidecarPidFile(app.dataPath),
		downloadRegistry: new DownloadRegistry(() => {}),
		getParakeetModels: () => catalogue,
		log,
	});
	// The manager is disposed of first, so its server is stopped before remove() runs.
	onTestFinished(async () => {
		await manager.dispose();
		remove();
	});
	return { engine, modelsDir, manager, info: catalogue[MODEL]! };
}
/** A soft tone of a length by which the engine recognises it, with pauses of a fifth of a second. */
const tone = (seconds: number, ...pausesAt: number[]) => {
	const isPause = (at: number) => pausesAt.some((pause) => at >= pause && at < pause + 0.2);
	// At 16,000 samples a second, sin(at / 5) repeats about every 31.4 samples, which is a tone of
	// roughly 509 Hz. Samples inside a pause are exactly zero.
	const sample = (_: unknown, at: number) => (isPause(at / 16_000) ? 0 : 3000 * Math.sin(at / 5));
	return pcm16ToWav(new Uint8Array(Int16Array.from({ length: seconds * 16_000 }, sample).buffer));
};

test("a dictation uses the server that was started for it", async () => {
	const { engine, manager } = setUp();
	await manager.initializeAtStartup({ localTranscriptionProvider: "nvidia", parakeetModel: MODEL });
	expect(manager.getServerStatus()).toMatchObject({ running: true, modelName: MODEL });
	expect(await manager.transcribeLocalParakeet(speak(SENTENCE))).toEqual({ success: true, text: SENTENCE });
	// The dictation found the running server by its model name, so there was no second start.
	expect(engine.starts()).toHaveLength(1);
	// 64,000 zero bytes are 32,000 samples, or two seconds. Silence is settled before the engine
	// is asked, which is why the count of requests stays at one below.
	const silence = pcm16ToWav(new Uint8Array(64_000));
	const nothing = { success: false, message: "No audio detected" };
	expect(await manager.transcribeLocalParakeet(silence)).toEqual(nothing);
	expect(engine.requests()).toHaveLength(1);
});

test("an engine that other computers could reach isn't used", async () => {
	const { engine, manager } = setUp();
	// Without this file the check at the start fails, so the transcription is rejected and no
	// server is kept.
	rmSync(engine.guard);
	await expect(manager.transcribeLocalParakeet(tone(2))).rejects.toThrow("can be reached from the network");
	expect(manager.getServerStatus().running).toBe(false);
});

test("long speech is cut in its pauses, never too short, and can be stopped between two pieces", async () => {
	const { engine, manager } = setUp();
	engine.script({
		answers: [
			{ seconds: 12.1, text: "long" },
			{ seconds: 0.1, text: "short" },
		],
	});
	// A thousandth of a second is 16 samples. They are filled up with zeros to a tenth of a
	// second, for which the script has the answer "short".
	expect(await manager.transcribeLocalParakeet(tone(0.001))).toMatchObject({ text: "short" });
	expect(engine.requests()[0]?.request).toBe("803e000000190000");
	// The pause from 12 to 12.2 seconds is cut in its middle, at 12.1, which leaves two pieces of
	// 12.1 seconds each.
	expect(await manager.transcribeLocalParakeet(tone(24.2, 12))).toMatchObject({ text: "long long" });

	const stop = new AbortController();
	// Fires after the fourth piece. The 50 ms let the fifth be sent, so that the abort meets a
	// request that hangs.
	const onProgress = (done: number) => done === 4 && setTimeout(() => stop.abort(), 50);
	engine.script({
		answers: [
			{ seconds: 10, text: "long" },
			{ seconds: 15, hangs: true },
		],
	});
	// Cuts at 10, 20, 30 and 40 seconds give four pieces of 10 seconds. The remaining 14.9 stay
	// below the limit of 15 and are sent as one piece.
	const speech = tone(54.9, 9.9, 19.9, 29.9, 39.9);
	const stopped = manager.transcribeLocalParakeet(speech, { signal: stop.signal, onProgress });
	await expect(stopped).rejects.toThrow("Transcription cancelled");
	expect(engine.starts()).toHaveLength(1);
});

test("a server that ends while it works loses nothing; one that stays silent is a failure, not silence", async () => {
	const { engine, manager } = setUp();
	engine.script({ answers: [{ seconds: 2, dies: true }] });
	const result = manager.transcribeLocalParakeet(tone(2));
	// The script may change only once the first request has arrived; otherwise that request could
	// already get "hello" and the engine would never end.
	await vi.waitFor(() => expect(engine.requests()).toHaveLength(1));
	engine.script({ answers: [{ text: "hello" }] });
	expect(await result).toMatchObject({ text: "hello" });
	expect(engine.starts()).toHaveLength(2);

	// Here only the connection closes while the process lives on, so the number of starts stays at
	// two.
	engine.script({ answers: [{ seconds: 2, closes: true }] });
	const failure = "parakeet-ws transcription failed: connection closed without a reply";
	await expect(manager.transcribeLocalParakeet(tone(2))).rejects.toThrow(failure);
	expect(engine.starts()).toHaveLength(2);
});

test("a piece on which the engine ends twice costs its own words only", async () => {
	const { engine, manager } = setUp();
	engine.script({ answers: [{ seconds: 12.1, dies: true }, { text: "more" }] });
	// Cuts at 12.1 and 24.1 seconds give pieces of 12.1, 12 and 12.9 seconds. The first one ends
	// the engine on both attempts, and the third start serves the other two.
	expect(await manager.transcribeLocalParakeet(tone(37, 12, 24))).toEqual({
		success: true,
		text: "[audio not transcribed] more more",
		incomplete: true,
	});
	expect(engine.starts()).toHaveLength(3);
});

test("everybody is heard by the model that they asked for, at the same time too", async () => {
	const { engine, manager } = setUp({ models: [MODEL, OTHER] });
	engine.script({ answers: [{ text: "hello" }] });
	// 16 seconds are over the limit of 15, so each recording becomes two pieces and each text
	// appears twice. A piece heard by the wrong model would show in the word "other".
	const ask = (model: string) => manager.transcribeLocalParakeet(tone(16), { model });
	const texts = (await Promise.all([ask(MODEL), ask(OTHER), ask(MODEL)])).map(({ text }) => text);
	expect(texts).toEqual(["hello hello", "other hello other hello", "hello hello"]);
});

test("a model is fetched, checked, put into its place and started", async () => {
	const { modelsDir, manager, info } = setUp({ models: [] });
	// Packs a folder with a model into an archive, without the files named in `left`, and returns
	// it as a body for the file server.
	const pack = (name: string, ...left: string[]) => {
		const folder = join(modelsDir, "source", name);
		writeParakeetModel(folder);
		for (const file of left) rmSync(join(folder, file));
		execFileSync("tar", ["-cjf", `${folder}.tar.bz2`, "-C", join(modelsDir, "source"), name]);
		return { body: readFileSync(`${folder}.tar.bz2`) };
	};
	// The broken archive's folder doesn't have the expected name, and is found only because its
	// name contains "parakeet".
	const [broken, whole] = [pack("no-parakeet-tokens", "tokens.txt"), pack(info.extractDir)];
	rmSync(join(modelsDir, "source"), { recursive: true });
	const server = await startFileServer(broken, whole);
	onTestFinished(() => server.close());
	Object.assign(info, { downloadUrl: server.address, expectedSizeBytes: 1e6 }); // when unpacked
	const told: string[] = [];
	const download = () => settle(manager.downloadParakeetModel(MODEL, ({ type }) => void told.push(type)));

	const message = "Model installation failed: Extracted model is missing required files: tokens.txt";
	// The first round downloads the archive, fails and keeps it. The second unpacks the kept one,
	// fails again and deletes it. That makes one request for both rounds, and the third download
	// has to fetch anew.
	for (const isKept of [true, false]) {
		expect(await download()).toMatchObject({ success: false, error: message, code: "EXTRACTION_FAILED" });
		expect(existsSync(join(modelsDir, `${MODEL}.tar.bz2`))).toBe(isKept); // a second try may unpack it
	}
	expect(server.requests).toHaveLength(1);
	told.length = 0;
	expect(await download()).toMatchObject({ downloaded: true, path: join(modelsDir, MODEL) });
	expect([...new Set(told)]).toEqual(["progress", "installing", "complete"]);
	// The download doesn't wait for the server, which starts in the background.
	await vi.waitFor(() => expect(manager.getServerStatus().running).toBe(true));
	// Neither the archive nor a scratch folder may be left beside the model.
	expect(readdirSync(modelsDir).filter((name) => name.includes("parakeet"))).toEqual([MODEL]);
	expect(await manager.deleteParakeetModel(MODEL)).toMatchObject({ deleted: true });
	expect(await manager.checkModelStatus(MODEL)).toMatchObject({ downloaded: false });
});
