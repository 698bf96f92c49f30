/*
 * Tests LlamaServerManager with real processes and local ports, but with a scripted engine instead
 * of llama.cpp. Before each test there is a fresh engine, a manager and a model a.gguf, and
 * afterwards the manager is disposed of, which ends its server. A test scripts how the engine
 * loads, answers or dies, then compares what the manager returns with the starts and requests that
 * the engine has noted.
 */
import { createServer } from "node:net";
import { afterEach, beforeEach, expect, onTestFinished, test } from "vitest";
import { SidecarPidFile } from "#helpers/app/processes/sidecars.ts";
import { silentLog } from "#testing/silentLog.ts";
import { installStandInLlama } from "#testing/standInLlama.ts";
import type { ChatMessage } from "#utils/reasoning/providerWire.ts";
import { LlamaServerManager } from "./llamaServer.ts";
import type { InferenceOptions } from "./llamaWire.ts";

let engine: ReturnType<typeof installStandInLlama>;
let server: LlamaServerManager;
let model: string;
/**
 * Reads engine when it is called, so the engine must be installed first.
 */
const create = (idleTimeoutMs?: number) =>
	new LlamaServerManager({
		app: engine.app,
		pidFile: new SidecarPidFile(engine.app.dataPath),
		log: silentLog,
		idleTimeoutMs,
	});
beforeEach(() => {
	engine = installStandInLlama();
	server = create();
	model = engine.addModel("a.gguf");
});
afterEach(() => server.dispose());

/**
 * Signal 0 sends nothing and throws if there is no such process. A missing pid becomes 0, which on
 * POSIX means the caller's own group and so counts as alive: a lost note can't pass for an ended
 * process.
 */
const isAlive = (pid: number | undefined) => {
	try {
		return process.kill(pid ?? 0, 0);
	} catch {
		return false;
	}
};
const pids = () => engine.notes().flatMap(({ pid, start }) => (start ? [pid] : []));
const ask = (question: string): ChatMessage[] => [{ role: "user", content: question }];
/**
 * The inner wait ends when the server is ready and the question is sent, the outer one when the
 * answer is there.
 */
const infer = async (path: string, question: string, options?: InferenceOptions) =>
	(await (await server.ask(path, {}, ask(question), options)).answer).text;

test("a smaller window is served by the running server, a larger one by a new one, each on a port of its own", async () => {
	// 8200 is the first port of the manager's range, so the server has to find another one.
	const stranger = createServer().listen(8200, "127.0.0.1");
	stranger.on("error", () => {}); // somebody has it already, which will do
	onTestFinished(() => void stranger.close());
	const { port } = await server.start(model, { contextSize: 8192 });
	expect(port).not.toBe(8200);
	// 4096 fits into the running window of 8192, so this starts nothing; 16384 doesn't fit and
	// replaces the server. That makes two starts for three calls.
	await server.start(model, { contextSize: 4096 });
	await server.start(model, { contextSize: 16_384 });
	const common = (at: number) => `--model ${model} --host 127.0.0.1 --port ${at} --threads 4 --jinja`;
	expect(engine.starts()).toEqual([
		`${common(port)} --ctx-size 8192`,
		`${common(server.getStatus().port ?? 0)} --ctx-size 16384`,
	]);
	expect(pids().map(isAlive)).toEqual([false, true]);
	expect(server.getStatus()).toMatchObject({ running: true, modelName: "a", backend: "cpu" });
});

test("two models asked at once: each question reaches its own, and none is cut off", async () => {
	const other = engine.addModel("b.gguf");
	// The delay keeps the first server answering while the turn of the second question comes,
	// which needs the other model.
	engine.script({ answers: [{ afterMs: 300 }] });
	const answers = [model, other, model].map((path, at) => infer(path, `number ${at}`));
	expect(await Promise.all(answers)).toEqual(["number 0", "number 1", "number 2"]);
	// Turns keep the order of asking. The third question doesn't slip in before the second, so the
	// first model is loaded twice.
	expect(engine.starts().map((start) => /(\w).gguf/.exec(start)?.[1])).toEqual(["a", "b", "a"]);
});

test("thoughts are only an answer when they were asked for", async () => {
	engine.script({
		answers: [{ body: '{"choices":[{"message":{"content":null,"reasoning_content":" hm "}}]}' }],
	});
	expect(await infer(model, "?")).toBe("");
	expect(await infer(model, "?", { disableThinking: false, temperature: 0 })).toBe("hm");
	const plain = { messages: ask("?"), max_tokens: 512, stream: false };
	// A temperature of 0 must survive and not be taken for an absent one, which becomes 0.7.
	expect(engine.requests()).toEqual([
		{ ...plain, temperature: 0.7, chat_template_kwargs: { enable_thinking: false } },
		{ ...plain, temperature: 0 },
	]);
});

test.each([
	[{ status: 500, text: "no" }, /^llama-server returned status 500: .*"no"/],
	[{ body: "<html>" }, /^Failed to parse llama-server response: /],
])("a refused or unreadable answer: %o", async (answer, message) => {
	engine.script({ answers: [answer] });
	await expect(infer(model, "?")).rejects.toThrow(message);
});

