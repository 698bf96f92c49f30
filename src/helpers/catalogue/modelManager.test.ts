import { randomBytes } from "node:crypto";
import {
	existsSync,
	readdirSync,
	readFileSync,
	readlinkSync,
	symlinkSync,
	truncateSync,
	writeFileSync,
} from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { SidecarPidFile } from "#helpers/app/processes/sidecars.ts";
import { LlamaServerManager } from "#helpers/reasoning/llamaServer.ts";
import type { ModelDefinition } from "#models/builtInCatalogue.ts";
import { type Reply, startFileServer } from "#testing/fileServer.ts";
import { silentLog } from "#testing/silentLog.ts";
import { temporaryFolder } from "#testing/temporaryFolder.ts";
import type { DownloadJob } from "#types/downloads.ts";
import { DownloadRegistry } from "./downloadRegistry.ts";
import { LocalModelCatalog } from "./localModelCatalog.ts";
import { ModelManager } from "./modelManager.ts";

const body = randomBytes(1_500_000);
const known = "first-q4";

/** The first provider has two models, which come from a loopback address. */
async function start(changes: Partial<ModelDefinition>, ...replies: Reply[]) {
	const server = await startFileServer(...replies);
	onTestFinished(() => server.close());
	const modelsDir = join(temporaryFolder(), "models");
	const heard: DownloadJob[] = [];
	const store = { getLocalModelCatalog: () => [], getModelTierCatalog: () => [] };
	const localModelCatalog = new LocalModelCatalog(store, silentLog);
	const provider = localModelCatalog.getLocalProviders()[0]!;
	const model = { ...provider.models[0]!, id: known, sizeBytes: 1_600_000, ...changes };
	provider.baseUrl = server.address;
	provider.models = [model, { ...model, id: "other", fileName: "other.gguf" }];
	const manager = new ModelManager({
		localModelCatalog,
		downloadRegistry: new DownloadRegistry((job) => void heard.push(job)),
		modelContext: { getEffectiveLocalContextLength: () => 8192 },
		serverManager: new LlamaServerManager({
			app: { appPath: modelsDir, resourcesPath: null, dataPath: modelsDir },
			pidFile: new SidecarPidFile(modelsDir),
			log: silentLog,
		}),
		log: silentLog,
		modelsDir,
	});
	return { manager, server, heard, modelsDir, path: join(modelsDir, model.fileName) };
}

test("a model counts as downloaded once its file is whole", async () => {
	const { manager, modelsDir, path } = await start({});
	await manager.deleteAllModels();
	for (const [file, bytes] of [
		[path, 1_000_001],
		[join(modelsDir, "other.gguf"), 1_000_000],
	] as const) {
		writeFileSync(file, "");
		truncateSync(file, bytes); // sparse
	}
	const models = await manager.getModelsWithStatus();
	expect(models.slice(0, 2).map((model) => [model.id, model.isDownloaded, model.path])).toEqual([
		[known, true, path],
		["other", false, null],
	]);
	await manager.deleteModel(known);
	await manager.deleteModel(known); // already gone
	expect(await manager.isModelDownloaded(known)).toBe(false);
});

test("a model is fetched, paused, fetched to its end and deleted with all others", async () => {
	const { manager, server, heard, modelsDir, path } = await start(
		{},
		{ body, silentAfter: 500_000 },
		{ body },
	);
	const paused = manager.downloadModel(known);
	const joined = manager.downloadModel(known).catch((error: unknown) => error); // of another window
	const part = `${path}.tmp`;
	await expect.poll(() => existsSync(part) && readFileSync(part).length).toBe(500_000);
	expect(manager.cancelDownload(known)).toBe(true);
	await expect(paused).rejects.toMatchObject({ code: "DOWNLOAD_CANCELLED" });
	expect(await joined).toMatchObject({ code: "DOWNLOAD_CANCELLED" });
	expect(heard.at(-1)).toMatchObject({ id: `llm:${known}`, kind: "language", status: "cancelled" });

	expect(await manager.downloadModel(known)).toBe(path);
	expect(readFileSync(path).equals(body)).toBe(true);
	expect(heard.at(-1)).toMatchObject({
		status: "completed",
		receivedBytes: 1_500_000,
		totalBytes: 1_500_000,
	});
	await manager.downloadModel(known);
	expect(server.requests.map(({ range }) => range)).toEqual([undefined, "bytes=500000-"]);

	server.replies = [{ body, silentAfter: 500_000 }];
	const running = manager.downloadModel("other").catch((error: unknown) => error);
	await expect.poll(() => server.requests.length).toBe(3);
	await manager.deleteAllModels();
	expect(await running).toMatchObject({ code: "DOWNLOAD_CANCELLED" });
	expect(readdirSync(modelsDir)).toEqual([]);
});

test("a folder that is a link to another disk stays one", async () => {
	const { manager, modelsDir, path } = await start({});
	const disk = temporaryFolder();
	symlinkSync(disk, modelsDir);
	writeFileSync(path, "");
	await manager.deleteAllModels();
	expect([readlinkSync(modelsDir), readdirSync(disk)]).toEqual([disk, []]);
});

test.each<[string, Partial<ModelDefinition>, Reply, object]>([
	[
		"DOWNLOAD_FAILED",
		{},
		{ status: 403 },
		{ message: "Download failed with status 403", details: { statusCode: 403 } },
	],
	[
		"NETWORK_ERROR",
		{ sha256: "0".repeat(64) },
		{ body },
		{ message: expect.stringMatching(/^Network error: Checksum mismatch/) },
	],
	[
		"DOWNLOAD_CORRUPTED",
		{ sizeBytes: 0 },
		{ body: body.subarray(0, 900_000) },
		{ details: { size: 900_000, minSize: 1_000_000 } },
	],
	[
		"INSUFFICIENT_DISK_SPACE",
		{ sizeBytes: 1e18 },
		{ body },
		{ details: { required: 1e18, available: expect.any(Number) } },
	],
	["MODEL_NOT_FOUND", { id: "renamed" }, { body }, { message: `Model ${known} not found` }],
])("%s says what went wrong", async (code, changes, reply, failure) => {
	const { manager, heard, path } = await start(changes, reply);
	await expect(manager.downloadModel(known)).rejects.toMatchObject({ code, ...failure });
	expect(heard.at(-1)).toMatchObject({ id: `llm:${known}`, status: "failed" });
	expect(existsSync(path)).toBe(false);
});
