/*
 * Checks that servers left by a crash are ended at the next start and that running ones are
 * stopped at shutdown. Node processes with a chosen title play the leftovers, each recorded by
 * number in a data folder that is new for every test. The log consists of mocks, so exact messages
 * can be compared.
 */
import { once } from "node:events";
import { existsSync, readdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { killProcess, startProcess } from "#shell/processes/startProcess.ts";
import { temporaryFolder } from "#testing/temporaryFolder.ts";
import { reapStaleSidecars, SidecarPidFile, SidecarRegistry } from "./sidecars.ts";

let dataPath: string;
let pidFile: SidecarPidFile;
const log = {
	warn: vi.fn<(text: string, meta?: unknown) => void>(),
	error: vi.fn<(text: string, meta?: unknown) => void>(),
};
beforeEach(() => {
	vi.clearAllMocks();
	dataPath = temporaryFolder();
	pidFile = new SidecarPidFile(dataPath);
});

/** Left behind by a run that crashed. `title` is what `ps` shows. */
async function leaveServer(name: string, title: string) {
	// The title is set before "ready" is printed, so the process already carries it when the
	// number is recorded. The interval keeps it alive.
	const script = `process.title = ${JSON.stringify(title)}; console.log("ready"); setInterval(() => {}, 1000)`;
	const server = startProcess(process.execPath, ["-e", script], { stdio: ["ignore", "pipe", "inherit"] });
	onTestFinished(() => killProcess(server, "SIGKILL"));
	await once(server.stdout!, "data");
	pidFile.write(name, server.pid);
	return server;
}

test("a leftover server is ended; a stranger that got its number is not", async () => {
	const server = await leaveServer("whisper", "whisper-server");
	const stranger = await leaveServer("llama", "editor");
	// No expected command line is known for "onnx", so it is spared although it runs. "llama" is
	// spared because "editor" doesn't contain "llama-server".
	const unknown = await leaveServer("onnx", "onnx");
	pidFile.write("parakeet", 2 ** 22 + 1); // above every process number of Linux
	// Listens before the reaping, since the server may close while the later entries are still
	// being looked at.
	const ended = once(server, "close");
	await reapStaleSidecars(pidFile, log);
	await ended;
	expect(server.signalCode).toBe("SIGTERM");
	expect(log.warn.mock.calls).toEqual([["Reaping stale sidecar", { name: "whisper", pid: server.pid }]]);
	expect([stranger, unknown].map(({ exitCode, signalCode }) => exitCode ?? signalCode)).toEqual([null, null]);
	// Every record goes, also those of processes that were spared.
	expect(readdirSync(join(dataPath, "sidecar-pids"))).toEqual([]);
});

test("files without a usable number are passed over", () => {
	expect(pidFile.readAll()).toEqual([]);
	pidFile.write("failed", undefined);
	expect(existsSync(join(dataPath, "sidecar-pids"))).toBe(false);
	pidFile.write("good", 12);
	const contents = { "zero.pid": "0", "text.pid": "x", "part.pid": "1.5", "notes.txt": "3" };
	for (const [name, text] of Object.entries(contents))
		writeFileSync(join(dataPath, "sidecar-pids", name), text);
	expect(pidFile.readAll()).toEqual([{ name: "good", pid: 12 }]);
});

test("all servers are stopped, although one fails and one never answers", async () => {
	const registry = new SidecarRegistry(log, 20);
	const stopped: string[] = [];
	registry.register("whisper", () => {
		throw new Error("stuck");
	});
	// This never settles, so only the limit of 20 ms lets the shutdown return, and nothing is
	// logged for it.
	registry.register("parakeet", () => new Promise(() => {}));
	registry.register("llama", async () => void stopped.push("llama"));
	await registry.shutdownAll();
	expect(stopped).toEqual(["llama"]);
	expect(log.error.mock.calls).toEqual([["sidecar stop failed", { name: "whisper", error: "stuck" }]]);
});
