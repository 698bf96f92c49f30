/*
 * Starts the vector database as a child process, watches over it and sends it HTTP requests on
 * this computer. `start` puts a running process into `server` and `stop` takes it out, while a
 * timer asks every five seconds whether it still answers. A failed check only marks the server:
 * requests are then refused until `start` is called, which stops the old process and begins
 * another. The data lies in the cache folder, where `deleteData` removes it.
 */
import { mkdirSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { resolveBinaryPath } from "#helpers/app/processes/binaries.ts";
import type { EngineNeeds, EngineProcess, EngineProgram } from "#helpers/app/processes/engineProcess.ts";
import { requestLocal } from "#helpers/app/processes/localRequest.ts";
import { SingleStart } from "#helpers/app/processes/singleStart.ts";
import { startEngine } from "#helpers/app/processes/startEngine.ts";
import { getCacheRoot } from "#helpers/speech/modelFiles.ts";
import type { ShellApp } from "#types/shell.ts";

const PORTS = [6333, 6350] as const;
const STARTUP_TIMEOUT_MS = 30_000;
const HEALTH_CHECK_INTERVAL_MS = 5000;
const HEALTH_CHECK_TIMEOUT_MS = 2000;
const REQUEST_IDLE_LIMIT_MS = 30_000;
const LOCALHOST = "127.0.0.1";
const NOT_RUNNING = "qdrant is not running";
const scope = "qdrant";

const getStorageDir = (): string => join(getCacheRoot(), "qdrant-data");
const qdrantProgram = (): string =>
	`qdrant-${process.platform}-${process.arch}${process.platform === "win32" ? ".exe" : ""}`;

/** Any answer will do, also an error. */
const isAnswering = (port: number): Promise<boolean> =>
	requestLocal({ hostname: LOCALHOST, port, path: "/healthz", idleLimitMs: HEALTH_CHECK_TIMEOUT_MS }).then(
		() => true,
		() => false,
	);

/** The vector database as a child process. Its data outlives it. */
export class QdrantManager {
	/**
	 * For one server, `isReady` goes from true to false and not back; a new start brings a new
	 * object.
	 */
	private server: { process: EngineProcess; isReady: boolean } | null = null;
	private readonly starts = new SingleStart(NOT_RUNNING);
	private healthTimer: NodeJS.Timeout | undefined;

	constructor(private readonly needs: EngineNeeds & { app: Pick<ShellApp, "appPath" | "resourcesPath"> }) {}

	getBinaryPath(): string | null {
		return resolveBinaryPath(qdrantProgram(), this.needs.app);
	}
	isReady(): boolean {
		// `hasEnded` is asked too, so that a dead process is noticed before the next health check.
		return this.server?.isReady === true && !this.server.process.hasEnded;
	}
	getStatus(): { available: boolean; running: boolean; port: number | null } {
		// A server that failed its check keeps its port here, so a port alone doesn't mean that it
		// is running.
		const port = this.server?.process.port ?? null;
		return { available: this.getBinaryPath() !== null, running: this.isReady(), port };
	}

	start(): Promise<void> {
		return this.starts.run(async (cancelled) => {
			if (this.isReady()) return;
			// The old process has to be gone before another works on the same storage folder. As
			// this takes time, the cancellation is looked at once more afterwards.
			await this._stopServer();
			cancelled.throwIfAborted();
			const child = await startEngine(this._program(), this.needs, cancelled);
			const server = { process: child, isReady: true };
			this.server = server;
			// The check is given this very server, so that one still waiting during a restart
			// can't mark the new server as failed. `unref` lets the application end in spite of
			// the timer.
			this.healthTimer = setInterval(() => void this._check(server), HEALTH_CHECK_INTERVAL_MS).unref();
			this.needs.log.info("qdrant started successfully", { port: child.port }, scope);
		});
	}

	/** What a database answers. Whatever else listens on its port by now gets nothing. */
	async request(method: string, path: string, body?: object): Promise<unknown> {
		const child = this.server?.process;
		if (!child || !this.isReady() || !(await child.hasPortAlone())) throw new Error(NOT_RUNNING);
		const { status, text } = await requestLocal({
			hostname: LOCALHOST,
			port: child.port,
			method,
			path,
			idleLimitMs: REQUEST_IDLE_LIMIT_MS,
			...(body && { body: { type: "application/json", bytes: Buffer.from(JSON.stringify(body)) } }),
		});
		if (status < 200 || status > 299) throw new Error(`qdrant returned status ${status}: ${text}`);
		return (JSON.parse(text) as { result: unknown }).result;
	}

	/** Also calls off a start. */
	async stop(): Promise<void> {
		// The start goes first: one still under way could otherwise put up a server after
		// `_stopServer` had found none.
		await this.starts.cancel();
		await this._stopServer();
	}

	async deleteData(): Promise<void> {
		// The database has to let go of its files before they are deleted. With `force`, a folder
		// that doesn't exist is no error.
		await this.stop();
		rmSync(getStorageDir(), { recursive: true, force: true });
	}

	private async _stopServer(): Promise<void> {
		clearInterval(this.healthTimer);
		const { server } = this;
		// Emptied before the wait, so that requests are refused while the process is still ending.
		this.server = null;
		await server?.process.stop();
	}

	/** One that has failed once is replaced by the next start. */
	private async _check(server: NonNullable<QdrantManager["server"]>): Promise<void> {
		if (server.process.hasEnded) return clearInterval(this.healthTimer);
		// The timer goes on asking a server that has failed, but the warning is logged once, and a
		// later answer doesn't make it ready again.
		if ((await isAnswering(server.process.port)) || !server.isReady) return;
		server.isReady = false;
		this.needs.log.warn("qdrant health check failed", undefined, scope);
	}

	private _program(): EngineProgram {
		const command = this.getBinaryPath();
		if (!command) throw new Error("qdrant binary not found");
		const storageDir = getStorageDir();
		const config = join(storageDir, "config.yaml");
		mkdirSync(storageDir, { recursive: true });
		return {
			title: "qdrant",
			name: "qdrant",
			command,
			// The port stands in the file and not among the arguments, so the file can be written
			// only once a port has been chosen.
			args: (port) => {
				writeFileSync(config, describeServer(storageDir, port));
				return ["--config-path", config];
			},
			cwd: storageDir,
			env: process.env,
			ports: PORTS,
			startLimitMs: STARTUP_TIMEOUT_MS,
			isAnswering,
		};
	}
}

/**
 * The port after the given one goes to gRPC: with 6340 for HTTP it is 6341, so a start needs two
 * neighbouring ports.
 */
const describeServer = (storageDir: string, port: number): string =>
	[
		"storage:",
		`  storage_path: ${storageDir}/storage`,
		"service:",
		`  host: ${LOCALHOST}`,
		`  http_port: ${port}`,
		`  grpc_port: ${port + 1}`,
		"",
	].join("\n");
