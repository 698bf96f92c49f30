import { execFileSync } from "node:child_process";
import { createHash } from "node:crypto";
import { chmodSync, copyFileSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import { GpuDetection } from "#helpers/app/gpuDetection.ts";
import { SidecarPidFile } from "#helpers/app/processes/sidecars.ts";
import { DownloadRegistry } from "#helpers/catalogue/downloadRegistry.ts";
import { FFmpegUtils } from "#helpers/speech/ffmpegUtils.ts";
import { WhisperCudaManager } from "#helpers/speech/whisperCudaManager.ts";
import { WhisperManager } from "#helpers/speech/whisperManager.ts";
import { fakeShell } from "#testing/fakeShell.ts";
import { startFileServer } from "#testing/fileServer.ts";
import { installStandInWhisper, speak } from "#testing/standInWhisper.ts";
import { temporaryFolder } from "#testing/temporaryFolder.ts";
import { cudaHandlers } from "./cudaHandlers.ts";

const SENTENCE = "the weather is very nice today";
const PROGRAM = "whisper-server-linux-x64-cuda";

/** A machine with an NVIDIA card, and a release on a loopback address. */
async function setUp(change: object = {}) {
	const folder = temporaryFolder();
	writeFileSync(join(folder, "nvidia-smi"), "#!/bin/sh\necho '0, RTX A, 550.54, 8192'\n");
	// A file is written without the right to run, and the search through the PATH would pass over
	// it.
	chmodSync(join(folder, "nvidia-smi"), 0o755);
	// In front of the old PATH, so that this script is found before a real `nvidia-smi`, while
	// `sh` and `zip` can still be found.
	vi.stubEnv("PATH", `${folder}:${process.env.PATH}`);
	copyFileSync("tests/engines/whisper-server", join(folder, PROGRAM));
	writeFileSync(join(folder, "libcublas.so.12"), "library");
	// Run inside the folder, so that the archive holds bare file names without directories.
	execFileSync("zip", ["-q", "build.zip", PROGRAM, "libcublas.so.12"], { cwd: folder });
	const body = readFileSync(join(folder, "build.zip"));
	const files = await startFileServer({ body });
	// Taken from the very bytes that are served, so the download passes its check unless a test
	// changes the release.
	const digest = `sha256:${createHash("sha256").update(body).digest("hex")}`;
	const asset = { name: `${PROGRAM}.zip`, size: body.length, browser_download_url: files.address, digest };
	// `change` comes last and so replaces single fields of the asset: a test can give it another
	// digest, none at all or another name.
	const release = JSON.stringify({ tag_name: "v1", assets: [{ ...asset, ...change }] });
	const releases = await startFileServer((response) => void response.end(release));

	const engine = installStandInWhisper();
	const { app, modelsDir } = engine;
	const downloadRegistry = new DownloadRegistry(() => {});
	const ffmpeg = new FFmpegUtils(app);
	const pidFile = new SidecarPidFile(app.dataPath);
	const whisperManager = new WhisperManager({ app, modelsDir, ffmpeg, pidFile, downloadRegistry });
	// The manager is disposed of before the folder is removed, because its server process still
	// runs from there.
	onTestFinished(async () => {
		vi.unstubAllEnvs();
		await whisperManager.dispose();
		engine.remove();
		files.close();
		releases.close();
	});
	const needs = { dataPath: app.dataPath, downloadRegistry, whisperManager, platform: "linux-x64" };
	const env: Record<string, string> = {};
	const shell = fakeShell();
	const handlers = cudaHandlers({
		whisperCudaManager: new WhisperCudaManager({ ...needs, releaseUrl: releases.address }),
		gpus: new GpuDetection({ platform: "linux", gpuInfo: async () => ({ devices: [] }) }),
		environmentManager: {
			// Keeps in `env` what would be in force at the next start, so that a test can compare
			// the whole of it.
			syncStartupEnv: (set, clear = []) => {
				Object.assign(env, set);
				for (const name of clear) delete env[name];
			},
		},
	});
	const { page } = shell.windows.create({ width: 1, height: 1 });
	const bin = join(app.dataPath, "bin");
	return {
		whisperManager,
		handlers,
		env,
		bin,
		download: () => handlers.downloadCudaWhisperBinary.fromPage(page),
	};
}

test("the build for NVIDIA cards is fetched, used by the next dictation, and deleted without its neighbours", async () => {
	const { whisperManager, handlers, env, bin, download } = await setUp();
	mkdirSync(bin, { recursive: true });
	// A library of another engine in the same folder: deleting the build must leave it alone.
	writeFileSync(join(bin, "libggml.so"), "of another engine");
	writeFileSync(join(bin, "whisper-server-cuda.files.json"), ""); // a crash cut it short
	vi.stubEnv("TRANSCRIPTION_GPU_INDEX", "1");
	vi.stubEnv("LD_LIBRARY_PATH", "");
	const status = { downloaded: false, path: null, gpuInfo: { hasNvidiaGpu: true, gpuName: "RTX A" } };
	expect(await handlers.getCudaWhisperStatus()).toMatchObject(status);
	// Not awaited on purpose: this dictation is under way while the download runs and finishes.
	const dictation = whisperManager.transcribeLocalWhisper(speak(SENTENCE));
	expect(await download()).toEqual({ success: true });
	expect(await dictation).toMatchObject({ text: SENTENCE }); // it wasn't cut off
	expect(env).toEqual({ WHISPER_CUDA_ENABLED: "true" });

	expect(await whisperManager.transcribeLocalWhisper(speak(SENTENCE))).toMatchObject({ text: SENTENCE });
	const [started = ""] = readFileSync(join(bin, `${PROGRAM}.log`), "utf8").split("\n");
	// `/proc` gives the environment that the process was started with, its entries separated by
	// NUL. The server must still be running here, or its entry would be gone.
	const environment = readFileSync(`/proc/${JSON.parse(started).pid}/environ`, "utf8").split("\0");
	const cards = ["CUDA_DEVICE_ORDER=PCI_BUS_ID", "CUDA_VISIBLE_DEVICES=1"]; // in the order of the list shown
	expect(environment).toEqual(expect.arrayContaining([`LD_LIBRARY_PATH=${bin}`, ...cards]));
	// Two files are deleted, the program and the library from the zip. The log and the other
	// engine's library stay, as the next line checks.
	expect(await handlers.deleteCudaWhisperBinary()).toMatchObject({ success: true, deleted_count: 2 });
	expect([readdirSync(bin).sort(), env]).toEqual([["libggml.so", `${PROGRAM}.log`], {}]);
	// With the build gone, dictation has to work again with the server that was there before.
	expect(await whisperManager.transcribeLocalWhisper(speak(SENTENCE))).toMatchObject({ text: SENTENCE });
});

// Each case changes one field of the asset, and each must fail for its own reason.
test.each([
	["another file than the release names", { digest: `sha256:${"0".repeat(64)}` }, /Checksum mismatch/],
	["a release that vouches for nothing", { digest: null }, /has no checksum/],
	["a release without it", { name: "other.zip" }, /No CUDA asset found for linux/],
])("refused: %s", async (_case, change, message) => {
	vi.spyOn(debugLogger, "error").mockReturnValue();
	const { handlers, env, download } = await setUp(change);
	expect(await download()).toEqual({ success: false, error: expect.stringMatching(message) });
	// A refused download must leave nothing behind that the next start would act on.
	expect([env, (await handlers.getCudaWhisperStatus()).downloaded]).toEqual([{}, false]);
});
