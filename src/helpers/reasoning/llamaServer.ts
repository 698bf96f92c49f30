import { existsSync } from "node:fs";
import { basename } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { engineEnvironment } from "#helpers/app/processes/engineEnvironment.ts";
import { type EngineEnd, type EngineProcess, QUIT_LIMIT_MS } from "#helpers/app/processes/engineProcess.ts";
import { IdleError, requestLocal } from "#helpers/app/processes/localRequest.ts";
import type { SidecarPidFile } from "#helpers/app/processes/sidecars.ts";
import { startEngine } from "#helpers/app/processes/startEngine.ts";
import type { LlamaServerStatus } from "#types/engines.ts";
import type { ShellApp } from "#types/shell.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import type { Log } from "#utils/lib/log.ts";
import type { ChatMessage, ModelAnswer } from "#utils/reasoning/providerWire.ts";
import { findLlamaBuilds, type LlamaBuild } from "./llamaBuilds.ts";
import { type InferenceOptions, readReply, requestBody } from "./llamaWire.ts";

const PORTS = [8200, 8220] as const;
const START_LIMIT_MS = 60_000;
const HEALTH_CHECK_INTERVAL_MS = 5000;
const HEALTH_CHECK_TIMEOUT_MS = 2000;
const HEALTH_CHECK_FAILURE_THRESHOLD = 3;
const IDLE_TIMEOUT_MS = 300_000;
const BUSY_POLL_MS = 200;
/** It says nothing until its answer is there. Who asks knows how long that is worth waiting for. */
const REQUEST_IDLE_LIMIT_MS = 3_600_000;
const SHOWN_OUTPUT = 800;
const hostname = "127.0.0.1";
const NOT_RUNNING = "llama-server is not running";
const scope = "llama";

export interface LlamaStartOptions {
	/** Tokens; the model's own window when absent. */
	contextSize?: number;
	threads?: number;
}
export type LlamaAccess = Pick<EngineProcess, "port" | "key">;
interface Server {
	run: EngineProcess;
	modelPath: string;
	contextSize: number | null;
	backend: LlamaBuild["backend"];
	isReady: boolean;
	/** Requests that it works on. */
	answers: Set<Promise<unknown>>;
}
interface LlamaNeeds {
	app: Pick<ShellApp, "appPath" | "resourcesPath" | "dataPath">;
	pidFile: Pick<SidecarPidFile, "write" | "clear" | "readAll">;
	log: Log;
	idleTimeoutMs?: number;
}

class ModelLeft extends Error {
	override message = "Another model was chosen";
}

/** llama.cpp's server as a child process, with one model at a time. */
export class LlamaServerManager {
	private server: Server | null = null;
	/** Starts and planned stops, one after the other: none is answered by a server that was started for another. */
	private turns: Promise<unknown> = Promise.resolve();
	private callOff = new AbortController();
	/** The start that was asked for last, until it is over. Until then no other model is loaded. */
	private next: { modelPath: string } | null = null;
	/** What is being loaded. */
	private load: { modelPath: string; leave: AbortController } | null = null;
	private healthCheckInterval: NodeJS.Timeout | undefined;
	private idleTimer: NodeJS.Timeout | undefined;

	constructor(private readonly needs: LlamaNeeds) {}

	isAvailable(): boolean {
		return findLlamaBuilds(this.needs.app).length > 0;
	}
	getStatus(): LlamaServerStatus {
		const { run, modelPath = null, contextSize = null, backend = null } = this.server ?? {};
		return {
			available: this.isAvailable(),
			running: this._isReady(),
			port: run?.port ?? null,
			modelPath,
			modelName: modelPath && basename(modelPath, ".gguf"),
			contextSize,
			backend,
			gpuAccelerated: backend === "vulkan" || backend === "metal",
		};
	}

