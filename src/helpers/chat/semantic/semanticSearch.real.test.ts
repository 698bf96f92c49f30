/*
 * Tries search by meaning from end to end. The ONNX worker is built and runs as a real process,
 * and the embeddings, the index and the handlers are the application's own; the model is a tiny
 * one written for the test, and a small program stands in for the database. `setUp` lays all this
 * out in a temporary folder that serves as application folder, data folder and home. The tests
 * then follow searches and changes of notes, starts of the database, a crash of the worker,
 * voices, and the download of the model.
 */
import { copyFileSync, existsSync, mkdirSync, readFileSync, symlinkSync, writeFileSync } from "node:fs";
import { createServer } from "node:net";
import { dirname, join, resolve } from "node:path";
import { setImmediate as nextTurn } from "node:timers/promises";
import { expect, onTestFinished, test, vi } from "vitest";
import { SidecarPidFile } from "#helpers/app/processes/sidecars.ts";
import { Running } from "#helpers/app/running.ts";
import { DownloadRegistry } from "#helpers/catalogue/downloadRegistry.ts";
import { notesSearchHandlers } from "#helpers/ipc/chat/notesSearchHandlers.ts";
import { NoteChanges } from "#helpers/notes/noteChanges.ts";
import { buildNodeScript } from "#testing/buildScripts.ts";
import { startFileServer } from "#testing/fileServer.ts";
import { openTestStore } from "#testing/openTestStore.ts";
import { silentLog } from "#testing/silentLog.ts";
import { temporaryFolder } from "#testing/temporaryFolder.ts";
import { writeTextModel, writeVoiceModel } from "#testing/writeOnnxModel.ts";
import { LocalEmbeddings } from "./localEmbeddings.ts";
import { OnnxWorkerClient, onnxProgram } from "./onnxWorkerClient.ts";
import { makeIndexParts, startVectorIndex } from "./startVectorIndex.ts";
import { VectorIndex } from "./vectorIndex.ts";

/**
 * Words of one group mean the same to the small model: "car" finds "automobile", while "banana"
 * and "price" stand apart from both.
 */
const MEANINGS = [["car", "automobile"], ["banana"], ["price"]];

/**
 * For tests that need no database. The worker is stopped when the test that asked for it ends,
 * whether it passed or not.
 */
async function startWorker(dataPath = temporaryFolder()) {
	const program = await buildNodeScript("src/workers/onnxWorker.ts");
	const worker = new OnnxWorkerClient({ program, dataPath, log: silentLog });
	onTestFinished(() => worker.stop());
	return worker;
}

/** The real parts, with a small model and a stand-in for the database. */
async function setUp() {
	const appPath = temporaryFolder();
	const app = { appPath, dataPath: appPath, resourcesPath: null };
	const bin = join(appPath, "resources", "bin");
	const program = join(bin, `qdrant-${process.platform}-${process.arch}`);
	mkdirSync(bin, { recursive: true });
	writeFileSync(join(bin, "package.json"), "{}"); // else it takes the application's own for its kind of script
	copyFileSync(resolve("tests/engines/qdrant"), program);
	// Has to be there before the parts are made: `LocalEmbeddings` chooses its folder when it is
	// constructed, and without these files it would settle on the download folder.
	writeTextModel(join(bin, "all-MiniLM-L6-v2"), MEANINGS);
	mkdirSync(dirname(onnxProgram(app)), { recursive: true });
	// The client takes its program from the path that `onnxProgram` gives, so the built worker has
	// to appear there.
	symlinkSync(await buildNodeScript("src/workers/onnxWorker.ts"), onnxProgram(app));

	vi.stubEnv("HOME", appPath);
	const running = new Running();
	// In this order, so that the servers end while HOME still leads to the temporary folder.
	onTestFinished(async () => {
		await running.servers.shutdownAll();
		vi.unstubAllEnvs();
	});
	const downloadRegistry = new DownloadRegistry(() => {});
	const pidFile = new SidecarPidFile(appPath);
	const info = vi.fn<(message: string) => void>();
	const parts = makeIndexParts({ app, downloadRegistry, running, pidFile, log: { ...silentLog, info } });
	const vectorIndex = new VectorIndex(silentLog);
	const starts = () =>
		existsSync(`${program}.log`) ? readFileSync(`${program}.log`, "utf8").trim().split("\n") : [];
	const script = (faults: object) => writeFileSync(`${program}.json`, JSON.stringify(faults));
	return { ...parts, vectorIndex, running, starts, script, info, dataPath: appPath };
}

