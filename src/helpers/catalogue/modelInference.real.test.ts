import { rmSync } from "node:fs";
import { expect, onTestFinished, test } from "vitest";
import { SidecarPidFile } from "#helpers/app/processes/sidecars.ts";
import { LlamaServerManager } from "#helpers/reasoning/llamaServer.ts";
import { silentLog } from "#testing/silentLog.ts";
import { installStandInLlama } from "#testing/standInLlama.ts";
import { DownloadRegistry } from "./downloadRegistry.ts";
import { LocalModelCatalog } from "./localModelCatalog.ts";
import { ModelManager } from "./modelManager.ts";

/** Two models that are here, one that isn't. */
function create() {
	const engine = installStandInLlama();
	const store = { getLocalModelCatalog: () => [], getModelTierCatalog: () => [] };
	const localModelCatalog = new LocalModelCatalog(store, silentLog);
	const [one, two, missing] = localModelCatalog.getLocalProviders().flatMap(({ models }) => models);
	const pidFile = new SidecarPidFile(engine.app.dataPath);
	const serverManager = new LlamaServerManager({ app: engine.app, pidFile, log: silentLog });
	onTestFinished(() => serverManager.dispose());
	const manager = new ModelManager({
		localModelCatalog,
		downloadRegistry: new DownloadRegistry(() => {}),
		modelContext: { getEffectiveLocalContextLength: (id) => (id === one?.id ? 4096 : 8192) },
		modelsDir: engine.modelsDir,
		serverManager,
		log: silentLog,
	});
	const [first, second] = [one, two].map((model) => engine.addModel(model?.fileName ?? ""));
	return { engine, manager, ids: [one, two, missing].map((model) => model?.id ?? ""), first, second };
}

test("the model that was warmed up answers, and another one takes its place", async () => {
	const { engine, manager, ids, first, second } = create();
	const [one = "", two = ""] = ids;
	expect(await manager.prewarmServer(one)).toBe(true);
	expect(await manager.runInference(one, "hello", { temperature: 0 })).toEqual({
		text: "hello",
		isCut: false,
	});
	const messages = [
		{ role: "system", content: "" },
		{ role: "user", content: "hello" },
	];
	expect(engine.requests()[0]).toMatchObject({ messages, temperature: 0, max_tokens: 512 });
	const answers = [two, one, two].map((id) => manager.runInference(id, id));
	expect((await Promise.all(answers)).map(({ text }) => text)).toEqual([two, one, two]);
	const asStarted = engine.starts().map((start) => /--model (\S+) .*--ctx-size (\d+)/.exec(start)?.slice(1));
	expect(asStarted).toEqual(
		[first, second, first, second].map((path) => [path, path === first ? "4096" : "8192"]),
	);
	await manager.deleteModel(one);
	expect(manager.getServerStatus().running).toBe(true);
	await manager.deleteModel(two); // its room on the disk is free only then
	await expect.poll(() => manager.getServerStatus().running).toBe(false);
});

test("another graphics card waits for the running answer", async () => {
	const { engine, manager, ids } = create();
	engine.script({ answers: [{ afterMs: 300, finish: "length" }] });
	const answer = manager.runInference(ids[0] ?? "", "hello");
	await expect.poll(() => engine.requests().length).toBe(1);
	await manager.restartServer();
	expect(await answer).toEqual({ text: "hello", isCut: true });
	await expect.poll(() => engine.starts().length).toBe(2);
});

test("what keeps a model from answering has its code", async () => {
	const { engine, manager, ids } = create();
	const [one = "", , missing = ""] = ids;
	engine.script({ answers: [{ status: 500, text: "no" }] });
	await expect(manager.runInference(one, "?")).rejects.toMatchObject({
		code: "INFERENCE_FAILED",
		message: expect.stringContaining("Inference failed: llama-server returned status 500"),
	});
	await expect(manager.runInference(missing, "?")).rejects.toMatchObject({ code: "MODEL_NOT_DOWNLOADED" });
	await expect(manager.startServer("nobody")).rejects.toThrow('Model "nobody" not found');
	expect(await manager.prewarmServer(missing)).toBe(false);
	rmSync(engine.path);
	await expect(manager.runInference("nobody", "?")).rejects.toMatchObject({ code: "LLAMASERVER_NOT_FOUND" });
});
