import { type ChildProcess } from "node:child_process";
import { randomUUID } from "node:crypto";
import { once } from "node:events";
import { statSync } from "node:fs";
import { dirname } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { startProcess } from "#shell/processes/startProcess.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import type { Log } from "#utils/lib/log.ts";
import { lastWords } from "#utils/speech/lastWords.ts";
import { findPortOwner } from "./portOwner.ts";
import { gracefulStopProcess } from "./processUtils.ts";
import type { SidecarPidFile } from "./sidecars.ts";

const STARTUP_POLL_MS = 100;
/** A start that fails this soon was hopeless from the beginning, a missing driver for example. */
const EARLY_EXIT_MS = 10_000;
/** Its last words are read so long after its end, should a child of its own hold the pipe open. */
const LAST_WORDS_MS = 500;
const KEPT_OUTPUT = 4000;
/** When the application quits: a server that hangs, or is still at work, has nothing to save. */
export const QUIT_LIMIT_MS = 1000;

export interface EngineProgram {
	/** In messages and in the log: "whisper-server". */
	title: string;
	/** Its file among the running servers: "whisper". */
	name: string;
	command: string;
	args: (port: number) => string[];
	/** Where it runs; its own folder when absent. */
	cwd?: string;
	env: NodeJS.ProcessEnv;
	/** The variable in which it looks for its key: a command line can be read by every user of the computer. */
	keyName?: string;
	ports: readonly [first: number, last: number];
	startLimitMs: number;
	/** Some take their port before they are ready. One that says "loading" gets the time that it needs. */
	isAnswering: (port: number) => Promise<boolean | "loading">;
	/** What its end before it was ready is called, instead of its last words alone. */
	explainEnd?: (end: EngineEnd) => string;
}
export interface EngineEnd {
	code: number | null;
	signal: NodeJS.Signals | null;
	/** The last of what it printed as errors. */
	output: string;
}
export interface EngineNeeds {
	pidFile: Pick<SidecarPidFile, "write" | "clear" | "readAll">;
	log: Log;
}

const changedAt = (file: string) => statSync(file, { throwIfNoEntry: false })?.mtimeMs;

/** The program ended instead of getting ready. */
export class EngineEnded extends Error {
	constructor(
		message: string,
		readonly exitCode: number | null,
		readonly isEarly: boolean,
	) {
		super(message);
	}
}
/** Another program has its port, or shares it. */
export class PortTaken extends Error {}

/** One run of a server program. What becomes of it hangs on it, so that its late end never touches the next run. */
export class EngineProcess {
	/** Whoever asks it shows this: other users and the pages of a browser reach its port, too. */
	readonly key = randomUUID();
	private readonly builtAt: number | undefined;
	private readonly child: ChildProcess;
	private readonly startedAt = performance.now();
	private readonly closed: Promise<unknown>;
	private end: { code: number | null; signal: NodeJS.Signals | null; isEarly: boolean } | null = null;
	private errors = "";

	constructor(
		private readonly program: EngineProgram,
		readonly port: number,
		private readonly needs: EngineNeeds,
	) {
		const { title, name, command, args, env, keyName, cwd = dirname(command) } = program;
		const { log, pidFile } = needs;
		this.builtAt = changedAt(command);
		this.child = startProcess(command, args(port), {
			// Its threads would wait for each other in busy loops: on a busy computer 10 s for an answer of 0.3 s.
			env: { OMP_WAIT_POLICY: "passive", ...env, ...(keyName && { [keyName]: this.key }) },
			cwd,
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
			this.errors = (this.errors + text).slice(-KEPT_OUTPUT);
		});
		this.closed = once(this.child, "close").catch(() => {}); // an error is handled below
		this.child.on("error", (error) => {
			log.error(`${title} process error`, { error: error.message }, name);
			this.errors ||= error.message;
			if (this.child.pid === undefined) this._end(null, null); // it never ran: no exit follows
		});
		this.child.on("exit", (code, signal) => this._end(code, signal));
	}

	get hasEnded(): boolean {
		return this.end !== null;
	}

	/** A newer build has taken the place of its program. */
	get isOutdated(): boolean {
		return (changedAt(this.program.command) ?? this.builtAt) !== this.builtAt;
	}

	/** Whether everything that is sent to its port reaches it, and nobody else. */
	async hasPortAlone(): Promise<boolean> {
		return (await findPortOwner(this.port, this.child.pid)) === "process";
	}

	async waitForReady(cancelled: AbortSignal): Promise<void> {
		const { title, startLimitMs, isAnswering } = this.program;
		let deadline = performance.now() + startLimitMs;
		let wasTaken = false;
		while (performance.now() < deadline) {
			const owner = await findPortOwner(this.port, this.child.pid);
			const state = owner === "process" && (await isAnswering(this.port));
			cancelled.throwIfAborted();
			// Whoever looks for a free port holds it for a moment.
			if (owner === "others" && (wasTaken || this.end))
				throw new PortTaken(`${title} found port ${this.port} taken`);
			wasTaken = owner === "others";
			if (this.end) throw await this._explainEnd(this.end);
			if (state === true) return;
			if (state === "loading") deadline = performance.now() + startLimitMs;
			await sleep(STARTUP_POLL_MS);
		}
		throw new Error(`${title} failed to start within ${startLimitMs}ms`);
	}
	private async _explainEnd({ code, signal, isEarly }: NonNullable<EngineProcess["end"]>): Promise<Error> {
		await Promise.race([this.closed, sleep(LAST_WORDS_MS)]);
		const words = lastWords(this.errors);
		const details = words || (code === null ? "" : `exit code: ${code}`);
		const { title, explainEnd } = this.program;
		const message =
			explainEnd?.({ code, signal, output: this.errors }) ??
			`${title} process died during startup${details && `: ${details}`}`;
		// Whoever had the port may have left it by now.
		return /\bbind\b|address already in use/i.test(this.errors)
			? new PortTaken(message)
			: new EngineEnded(message, code, isEarly);
	}

	/** Never fails. Who hasn't ended after the limit is killed. */
	async stop(limitMs?: number): Promise<void> {
		try {
			await gracefulStopProcess(this.child, limitMs);
		} catch (error) {
			this.needs.log.error(`Error stopping ${this.program.title}`, { error: errorMessage(error) });
		}
	}

	private _end(code: number | null, signal: NodeJS.Signals | null): void {
		this.end = { code, signal, isEarly: performance.now() - this.startedAt < EARLY_EXIT_MS };
		const { name, title } = this.program;
		const { log, pidFile } = this.needs;
		log.debug(`${title} process exited`, { code, signal }, name);
		const isOurs = pidFile.readAll().some((file) => file.name === name && file.pid === this.child.pid);
		if (isOurs) pidFile.clear(name);
	}
}