test("a search finds what means the same, follows each change of a note, and goes by words without an index", async () => {
	const parts = await setUp();
	const { vectorIndex } = parts;
	const { store } = openTestStore();
	const progress = vi.fn<(channel: string, value?: unknown) => void>();
	const broadcasting = { broadcastToWindows: progress, broadcastNextTurn() {} };
	const hub = { ...parts, ...broadcasting, databaseManager: store };
	// The search by words through conversations finds nothing here, so a conversation that turns
	// up has come from the index.
	const ask = vi.fn<() => Promise<never[]>>(async () => []);
	const search = notesSearchHandlers({ ...hub, searchThread: { ask: ask as never } });
	const changes = new NoteChanges({ ...hub, noteFiles: { async write() {}, async remove() {} } });
	const save = (title: string, content = "") => {
		const saved = store.saveNote(title, content);
		if (!saved.success) throw new Error("not saved");
		return saved.note;
	};
	const titles = async (query: string) =>
		(await search.semanticSearchNotes(query, 2)).map(({ title }) => title);

	const [car] = [save("automobile"), save("banana")];
	// Without an index only words count, and neither title contains "car".
	expect(await titles("car")).toEqual([]);
	expect(await search.semanticReindexAll()).toEqual({ success: false, error: "Vector index not ready" });

	await startVectorIndex(vectorIndex, parts);
	expect(await search.semanticReindexAll()).toEqual({ success: true, indexed: 2 });
	expect(progress).toHaveBeenCalledExactlyOnceWith("semantic-reindex-progress", { done: 2, total: 2 });
	expect(await titles("car")).toEqual(["automobile"]);

	changes.added(save("price of", "an automobile"));
	// `added` returns before the note is indexed, so the search is repeated until it shows up. The
	// plain "automobile" comes first, as the other note's meaning is shared with a price.
	await vi.waitFor(async () => expect(await titles("car")).toEqual(["automobile", "price of"]));
	changes.deleteNote(car.id);
	expect(await titles("car")).toEqual(["price of"]); // at once, whatever the index still has
	await nextTurn();
	// Of three notes, "banana" and "price of" are left. The index returns its nearest notes even
	// if they mean something else; it is the search above it that leaves "banana" out.
	await vi.waitFor(async () => expect(await vectorIndex.search("car")).toHaveLength(2));

	const chat = store.createAgentConversation("Chat", null);
	store.addAgentMessage(chat.id, "user", "Which automobile?", null);
	await vectorIndex.upsertConversationChunks(store.getAgentConversation(chat.id)!);
	expect(await search.semanticSearchConversations("car")).toMatchObject([
		{ id: chat.id, message_count: 1, last_message: "Which automobile?" },
	]);
	store.deleteAgentConversation(chat.id);
	// Only the store was told of the deletion, so whatever the index still returns must be checked
	// against the store.
	expect(await search.semanticSearchConversations("car")).toEqual([]);
	// Two searches, but one question to the thread: words are tried just where the index leads to
	// no conversation.
	expect(ask).toHaveBeenCalledExactlyOnceWith("searchConversations", "car", 20);
});

test("the database starts once, on a port that is free, keeps its data until a reset, and says why it can't", async () => {
	const { qdrantManager, vectorIndex, localEmbeddings, running, starts, script, info } = await setUp();
	// A start that fails must give its reason and not stand in the way of the next one.
	script({ dies: 1 });
	await expect(qdrantManager.start()).rejects.toThrow("qdrant process died during startup: exit code: 1");
	script({});
	// Occupies the first port of the range, so that the database has to move on to a later one.
	const taken = createServer().listen(6333, "127.0.0.1");
	taken.on("error", () => {}); // somebody has it already, which will do
	onTestFinished(() => void taken.close());
	// The second call comes while the first is under way and has to join it instead of starting a
	// process of its own.
	await Promise.all([qdrantManager.start(), qdrantManager.start()]);
	// It begins anew where another application has just taken the port.
	expect(info.mock.calls.filter(([said]) => said === "qdrant started successfully")).toHaveLength(1);
	const { port } = qdrantManager.getStatus();
	expect(port).toBeGreaterThan(6333);
	expect(JSON.parse(starts().at(-1)!)).toMatchObject({
		config: expect.stringContaining(`http_port: ${port}\n  grpc_port: ${port! + 1}\n`) as string,
	});

	await startVectorIndex(vectorIndex, { qdrantManager, localEmbeddings });
	await vectorIndex.upsertNote({ id: 7, title: "car", content: "", enhanced_content: null });
	await qdrantManager.stop();
	// Available means that the program is there, even while nothing runs.
	expect(qdrantManager.getStatus()).toMatchObject({ available: true, running: false, port: null });
	// A stopped database makes the search come back empty instead of failing.
	expect(await vectorIndex.search("car")).toEqual([]);
	await qdrantManager.start();
	// Found without being indexed again: the note has outlived the process.
	expect(await vectorIndex.search("automobile")).toMatchObject([{ noteId: 7 }]);

	// These are the steps of a reset. `deleteData` is one of them and also stops the database,
	// hence the new start before the last search.
	for (const [, run] of running.wipeSteps()) await run();
	await startVectorIndex(vectorIndex, { qdrantManager, localEmbeddings });
	expect(await vectorIndex.search("automobile")).toEqual([]);
});