	/**
	 * Leaves a server alone that runs this model with at least this window. Answers what others need to ask it. Nobody waits
	 * until another model is loaded that was chosen before.
	 */
	start(modelPath: string, options: LlamaStartOptions = {}): Promise<LlamaAccess> {
		const next = { modelPath };
		this.next = next;
		if (this.load && this.load.modelPath !== modelPath) this.load.leave.abort(new ModelLeft());
		const started = this._inTurn(async (cancelled) => {
			const { port, key } = (await this._serve(modelPath, options, cancelled)).run;
			return { port, key };
		});
		const end = () => {
			if (this.next === next) this.next = null;
		};
		started.then(end, end);
		return started.catch(async (error: unknown) => {
			if (error instanceof ModelLeft) await this.turns; // a window that asked for it hears of the other choice meanwhile
			throw error;
		});
	}

	/**
	 * Starts the server if need be, and hands out the answer that is on its way, in an object: the wait for the start ends
	 * before the one for the answer. No other start takes the server away from under it.
	 *
	 * @param signal ends the question. A load that has begun goes on: whoever asks next needs the same model.
	 */
	ask(
		modelPath: string,
		start: LlamaStartOptions,
		messages: ChatMessage[],
		options: InferenceOptions = {},
		signal?: AbortSignal,
	): Promise<{ answer: Promise<ModelAnswer> }> {
		return this._inTurn(async (cancelled) => {
			signal?.throwIfAborted();
			try {
				const server = await this._serve(modelPath, start, cancelled);
				signal?.throwIfAborted();
				return { answer: this._ask(server, messages, options, signal) };
			} catch (error) {
				if (!(error instanceof ModelLeft)) throw error;
				signal?.throwIfAborted();
				const again = this.ask(modelPath, start, messages, options, signal); // behind the other one
				return { answer: again.then(({ answer }) => answer) };
			}
		});
	}

	/** At once, whoever it may be answering. Also calls off every start. */
	async stop(limitMs?: number): Promise<void> {
		const { callOff } = this;
		this.callOff = new AbortController();
		callOff.abort(new Error(NOT_RUNNING));
		await Promise.all([this.turns, this._stopServer(limitMs)]);
	}
	/** The application quits: no later start leaves a server behind. */
	async dispose(): Promise<void> {
		const stopped = this.stop(QUIT_LIMIT_MS);
		this.callOff.abort(new Error(NOT_RUNNING));
		await stopped;
	}
	/**
	 * Once the running answers are there, also those to windows, which only another model doesn't wait for: somebody has just
	 * chosen that. Nothing starts before the work is done that needs it stopped.
	 */
	stopWhenFree(work: () => Promise<void> = async () => {}): Promise<void> {
		return this._inTurn(async (cancelled) => {
			await this._waitUntilFree(cancelled);
			while (this.server && this._isReady() && (await isBusy(this.server.run))) await sleep(BUSY_POLL_MS);
			cancelled.throwIfAborted();
			await this._stopServer();
			await work();
		});
	}

	private _inTurn<T>(step: (cancelled: AbortSignal) => Promise<T>): Promise<T> {
		const cancelled = this.callOff.signal;
		const result = this.turns.then(() => {
			cancelled.throwIfAborted();
			return step(cancelled);
		});
		this.turns = result.catch(() => {}); // its caller hears of it
		return result;
	}

	private async _serve(
		modelPath: string,
		{ contextSize: wanted, threads = 4 }: LlamaStartOptions,
		cancelled: AbortSignal,
	): Promise<Server> {
		const contextSize = wanted && wanted > 0 && Number.isFinite(wanted) ? Math.floor(wanted) : null;
		const { server } = this;
		if (server && this._isReady() && server.modelPath === modelPath) {
			const isLargeEnough = (contextSize ?? 0) <= (server.contextSize ?? 0);
			if (isLargeEnough && (await server.run.hasPortAlone())) {
				this._armIdleTimer(server);
				return server;
			}
			if (!isLargeEnough) {
				const windows = { from: server.contextSize, to: contextSize };
				this.needs.log.info("Restarting llama-server for a larger context window", windows, scope);
			}
		}
		await this._waitUntilFree(cancelled);
		if (this.next && this.next.modelPath !== modelPath) throw new ModelLeft();
		const leave = new AbortController();
		this.load = { modelPath, leave };
		const unwanted = AbortSignal.any([cancelled, leave.signal]);
		try {
			await this._stopServer();
			unwanted.throwIfAborted();
			return await this._launch({ modelPath, contextSize, threads }, unwanted);
		} finally {
			this.load = null;
		}
	}

