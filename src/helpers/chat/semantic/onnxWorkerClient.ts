/*
 * Sends requests to the child process that runs the ONNX models and matches the replies to them by
 * id. A request stays in `pending` until `_take` removes it for whatever comes first: its reply,
 * the time limit, a failed send, a full queue or the end of the process. After a crash, `refusal`
 * turns requests away until a timer has started the process again. Five crashes without a result
 * between them are waited for; the sixth is final.
 */
import type { ChildProcess } from "node:child_process";
import { once } from "node:events";
import { join } from "node:path";
import { createInterface } from "node:readline";
import { killProcess, startProcess } from "#shell/processes/startProcess.ts";
import type { ShellApp } from "#types/shell.ts";
import type { Log } from "#utils/lib/log.ts";
import type { OnnxMethod, OnnxMethods, OnnxReply, OnnxRequest } from "#workers/onnxMessages.ts";

const REQUEST_TIMEOUT_MS = 30_000;
const MAX_PENDING_REQUESTS = 1000;
/** After the first crash in a row, the second … After the last one it is given up. */
const RESPAWN_BACKOFF_MS = [1000, 2000, 4000, 8000, 16_000];
const SHUTDOWN_TIMEOUT_MS = 5000;
/** Models lie outside of it. */
const HEAP_MB = 512;
const scope = "embeddings";

export class WorkerCrashedError extends Error {}
export class WorkerOverloadedError extends Error {}

interface Waiting {
	resolve(result: unknown): void;
	reject(error: Error): void;
	timer: NodeJS.Timeout;
}

export const onnxProgram = ({ appPath }: Pick<ShellApp, "appPath">): string =>
	join(appPath, "dist", "main", "onnxWorker.js");

/** Models run in a process of their own, which starts with the first request: a crash costs only what it was asked. */
export class OnnxWorkerClient {
	private child: ChildProcess | null = null;
	/** In the order in which they were asked. */
	private readonly pending = new Map<number, Waiting>();
	/**
	 * Requests count from 1; 0 is left to the shutdown message, for which nobody waits.
	 */
	private lastId = 0;
	private crashCount = 0;
	private generation = 0;
	/** Why nothing can be asked at the moment, or ever again. */
	private refusal: "worker restarting" | "worker unavailable" | "worker shutting down" | null = null;
	private respawnTimer: NodeJS.Timeout | undefined;

	constructor(private readonly needs: { program: string; dataPath: string; log: Log }) {}

	/** Grows with every end of the process. With it go the models that it had loaded. */
	getGeneration(): number {
		return this.generation;
	}

	request<M extends OnnxMethod>(
		method: M,
		payload: Parameters<OnnxMethods[M]>[0],
	): Promise<ReturnType<OnnxMethods[M]>> {
		if (this.refusal) return Promise.reject(new WorkerCrashedError(this.refusal));
		// A Map keeps the order of insertion, so its first key has waited longest. With 1000
		// waiting, that one fails and the new one gets in.
		const [oldest] = this.pending.keys();
		if (oldest !== undefined && this.pending.size >= MAX_PENDING_REQUESTS)
			this._take(oldest)?.reject(new WorkerOverloadedError("ONNX worker request queue full"));
		const id = ++this.lastId;
		return new Promise((resolve, reject) => {
			// Made up front, so its stack leads to whoever asked and not to a timer.
			const timeout = new Error(`onnx worker request timeout: ${method}`);
			// The time runs from the asking, so a request held up behind others can fail before
			// its turn. The worker isn't told; its late reply finds no entry.
			const timer = setTimeout(() => this._take(id)?.reject(timeout), REQUEST_TIMEOUT_MS);
			this.pending.set(id, { resolve: resolve as Waiting["resolve"], reject, timer });
			this.child ??= this._spawn();
			this.child.send({ id, method, payload } satisfies OnnxRequest, (error) => {
				if (error) this._take(id)?.reject(error);
			});
		});
	}