test("a crash costs what was asked; after a second the model is loaded again", async () => {
	const { worker, localEmbeddings, dataPath } = await setUp();
	// Kept for later: "car price" has to give this very vector once the model has been loaded
	// anew.
	const [automobile] = await localEmbeddings.embedTexts(["automobile price", "banana"]);
	const silence = { samplesBuffer: new ArrayBuffer(4000) };
	// Both of these are error replies and no crashes: the process goes on, and the generation
	// stays at 0.
	await expect(worker.request("speaker.extract", silence)).rejects.toThrow("speaker session not loaded");
	await expect(worker.request("none" as "ping", {})).rejects.toThrow("unknown method: none");

	// The first line of the worker's log carries its process id, which the client doesn't give
	// out.
	const [boot] = readFileSync(join(dataPath, "logs", "onnx-worker.log"), "utf8").split("\n");
	const { pid } = JSON.parse(boot!) as { pid: number };
	// Frozen first, so that none of the three pings can be answered before the process is killed;
	// SIGKILL also ends a process that is stopped.
	process.kill(pid, "SIGSTOP");
	const asked = [1, 2, 3].map(() => worker.request("ping", {}));
	process.kill(pid, "SIGKILL");
	const crashed = { status: "rejected", reason: new Error("ONNX worker crashed") };
	expect(await Promise.allSettled(asked)).toMatchObject([crashed, crashed, crashed]);
	expect(worker.getGeneration()).toBe(1);
	await expect(localEmbeddings.embedText("car price")).rejects.toThrow("worker restarting");
	// Time is real here, so it keeps failing until the first wait of 1000 ms is over. The
	// generation is then 1 instead of 0, which makes `LocalEmbeddings` load the model into the new
	// process.
	await vi.waitFor(async () => expect(await localEmbeddings.embedText("car price")).toEqual(automobile));

	await worker.stop();
	await expect(worker.request("ping", {})).rejects.toThrow("worker shutting down");
});

test("a voice is heard by a model of its own; the first one stays", async () => {
	const folder = temporaryFolder();
	const worker = await startWorker(folder);
	writeVoiceModel(join(folder, "voice.onnx"));
	await worker.request("speaker.load", { modelPath: join(folder, "voice.onnx") });
	// With a voice model loaded, a second load changes nothing and succeeds even though its file
	// doesn't exist.
	await worker.request("speaker.load", { modelPath: join(folder, "none.onnx") });
	const extract = (samples: number) =>
		worker.request("speaker.extract", { samplesBuffer: new Float32Array(samples).buffer });
	// Too short a recording gives null and no error.
	expect(await extract(399)).toEqual({ embedding: null });
	// Silence has no energy, and the logarithm of 0 would be minus infinity; with a floor of 1e-10
	// it comes to about -23.03.
	expect((await extract(160_000)).embedding).toEqual([expect.closeTo(Math.log(1e-10), 1)]);
	// The two kinds of model are loaded apart: the voice has not brought the text model with it.
	expect(await worker.request("ping", {})).toEqual({ ok: true, sessions: { speaker: true, text: false } });
});

test("the model comes with the first start, and only what is missing of it", async () => {
	const home = temporaryFolder();
	vi.stubEnv("HOME", home);
	onTestFinished(() => void vi.unstubAllEnvs());
	const jobs: string[] = [];
	const downloadRegistry = new DownloadRegistry(({ id, status }) => jobs.push(`${id} ${status}`));
	const app = { appPath: home, resourcesPath: null };
	// Gives the same bytes for whatever is asked; what matters is how many requests arrive.
	const host = await startFileServer({ body: Buffer.from("{}") });
	onTestFinished(host.close);
	const worker = await startWorker();
	const embeddings = new LocalEmbeddings({ app, worker, downloadRegistry, hub: host.address });
	expect(embeddings.modelDir).toBe(join(home, ".cache/orvasi/embedding-models/all-MiniLM-L6-v2"));
	// Asking for an embedding fetches nothing by itself; without the files it fails.
	await expect(embeddings.embedText("car")).rejects.toThrow("Embedding model not found.");
	mkdirSync(embeddings.modelDir, { recursive: true });
	// Only the existence of a file is looked at, so five letters pass for the model and just the
	// tokenizer is missing.
	writeFileSync(join(embeddings.modelDir, "model.onnx"), "model");
	await embeddings.downloadModel();
	// Finds both files and returns before a job is made, which is why one request remains the
	// total.
	await embeddings.downloadModel();
	expect([embeddings.isAvailable(), host.requests.length]).toEqual([true, 1]);
	expect(jobs.at(-1)).toBe("embedding:all-MiniLM-L6-v2 completed");
});
