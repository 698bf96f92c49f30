/*
 * Runs the echo helper as a child process: both sides' sound goes in as frames through its stdin,
 * the cleaned microphone sound comes back on stdout, and status lines arrive on stderr. `start`
 * must have answered true before sound is worth sending, and `stop` closes the input and waits for
 * the rest. `child` and `started` describe the current process; `_forget` clears them together, so
 * that a later `start` runs a new one.
 */
import type { ChildProcess } from "node:child_process";
import { once } from "node:events";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import {
	type AppFolders,
	makeExecutable,
	readLines,
	resolveHelperBinary,
} from "#helpers/app/processes/helperPrograms.ts";
import { hasEnded, killProcess, startProcess } from "#shell/processes/startProcess.ts";
import type { CaptureSource } from "#types/transcript.ts";
import type { Log } from "#utils/lib/log.ts";
import { AEC_ARGUMENTS, createAecReader, toAecFrame } from "./aecFrames.ts";
import { parseStatusLine, type StatusLine, statusError } from "./capture/captureChild.ts";

const START_TIMEOUT_MS = 3000;
const STOP_TIMEOUT_MS = 2000;

export interface AecSinks {
	/** As much sound as the microphone gave, in its order. */
	onMicChunk?(pcm: Buffer): void;
	onError?(error: Error): void;
	onWarning?(line: StatusLine): void;
}

/**
 * Takes the loudspeakers' echo out of the microphone's sound. The helper pairs both as they arrive: from files, send a
 * piece of the microphone and then the same piece of the computer's sound, 200 ms at most, and wait for `drain`.
 */
export class MeetingAecManager {
	private child: ChildProcess | null = null;
	/**
	 * Shared by callers that start at the same time, so they wait for one process.
	 */
	private started: Promise<boolean> | null = null;
	private sinks: AecSinks = {};
	/**
	 * Processes told to stop; their errors no longer reach `onError`.
	 */
	private readonly stopping = new WeakSet<ChildProcess>();

	constructor(
		private readonly folders: AppFolders,
		private readonly log: Pick<Log, "warn"> = debugLogger,
	) {}

	isAvailable(): boolean {
		return this.resolveBinary() !== null;
	}
	resolveBinary(): string | null {
		const ending = process.platform === "win32" ? ".exe" : "";
		return resolveHelperBinary(
			[`meeting-aec-helper-${process.platform}-${process.arch}${ending}`],
			this.folders,
		);
	}

	/** Answers whether it works. Started again, it gives its sound to the new sinks. */
	async start(sinks: AecSinks): Promise<boolean> {
		this.sinks = sinks;
		if (this.started) return this.started;
		const path = this.resolveBinary();
		if (!path) return false;
		makeExecutable(path);
		this.started = this._run(path);
		return this.started;
	}

	/** What it still writes until its end is heard. */
	async stop(): Promise<void> {
		const { child } = this;
		if (!child) return;
		this.stopping.add(child);
		if (child.stdin?.writable && !hasEnded(child)) {
			// Listens before the input is closed, so the close can't be missed. If 2 s pass
			// without it, the wait is rejected and the process killed.
			const closed = once(child, "close", { signal: AbortSignal.timeout(STOP_TIMEOUT_MS) });
			child.stdin.end();
			await closed.catch(() => killProcess(child));
		}
		// Only now, because the stdout handler drops what comes from a process that isn't the
		// current one.
		this._forget(child);
	}

	processSystemBuffer(pcm: Uint8Array): boolean {
		return this._writeFrame("system", pcm);
	}
	processMicBuffer(pcm: Uint8Array): boolean {
		return this._writeFrame("mic", pcm);
	}
	/** Resolves once the helper has taken what was written, or is gone. */
	async drain(): Promise<void> {
		const { child } = this;
		if (!child?.stdin?.writableNeedDrain) return;
		const over = new AbortController();
		const { signal } = over;
		// Aborting removes the listener that lost the race; otherwise they would pile up on the
		// child with each call.
		await Promise.race([once(child.stdin, "drain", { signal }), once(child, "close", { signal })]).finally(
			() => over.abort(),
		);
	}

	private _writeFrame(side: CaptureSource, pcm: Uint8Array): boolean {
		const input = this.child?.stdin;
		if (!input?.writable) return false;
		// Nothing to send, but the helper is there, so the piece counts as taken.
		if (pcm.length === 0) return true;
		input.write(toAecFrame(side, pcm));
		return true;
	}

	private _run(path: string): Promise<boolean> {
		const child = startProcess(path, AEC_ARGUMENTS, { windowsHide: true });
		this.child = child;
		child.stdin?.on("error", () => {}); // its end tells
		const read = createAecReader();
		child.stdout?.on("data", (data: Buffer) => {
			// Late output of an earlier process must not reach the present sinks.
			if (this.child !== child) return;
			for (const sound of read(data)) this.sinks.onMicChunk?.(Buffer.from(sound));
		});
		return new Promise((resolve) => {
			// No start line within 3 s: the answer is false, and since `stop` marks the process,
			// its end isn't reported as an error.
			const limit = setTimeout(() => {
				resolve(false);
				void this.stop();
			}, START_TIMEOUT_MS);
			const fail = (error: Error) => {
				if (!this.stopping.has(child)) this.sinks.onError?.(error);
			};
			readLines(child.stderr, (text) => {
				const line = parseStatusLine(text);
				if (!line) this.log.warn("[MeetingAecManager] Non-JSON stderr output", { line: text }, "meeting");
				else if (line.type === "start") {
					clearTimeout(limit);
					resolve(true);
				} else if (line.type === "warning") this.sinks.onWarning?.(line);
				else if (line.type === "error") fail(statusError(line, "Meeting AEC helper failed"));
			});
			// Runs before `fail`, so a sink that starts again from `onError` gets a new process.
			// After a successful start `resolve(false)` has no effect.
			const end = () => {
				clearTimeout(limit);
				resolve(false);
				this._forget(child);
			};
			child.once("error", (error) => {
				end();
				fail(error);
			});
			child.once("close", (code, signal) => {
				end();
				if (code === 0 || (code === null && signal === null)) return;
				fail(new Error(`Meeting AEC helper exited unexpectedly (code ${code}, signal ${signal})`));
			});
		});
	}
	private _forget(child: ChildProcess): void {
		// An old process may close after a new one has begun, which must then stay.
		if (this.child !== child) return;
		this.child = null;
		this.started = null;
	}
}
