/*
 * Tests the handlers for llama.cpp builds against real archives and two local file servers, one
 * for the release list and one for the archive. The set-up wires the real download manager to a
 * fake environment and a fake server manager, and records the environment, the job states and the
 * number of server stops. The cases cover a full round of download and deletion, refused releases,
 * an archive without the server and a canceled download. A last test checks how an installed
 * server is recognized.
 */
import { execFileSync } from "node:child_process";
import { createHash } from "node:crypto";
import { existsSync, mkdirSync, readdirSync, readFileSync, symlinkSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { DownloadRegistry } from "#helpers/catalogue/downloadRegistry.ts";
import { LlamaCppInstaller } from "#helpers/reasoning/llamaCppInstaller.ts";
import { LlamaVulkanManager } from "#helpers/reasoning/llamaVulkanManager.ts";
import { fakeShell } from "#testing/fakeShell.ts";
import { type Reply, type ServedFile, startFileServer } from "#testing/fileServer.ts";
import { temporaryFolder } from "#testing/temporaryFolder.ts";
import type { DownloadJob } from "#types/downloads.ts";
import { llamaBuildsHandlers } from "./llamaBuildsHandlers.ts";

const name = "llama-b4567-bin-ubuntu-vulkan-x64.tar.gz";

/**
 * Packs a small build with the system's tar, so that unpacking is tested on a real archive.
 * Another program name gives an archive in which the server is missing.
 */
function packBuild(program = "llama-server"): Buffer {
	const folder = temporaryFolder();
	const bin = join(folder, "build", "bin");
	mkdirSync(bin, { recursive: true });
	writeFileSync(join(bin, program), "program");
	writeFileSync(join(bin, "libllama.so.1"), "library");
	// The link makes this a third entry beside the program and the library, and the tests expect
	// it to survive unpacking.
	symlinkSync("libllama.so.1", join(bin, "libllama.so"));
	// With -C the paths inside the archive begin at "build" and not at the temporary folder.
	execFileSync("tar", ["-czf", join(folder, name), "-C", folder, "build"]);
	return readFileSync(join(folder, name));
}

/** A release on a loopback address, and everything that a window can ask. */
async function setUp(body: Buffer, change: object = {}, served: Partial<ServedFile> = {}) {
	const files = await startFileServer({ body, ...served });
	// Computed from the served bytes, so the checksum is right unless a test overrides it through
	// change.
	const digest = `sha256:${createHash("sha256").update(body).digest("hex")}`;
	const asset = {
		name,
		size: body.length,
		browser_download_url: `${files.address}/${name}`,
		digest,
		...change,
	};
	// Builds with similar names stand ahead of the wanted one, so it can't be found by simply
	// taking the first.
	const others = ["llama-b4567-bin-ubuntu-x64.tar.gz", "llama-b4567-bin-win-vulkan-x64.zip"];
	const assets = [...others.map((other) => ({ ...asset, name: other })), asset];
	const release: Reply = (response) => void response.end(JSON.stringify({ assets }));
	const releases = await startFileServer(release);
	onTestFinished(() => {
		files.close();
		releases.close();
	});
	const dataPath = temporaryFolder();
	// Starts with a forced backend, so that a test can tell whether a download cleared it or left
	// it alone.
	const env: Record<string, string> = { LLAMA_GPU_BACKEND: "cpu" };
	const heard: DownloadJob[] = [];
	let stops = 0;
	const handlers = llamaBuildsHandlers({
		llamaVulkan: new LlamaVulkanManager({
			dataPath,
			downloadRegistry: new DownloadRegistry((job) => void heard.push(job)),
			serverManager: {
				// Counts the stop and runs the work at once, as if no request were keeping the
				// server busy.
				stopWhenFree: async (work) => {
					stops++;
					await work?.();
				},
			},
			releaseUrl: releases.address,
			platform: "linux-x64",
		}),
		llamaCppInstaller: new LlamaCppInstaller(dataPath),
		environmentManager: {
			syncStartupEnv: (set, clear = []) => {
				Object.assign(env, set);
				for (const name of clear) delete env[name];
			},
		},
	});
	const { page } = fakeShell().windows.create({ width: 1, height: 1 });
	const download = () => handlers.downloadLlamaVulkanBinary.fromPage(page);
	// stops is a function because a plain number would be fixed at 0 when the object is made.
	return { handlers, download, env, heard, bin: join(dataPath, "bin"), stops: () => stops };
}

test("the build for graphics cards is fetched, used and deleted; what lies beside it stays", async () => {
	const { handlers, download, env, heard, bin, stops } = await setUp(packBuild());
	mkdirSync(bin);
	// A library of something else in the same directory, which has to outlive both the download
	// and the deletion.
	writeFileSync(join(bin, "libggml.so"), "of the speech engine");
	expect(handlers.getLlamaVulkanStatus()).toEqual({ supported: true, downloaded: false, downloading: false });
	expect(await download()).toEqual({ success: true });
	// The program was packed as llama-server and is found here under another name, with its
	// libraries beside it.
	expect(readdirSync(join(bin, "llama-vulkan")).sort()).toEqual([
		"libllama.so",
		"libllama.so.1",
		"llama-server-vulkan",
	]);
	expect(readdirSync(bin).sort()).toEqual(["libggml.so", "llama-vulkan"]);
	// One stop of the server for one download, and the forced backend is gone from the
	// environment.
	expect([env, stops(), heard.at(-1)?.status]).toEqual([{ LLAMA_VULKAN_ENABLED: "true" }, 1, "completed"]);

	// The three are the program, the library and the link to it.
	expect(await handlers.deleteLlamaVulkanBinary()).toEqual({ success: true, deletedCount: 3 });
	expect([readdirSync(bin), env]).toEqual([["libggml.so"], {}]);
});

// Each change is laid over the right asset: a wrong digest, no digest, or a name with a path in
// front. In the last case the similar builds are still listed and must not be taken instead.
test.each([
	["another file than the release names", { digest: `sha256:${"0".repeat(64)}` }, /Checksum mismatch/],
	["a release that vouches for nothing", { digest: null }, /has no checksum/],
	[
		"a release without it",
		{ name: "../llama-1-bin-ubuntu-vulkan-x64.tar.gz" },
		/not found in latest release/,
	],
])("refused: %s", async (_case, change, message) => {
	const { download, env, heard, bin } = await setUp(packBuild(), change);
	expect(await download()).toEqual({ success: false, error: expect.stringMatching(message) });
	// The environment is switched only after a finished download, so the earlier choice is still
	// there.
	expect([heard.at(-1)?.status, env]).toEqual(["failed", { LLAMA_GPU_BACKEND: "cpu" }]);
	expect(existsSync(join(bin, "llama-vulkan"))).toBe(false);
});

test("an archive without the server leaves nothing behind", async () => {
	const { download, bin } = await setUp(packBuild("llama-cli"));
	expect(await download()).toEqual({ success: false, error: "llama-server not found in archive" });
	// The directory itself may remain, but nothing unpacked or half loaded may lie in it.
	expect(readdirSync(bin)).toEqual([]);
});

test("a download that is called off has not failed", async () => {
	const { handlers, download, heard } = await setUp(packBuild(), {}, { silentAfter: 10 });
	const running = download();
	// Waits until the 10 bytes are counted, so that the cancel meets a download that is really
	// under way.
	await expect.poll(() => heard.at(-1)?.receivedBytes).toBe(10);
	expect(handlers.cancelLlamaVulkanDownload()).toEqual({ success: true });
	expect(await running).toEqual({ success: false, cancelled: true });
	expect(heard.at(-1)?.status).toBe("cancelled");
	// With the download over there is nothing left to cancel, and the handler says so.
	expect(handlers.cancelLlamaVulkanDownload()).toEqual({ success: false });
});

test("a server that the user has installed is told with its version, wherever it prints that", async () => {
	// The installed server prints nothing to stdout here, so its version can only come from
	// stderr.
	const answers = { which: "/opt/llama-server\n", "/opt/llama-server": "" };
	const run = async (program: string) => ({
		code: 0,
		stdout: answers[program as keyof typeof answers],
		stderr: "version: 4567 (abcdef0)\n",
	});
	const check = () => new LlamaCppInstaller(temporaryFolder(), run).check();
	expect(await check()).toEqual({ isInstalled: true, version: "4567" });
	// An empty answer from which means not installed, even though the fake still prints a version
	// to stderr.
	answers.which = "";
	expect(await check()).toEqual({ isInstalled: false, version: null });
});
