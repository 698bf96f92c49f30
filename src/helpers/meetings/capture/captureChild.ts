import type { ChildProcess } from "node:child_process";
import { once } from "node:events";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import { readLines } from "#helpers/app/processes/helperPrograms.ts";
import { gracefulStopProcess } from "#helpers/app/processes/processUtils.ts";
import { hasEnded, startProcess } from "#shell/processes/startProcess.ts";
import type { Log } from "#utils/lib/log.ts";

/** What a helper says of itself on its standard error, one JSON object a line. */
export interface StatusLine {
	type?: unknown;
	code?: unknown;
	message?: unknown;
	status?: unknown;
	operation?: unknown;
	restoreToken?: unknown;
}
export interface CaptureSinks {
	/** Whole samples. */
	onChunk(pcm: Buffer): void;
	/** After the start. */
	onError(error: Error): void;
}
interface CaptureProgram {
	/** Names it in messages and in the log. */
	name: string;
	startTimeoutMs: number;
	texts: { timedOut: string; failed: string };
	/** Before anything follows from the line. */
	onLine(line: StatusLine): void;
	log?: Pick<Log, "warn">;
}

export function parseStatusLine(text: string): StatusLine | null {
	try {
		const line: unknown = JSON.parse(text);
		return typeof line === "object" ? line : null;
	} catch {
		return null;
	}
}
export function statusError({ message, code, status, operation }: StatusLine, otherwise: string): Error {
	const text = typeof message === "string" && message ? message : otherwise;
	return Object.assign(new Error(text), { code, status, operation });
}

/** One run at a time of a program that writes sound to its standard output. */
export class CaptureChild {
	private child: ChildProcess | null = null;
	private sinks: CaptureSinks | null = null;
	private started: Promise<void> | null = null;
	private stopping: Promise<void> | null = null;

	constructor(private readonly program: CaptureProgram) {}

	isActive(): boolean {
		return this.child !== null && !this.stopping;
	}

	/** Resolves at its start line. A start while it runs gives the sound to new sinks; one during a stop waits for it. */
	async start(path: string, args: readonly string[], sinks: CaptureSinks): Promise<void> {
		while (this.stopping) await this.stopping;
		this.sinks = sinks;
		this.started ??= this._run(path, args);
		return this.started;
	}

	/** Resolves once all that it wrote was heard. */
	async stop(): Promise<void> {
		const { child } = this;
		if (!child) return;
		this.stopping ??= this._end(child).finally(() => {
			this.stopping = null;
		});
		return this.stopping;
	}
	private async _end(child: ChildProcess): Promise<void> {
		const closed = hasEnded(child) ? null : once(child, "close");
		await gracefulStopProcess(child);
		await closed;
		this._forget(child);
	}

	private _run(path: string, args: readonly string[]): Promise<void> {
		const { name, startTimeoutMs, texts, onLine, log = debugLogger } = this.program;
		const child = startProcess(path, args, { stdio: ["ignore", "pipe", "pipe"], windowsHide: true });
		this.child = child;
		let half: Buffer = Buffer.alloc(0); // pipes cut where they like, and half a sample would make noise of all that follows
		child.stdout?.on("data", (data: Buffer) => {
			const bytes = half.length > 0 ? Buffer.concat([half, data]) : data;
			const whole = bytes.length - (bytes.length % 2);
			half = bytes.subarray(whole);
			if (whole > 0) this.sinks?.onChunk(bytes.subarray(0, whole));
		});
		return new Promise((resolve, reject) => {
			let isDecided = false;
			const decide = (act: () => void) => {
				isDecided = true;
				clearTimeout(limit);
				act();
			};
			const fail = (error: Error) => {
				if (!isDecided) decide(() => reject(error));
				else if (!this.stopping) this.sinks?.onError(error);
			};
			const giveUp = (error: Error) => {
				fail(error);
				this.stop().catch(() => {}); // it has ended by itself
			};
			const limit = setTimeout(() => giveUp(new Error(texts.timedOut)), startTimeoutMs);
			readLines(child.stderr, (text) => {
				const line = parseStatusLine(text);
				if (!line) return log.warn(`[${name}] Non-JSON stderr output`, { line: text }, "meeting");
				onLine(line);
				if (line.type === "start" && !isDecided) decide(resolve);
				if (line.type !== "error") return;
				const error = statusError(line, texts.failed);
				if (isDecided) fail(error);
				else giveUp(error);
			});
			child.once("error", (error) => {
				child.removeAllListeners("close"); // it never ran
				this._forget(child);
				fail(error);
			});
			child.once("close", (code, signal) => {
				const when = isDecided ? "unexpectedly" : "before start";
				if (!this.stopping) this._forget(child);
				fail(new Error(`${name} exited ${when} (code ${code}, signal ${signal}).`));
			});
		});
	}
	private _forget(child: ChildProcess): void {
		if (this.child !== child) return;
		this.child = null;
		this.started = null;
	}
}
