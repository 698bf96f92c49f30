import { mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { basename, join } from "node:path";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import { askTool, runTool } from "#shell/processes/runTool.ts";
import { errorCode, errorMessage } from "#utils/lib/errorMessage.ts";
import type { Log } from "#utils/lib/log.ts";
import { TIMEOUTS } from "./processUtils.ts";

const SHUTDOWN_DEADLINE_MS = 8000;

/** What the command line of a leftover server must contain: its number may belong to another program by now. */
const EXPECTED_BINARY_FRAGMENTS: ReadonlyMap<string, string> = new Map([
	["parakeet", "sherpa-onnx-ws"],
	["whisper", "whisper-server"],
	["llama", "llama-server"],
	["qdrant", "qdrant"],
	["diarization", "sherpa-onnx-diarize"],
	["store-update", "updateWorker"],
]);

/** One small file for each running server, so that the next start can end what a crash left behind. */
export class SidecarPidFile {
	private readonly folder: string;

	constructor(dataPath: string) {
		this.folder = join(dataPath, "sidecar-pids");
	}

	/** A process that failed to start has no number. */
	write(name: string, pid: number | undefined): void {
		if (!Number.isInteger(pid)) return;
		try {
			mkdirSync(this.folder, { recursive: true });
			writeFileSync(this._pathOf(name), String(pid));
		} catch {
			// Only the clean-up after a crash depends on it.
		}
	}

	clear(name: string): void {
		try {
			rmSync(this._pathOf(name), { force: true });
		} catch {
			// The next start looks at the process again.
		}
	}

	readAll(): { name: string; pid: number }[] {
		return this._list().flatMap((file) => {
			const name = basename(file, ".pid");
			const pid = this._readPid(name);
			return pid === null ? [] : [{ name, pid }];
		});
	}

	private _list(): string[] {
		try {
			return readdirSync(this.folder).filter((file) => file.endsWith(".pid"));
		} catch {
			return [];
		}
	}
	private _readPid(name: string): number | null {
		try {
			const pid = Number(readFileSync(this._pathOf(name), "utf8").trim());
			return Number.isInteger(pid) && pid > 0 ? pid : null;
		} catch {
			return null;
		}
	}
	private _pathOf(name: string): string {
		return join(this.folder, `${name}.pid`);
	}
}

/** Ends servers of an earlier run. The first thing at start-up, before anything binds their ports. */
export async function reapStaleSidecars(
	pidFile: SidecarPidFile,
	log: Pick<Log, "warn"> = debugLogger,
): Promise<void> {
	for (const { name, pid } of pidFile.readAll()) {
		const expected = EXPECTED_BINARY_FRAGMENTS.get(name);
		if (expected && isAlive(pid) && (await commandLineOf(pid)).includes(expected)) {
			log.warn("Reaping stale sidecar", { name, pid });
			try {
				process.kill(pid);
			} catch {
				// It belongs to another user or has just ended.
			}
		}
		pidFile.clear(name);
	}
}

function isAlive(pid: number): boolean {
	try {
		process.kill(pid, 0);
		return true;
	} catch (error) {
		return errorCode(error) === "EPERM";
	}
}

async function commandLineOf(pid: number): Promise<string> {
	const ask = async (tool: string, args: string[]) =>
		(await askTool(runTool, tool, args, { timeoutMs: TIMEOUTS.QUICK_CHECK })) ?? "";
	if (process.platform !== "win32") return ask("ps", ["-p", String(pid), "-o", "command="]);
	return /^"([^"]*)"/.exec(await ask("tasklist", ["/FI", `PID eq ${pid}`, "/FO", "CSV", "/NH"]))?.[1] ?? "";
}

/** The servers that must be stopped before the application ends. */
export class SidecarRegistry {
	private readonly entries: { name: string; stop: () => unknown }[] = [];

	constructor(
		private readonly log: Pick<Log, "error"> = debugLogger,
		private readonly deadlineMs = SHUTDOWN_DEADLINE_MS,
	) {}

	register(name: string, stop: () => unknown): void {
		this.entries.push({ name, stop });
	}

	/** All at once; what isn't done at the deadline is left to the next start. */
	async shutdownAll(): Promise<void> {
		let timer: NodeJS.Timeout | undefined;
		const deadline = new Promise<void>((resolve) => {
			timer = setTimeout(resolve, this.deadlineMs);
		});
		await Promise.race([Promise.all(this.entries.map((entry) => this._stop(entry))), deadline]);
		clearTimeout(timer);
	}

	private async _stop({ name, stop }: { name: string; stop: () => unknown }): Promise<void> {
		try {
			await stop();
		} catch (error) {
			this.log.error("sidecar stop failed", { name, error: errorMessage(error) });
		}
	}
}