	private async _launch(
		wanted: { modelPath: string; contextSize: number | null; threads: number },
		cancelled: AbortSignal,
	): Promise<Server> {
		const { log, app } = this.needs;
		const { modelPath, contextSize } = wanted;
		const builds = findLlamaBuilds(app);
		if (builds.length === 0) throw new Error("llama-server binary not found");
		if (!existsSync(modelPath)) throw new Error(`Model file not found: ${modelPath}`);
		for (const { backend, command } of builds) {
			const program = {
				title: "llama-server",
				name: "llama",
				command,
				args: (port: number) => serverArguments({ ...wanted, port, backend }),
				env: engineEnvironment(command, process.env.INTELLIGENCE_GPU_INDEX),
				keyName: "LLAMA_API_KEY",
				ports: PORTS,
				startLimitMs: START_LIMIT_MS,
				isAnswering,
				explainEnd,
			};
			try {
				const run = await startEngine(program, this.needs, cancelled);
				if (cancelled.aborted) await run.stop();
				cancelled.throwIfAborted();
				const server = { run, modelPath, contextSize, backend, isReady: true, answers: new Set<never>() };
				this.server = server;
				this._startHealthCheck(server);
				this._armIdleTimer(server);
				const facts = { port: run.port, model: basename(modelPath), backend };
				log.info("llama-server started successfully", facts, scope);
				return server;
			} catch (error) {
				if (backend !== "vulkan" || cancelled.aborted) throw error;
				log.warn("Vulkan backend failed, falling back to CPU", { error: errorMessage(error) }, scope);
			}
		}
		throw new Error("No CPU llama-server binary available");
	}

	private async _ask(
		server: Server,
		messages: ChatMessage[],
		options: InferenceOptions,
		signal: AbortSignal | undefined,
	): Promise<ModelAnswer> {
		const bytes = Buffer.from(JSON.stringify(requestBody(messages, options)));
		const sent = requestLocal({
			hostname,
			port: server.run.port,
			key: server.run.key,
			path: "/v1/chat/completions",
			idleLimitMs: REQUEST_IDLE_LIMIT_MS,
			body: { type: "application/json", bytes },
			signal,
		});
		server.answers.add(sent);
		clearTimeout(this.idleTimer);
		try {
			const { status, text } = await sent.catch((error: unknown) => {
				signal?.throwIfAborted();
				if (error instanceof IdleError) throw new Error("llama-server request timed out");
				throw new Error(`llama-server request failed: ${errorMessage(error)}`);
			});
			if (status !== 200) throw new Error(`llama-server returned status ${status}: ${text}`);
			return readReply(text, options);
		} finally {
			server.answers.delete(sent);
			this._armIdleTimer(server);
		}
	}

	private _isReady(): boolean {
		return this.server?.isReady === true && !this.server.run.hasEnded;
	}
	/** One that doesn't answer any more isn't waited for. */
	private async _waitUntilFree(cancelled: AbortSignal): Promise<void> {
		const { server } = this;
		if (!server || !this._isReady()) return;
		const calledOff = new Promise((resolve) => {
			cancelled.addEventListener("abort", resolve, { once: true });
		});
		await Promise.race([Promise.allSettled(server.answers), calledOff]);
		cancelled.throwIfAborted();
	}