	/** For good. Never fails. */
	async stop(): Promise<void> {
		// Has to come first: with a refusal set, the exit that follows neither counts as a crash
		// nor plans a restart.
		this.refusal = "worker shutting down";
		clearTimeout(this.respawnTimer);
		const { child } = this;
		if (!child) return;
		// After five seconds the signal makes `once` reject, and the process is killed.
		const ended = once(child, "exit", { signal: AbortSignal.timeout(SHUTDOWN_TIMEOUT_MS) });
		child.send({ id: 0, method: "shutdown" } satisfies OnnxRequest, () => {}); // it may end just now
		await ended.catch(() => killProcess(child, "SIGKILL"));
	}

	/**
	 * Whoever takes an entry settles it. As an id can be taken just once, no request is settled
	 * twice or leaves its timer running; an unknown id gives undefined.
	 */
	private _take(id: number): Waiting | undefined {
		const waiting = this.pending.get(id);
		clearTimeout(waiting?.timer);
		this.pending.delete(id);
		return waiting;
	}

	private _spawn(): ChildProcess {
		const { program, dataPath, log } = this.needs;
		const child = startProcess(process.execPath, [`--max-old-space-size=${HEAP_MB}`, program], {
			env: { ...process.env, CORVALEN_ONNX_WORKER_LOG: join(dataPath, "logs", "onnx-worker.log") },
			serialization: "advanced",
			stdio: ["ignore", "pipe", "pipe", "ipc"],
			windowsHide: true,
		});
		// Both pipes have to be read, since a full one would hold up the worker.
		for (const input of [child.stdout, child.stderr])
			if (input)
				createInterface({ input }).on("line", (line) => {
					if (line) log.warn("onnx worker stderr", { line }, scope);
				});
		child.on("message", (reply: OnnxReply) => this._answer(reply));
		// A failed start is no crash: the generation stays, no wait follows, and the next request
		// tries to start the process again.
		child.on("error", (error) => {
			if (child.pid === undefined) this._end(child, error); // it never ran: no exit follows
		});
		child.on("exit", (code) => this._exit(child, code));
		log.debug("onnx worker spawned", { pid: child.pid }, scope);
		return child;
	}

	private _answer(reply: OnnxReply): void {
		const waiting = this._take(reply.id);
		if (!waiting) return; // it came too late
		if (reply.error) return waiting.reject(new Error(reply.error.message));
		// Only a result ends the row of crashes; an error reply leaves the count as it is.
		this.crashCount = 0;
		waiting.resolve(reply.result);
	}

	private _end(child: ChildProcess, reason: Error): void {
		if (this.child === child) this.child = null;
		for (const id of this.pending.keys()) this._take(id)?.reject(reason);
	}

	private _exit(child: ChildProcess, code: number | null): void {
		const { log } = this.needs;
		this.generation++;
		log.warn("onnx worker exited", { code, pending: this.pending.size, refusal: this.refusal }, scope);
		// Whoever is rejected here goes on only after this method has run through, and so already
		// meets the refusal set below.
		this._end(child, new WorkerCrashedError("ONNX worker crashed"));
		// After an exit with code 0 the next request simply starts a new process. Death by a
		// signal gives null as the code and counts as a crash.
		if (this.refusal || code === 0) return;
		// The first crash reads index 0 and waits 1000 ms, the fifth reads index 4 and waits
		// 16,000; the sixth reads past the end and gets undefined.
		const delay = RESPAWN_BACKOFF_MS[this.crashCount++];
		if (delay === undefined) {
			this.refusal = "worker unavailable";
			log.error("onnx worker giving up", { crashes: this.crashCount }, scope);
			return;
		}
		this.refusal = "worker restarting";
		log.info("onnx worker respawn scheduled", { delay, crashes: this.crashCount }, scope);
		this.respawnTimer = setTimeout(() => {
			this.refusal = null;
			this.child ??= this._spawn();
		}, delay);
	}
}