test("a server killed while it loads says what may help, and its last words", async () => {
	// 900 characters go in and the last 800 are expected in the message.
	engine.script({ dies: { signal: "SIGKILL", errors: "x".repeat(900) } });
	await expect(server.start(model)).rejects.toThrow(
		`llama-server process died during startup (signal: SIGKILL) — the process was killed by the OS, likely due to insufficient memory. Try a smaller/more quantized model, or close other programs.\nProcess output: ${"x".repeat(800)}`,
	);
	await expect(server.start("/gone.gguf")).rejects.toThrow("Model file not found: /gone.gguf");
});

test("without a driver for its graphics card the computer's processor does the work", async () => {
	const vulkan = engine.installVulkan();
	await server.start(model);
	expect(server.getStatus()).toMatchObject({ backend: "vulkan", gpuAccelerated: true });
	expect(vulkan.notes()[0]?.start?.slice(-2)).toEqual(["--n-gpu-layers", "99"]);
	// Otherwise the next start would be handed the running server, and the failing build would
	// never be tried.
	await server.stop();
	vulkan.script({ dies: { code: 1 } });
	await server.start(model);
	expect(server.getStatus()).toMatchObject({ backend: "cpu", gpuAccelerated: false });
});

test("who gives up while the model loads leaves it to the next one", async () => {
	engine.script({ loadingMs: 700 });
	const stop = new AbortController();
	const given = server.ask(model, {}, ask("late"), {}, stop.signal);
	// The load must have begun before the abort; a question that is aborted before its turn starts
	// no server.
	await expect.poll(() => engine.starts()).toHaveLength(1);
	stop.abort();
	expect(await infer(model, "next")).toBe("next");
	await expect(given).rejects.toThrow("aborted");
	expect(engine.starts()).toHaveLength(1);
});

test("whoever chooses another model doesn't wait until the former one is loaded", async () => {
	// Longer than the test can wait, so it passes only if the load is broken off.
	engine.script({ loadingMs: 60_000 });
	const former = [server.start(model).catch(String)];
	await expect.poll(() => engine.starts()).toHaveLength(1);
	former.push(server.start(model).catch(String)); // it waits
	const question = infer(model, "still asked");
	// Breaks off the load of the first start. The second one finds in its turn that another model
	// was chosen and launches nothing; the question meets the same error but queues again behind
	// this start. Hence a, b, a below.
	const chosen = server.start(engine.addModel("b.gguf"));
	// Nothing was awaited since the choice, so the process for b isn't launched yet and doesn't
	// get the slow script.
	engine.script({});
	await chosen;
	expect(await Promise.all(former)).toEqual(Array(2).fill("Error: Another model was chosen"));
	expect(await question).toBe("still asked");
	expect(engine.starts().map((start) => /(\w).gguf/.exec(start)?.[1])).toEqual(["a", "b", "a"]);
});

test("a question whose model makes room for another one is asked again", async () => {
	engine.script({ loadingMs: 60_000 });
	// Here the question itself has begun the load that is broken off, not a start before it.
	const question = infer(model, "still asked");
	await expect.poll(() => engine.starts()).toHaveLength(1);
	engine.script({});
	await server.start(engine.addModel("b.gguf"));
	expect(await question).toBe("still asked");
});

test("a stop ends the whole start, and whoever waits behind it", async () => {
	const vulkan = engine.installVulkan();
	vulkan.script({ loadingMs: 60_000 });
	const starts = [server.start(model), server.start(engine.addModel("b.gguf"))];
	const ends = Promise.allSettled(starts);
	// Both starts were asked for before either had its turn, so the first gives way to b without
	// loading, and the one process seen here is b's.
	await expect.poll(() => vulkan.notes().length).toBe(1);
	await server.stop();
	expect((await ends).map(({ status }) => status)).toEqual(["rejected", "rejected"]);
	expect(isAlive(vulkan.notes()[0]?.pid)).toBe(false);
	// A launch that was called off doesn't fall back to the processor's build.
	expect(engine.starts()).toEqual([]);
	// After a mere stop a new start would work; after this none does.
	await server.dispose();
	await expect(server.start(model)).rejects.toThrow("llama-server is not running");
});

/** As the chat does. */
const askDirectly = ({ port, key }: { port: number; key: string }) => {
	const init = { method: "POST", headers: { Authorization: `Bearer ${key}` } };
	const body = JSON.stringify({ messages: ask("directly") });
	// Goes past the manager, whose own set of answers doesn't know of it. That the server is busy
	// shows only when it is asked for its slots.
	return fetch(`http://127.0.0.1:${port}/v1/chat/completions`, { ...init, body });
};

test("it ends after a while without work, but never while it answers, whoever asked", async () => {
	// The idle time is shorter than the answer takes. The timer runs out after about 1000 ms,
	// finds the server busy and is set again, so the stop comes at about 2000 ms, when the answer
	// of 1500 ms is out.
	server = create(1000);
	engine.script({ answers: [{ afterMs: 1500 }] });
	const access = await server.start(model);
	expect((await askDirectly({ ...access, key: "" })).status).toBe(401); // other users and web pages
	expect((await askDirectly(access)).status).toBe(200);
	await expect.poll(() => server.getStatus()).toMatchObject({ running: false, port: null, backend: null });
	expect(await infer(model, "again")).toBe("again");
});

test("a better build, or the end of a deleted model, waits for the chat's answer", async () => {
	engine.script({ answers: [{ afterMs: 700 }] });
	const answer = askDirectly(await server.start(model));
	// Without this wait the server could look free before the question has reached it.
	await expect.poll(() => engine.requests()).toHaveLength(1);
	await server.stopWhenFree();
	expect((await answer).status).toBe(200);
});