	private _startHealthCheck(server: Server): void {
		clearInterval(this.healthCheckInterval);
		let failures = 0;
		const check = async () => {
			failures = (await isHealthy(server.run.port)) ? 0 : failures + 1;
			if (this.server !== server || failures < HEALTH_CHECK_FAILURE_THRESHOLD) return;
			this.needs.log.warn("llama-server health check failed", { failures }, scope);
			server.isReady = false; // for good: the next start replaces it
		};
		this.healthCheckInterval = setInterval(() => {
			if (server.run.hasEnded) clearInterval(this.healthCheckInterval);
			else void check();
		}, HEALTH_CHECK_INTERVAL_MS).unref();
	}

	private _armIdleTimer(server: Server): void {
		if (this.server !== server) return;
		const { idleTimeoutMs = IDLE_TIMEOUT_MS, log } = this.needs;
		clearTimeout(this.idleTimer);
		const timer = setTimeout(() => {
			const stop = this._inTurn(async () => {
				if (this.idleTimer !== timer || this.server !== server) return; // used again meanwhile
				if (server.answers.size > 0 || (await isBusy(server.run))) return this._armIdleTimer(server);
				const facts = { idleTimeoutMs, model: basename(server.modelPath) };
				log.info("llama-server idle timeout reached, stopping to free VRAM", facts, scope);
				await this._stopServer();
			});
			stop.catch(() => {}); // called off by another stop
		}, idleTimeoutMs).unref();
		this.idleTimer = timer;
	}

	private async _stopServer(limitMs?: number): Promise<void> {
		clearInterval(this.healthCheckInterval);
		clearTimeout(this.idleTimer);
		const { server } = this;
		if (!server) return;
		server.isReady = false;
		await server.run.stop(limitMs);
		if (this.server === server) this.server = null;
	}
}

interface ServerArguments {
	modelPath: string;
	port: number;
	threads: number;
	contextSize: number | null;
	backend: LlamaBuild["backend"];
}
function serverArguments({ modelPath, port, threads, contextSize, backend }: ServerArguments): string[] {
	const base = ["--model", modelPath, "--host", hostname, "--port", `${port}`, "--threads", `${threads}`];
	const window = contextSize === null ? [] : ["--ctx-size", `${contextSize}`];
	return [...base, "--jinja", ...window, ...(backend === "cpu" ? [] : ["--n-gpu-layers", "99"])];
}

function explainEnd({ code, signal, output }: EngineEnd): string {
	const ending = signal ? ` (signal: ${signal})` : code === null ? "" : ` (exit code: ${code})`;
	const hint =
		signal === "SIGKILL"
			? " — the process was killed by the OS, likely due to insufficient memory. Try a smaller/more quantized model, or close other programs."
			: "";
	const words = output.trim().slice(-SHOWN_OUTPUT);
	return `llama-server process died during startup${ending}${hint}${words && `\nProcess output: ${words}`}`;
}

/** Several gigabytes on a slow disk take minutes. */
const isAnswering = (port: number): Promise<boolean | "loading"> =>
	requestLocal({ hostname, port, path: "/health", idleLimitMs: HEALTH_CHECK_TIMEOUT_MS }).then(
		({ status }) => status === 200 || (status === 503 && "loading"),
		() => false,
	);
const isHealthy = async (port: number): Promise<boolean> => (await isAnswering(port)) === true;

/** Windows also talk to its port, past us. A server that doesn't say what it does may be stopped. */
async function isBusy({ port, key }: LlamaAccess): Promise<boolean> {
	try {
		const { text } = await requestLocal({
			hostname,
			port,
			key,
			path: "/slots",
			idleLimitMs: HEALTH_CHECK_TIMEOUT_MS,
		});
		const slots: unknown = JSON.parse(text);
		return Array.isArray(slots) && slots.some((slot) => slot?.is_processing === true);
	} catch {
		return false;
	}
}
