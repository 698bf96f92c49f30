import type { ChildProcess } from "node:child_process";
import { dirname } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { gracefulStopProcess } from "#helpers/app/processes/processUtils.ts";
import type { SidecarPidFile } from "#helpers/app/processes/sidecars.ts";
import { startProcess } from "#shell/processes/startProcess.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import type { Log } from "#utils/lib/log.ts";

const STARTUP_TIMEOUT_MS = 30_000;
const STARTUP_POLL_MS = 100;
/** A start that fails this soon was hopeless from the beginning, a missing driver for example. */
const EARLY_EXIT_MS = 10_000;
const SHOWN_ERRORS = 200;

export interface EngineProgram {
	/** In messages and in the log: "whisper-server". */
	title: string;
	/** Its file among the running servers: "whisper". */
	name: string;
	command: string;
	args: string[];
	env: NodeJS.ProcessEnv;
}

/** One run of a server program. What becomes of it hangs on it, so that its late end never touches the next run. */
export class EngineProcess {
	private readonly child: ChildProcess;
	private readonly startedAt = performance.now();
	private end: { code: number | null; signal: NodeJS.Signals | null; isEarly: boolean } | null = null;
	/** Its first words say what went wrong. */
	private errors = "";

	constructor(
		private readonly program: EngineProgram,
		private readonly pidFile: Pick<SidecarPidFile, "write" | "clear" | "readAll">,
		private readonly log: Log,
	) {
		const { title, name, command, args, env } = program;
		this.child = startProcess(command, args, {
			env,
			cwd: dirname(command),
			detached: process.platform !== "win32", // a group of its own, so that its children end with it
			stdio: ["ignore", "pipe", "pipe"],
			windowsHide: true,
		});
		pidFile.write(name, this.child.pid);
		this.child.stdout?.setEncoding("utf8").on("data", (text: string) => {
			log.debug(`${title} output`, text.trim(), name);
		});
		this.child.stderr?.setEncoding("utf8").on("data", (text: string) => {
			log.debug(`${title} error output`, text.trim(), name);
			if (this.errors.length < SHOWN_ERRORS) this.errors = (this.errors + text).trimStart();
		});
		this.child.on("error", (error) => {
			log.error(`${title} process error`, { error: error.message }, name);
			this.errors ||= error.message;
			if (this.child.pid === undefined) this._end(null, null); // it never ran: no exit follows
		});
		this.child.on("exit", (code, signal) => this._end(code, signal));
	}

	get pid(): number | undefined {
		return this.child.pid;
	}
	get hasEnded(): boolean {
		return this.end !== null;
	}
	get hasFailedEarly(): boolean {
		return this.end?.isEarly === true;
	}
	/** By a fault of its own: nobody asked it to end, neither we nor a system that runs out of memory. */
	get hasCrashed(): boolean {
		if (!this.end) return false;
		const { code, signal } = this.end;
		if (signal) return signal !== "SIGTERM" && signal !== "SIGKILL";
		return code !== 0 && code !== 1; // 1 is what a forced end leaves on Windows
	}
	get failure(): { exitCode: number | null; errors: string } {
		return { exitCode: this.end?.code ?? null, errors: this.errors.trim().slice(0, SHOWN_ERRORS) };
	}

	/** Done when the program answers. One that never does is left to the next stop. */
	async waitForReady(isAnswering: () => Promise<boolean>, cancelled: AbortSignal): Promise<void> {
		const { title } = this.program;
		const deadline = performance.now() + STARTUP_TIMEOUT_MS;
		while (performance.now() < deadline) {
			cancelled.throwIfAborted();
			if (this.end || this.child.killed) {
				const { exitCode, errors } = this.failure;
				const details = errors || (exitCode === null ? "" : `exit code: ${exitCode}`);
				throw new Error(`${title} process died during startup${details && `: ${details}`}`);
			}
			const hasAnswered = await isAnswering();
			cancelled.throwIfAborted();
			if (hasAnswered && !this.end) return;
			await sleep(STARTUP_POLL_MS);
		}
		throw new Error(`${title} failed to start within ${STARTUP_TIMEOUT_MS}ms`);
	}

	/** Never fails. */
	async stop(): Promise<void> {
		try {
			await gracefulStopProcess(this.child);
		} catch (error) {
			this.log.error(`Error stopping ${this.program.title}`, { error: errorMessage(error) });
		}
	}

	private _end(code: number | null, signal: NodeJS.Signals | null): void {
		this.end = { code, signal, isEarly: performance.now() - this.startedAt < EARLY_EXIT_MS };
		const { name, title } = this.program;
		this.log.debug(`${title} process exited`, { code, signal }, name);
		const isOurs = this.pidFile.readAll().some((file) => file.name === name && file.pid === this.child.pid);
		if (isOurs) this.pidFile.clear(name);
	}
}
