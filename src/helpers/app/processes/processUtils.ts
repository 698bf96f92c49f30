import type { ChildProcess } from "node:child_process";
import { once } from "node:events";
import { readTool, runTool } from "#shell/processes/runTool.ts";
import { hasEnded, killProcess } from "#shell/processes/startProcess.ts";

export const TIMEOUTS = {
	QUICK_CHECK: 5000,
	COMMAND: 30_000,
	INSTALL: 300_000,
	DOWNLOAD: 600_000,
	PIP_UPGRADE: 60_000,
	TRANSCRIPTION: 1_200_000,
} as const;
const GRACEFUL_STOP_TIMEOUT_MS = 5000;
const FORCED_KILL_DELAY_MS = 5000;
const SAFE_SHELL_COMMANDS: ReadonlySet<string> = new Set(["brew", "apt", "yum", "pacman"]);

/** Reaches grandchildren too, where the child was started as the leader of its group (`detached`). */
export function killProcessGroup(child: ChildProcess | null, signal: NodeJS.Signals = "SIGTERM"): void {
	if (!child || hasEnded(child)) return; // its number may belong to a stranger by now
	if (process.platform === "win32" || child.pid === undefined) return killProcess(child, signal);
	try {
		process.kill(-child.pid, signal);
	} catch {
		killProcess(child, signal); // it leads no group
	}
}

/** Finishes when the child has closed, or has been killed because it ignored the request. */
export async function gracefulStopProcess(
	child: ChildProcess | null,
	timeoutMs = GRACEFUL_STOP_TIMEOUT_MS,
): Promise<void> {
	if (!child || hasEnded(child)) return;
	const deadline = AbortSignal.timeout(timeoutMs);
	const closed = once(child, "close", { signal: deadline });
	killProcessGroup(child);
	try {
		await closed;
	} catch (error) {
		if (!deadline.aborted) throw error;
		killProcessGroup(child, "SIGKILL");
	}
}

interface CommandOptions {
	timeout?: number;
	shell?: boolean;
}

/** Runs a short command and answers what it printed. Arguments can't smuggle in further commands. */
export async function runCommand(
	command: string,
	args: readonly string[] = [],
	{ timeout = TIMEOUTS.COMMAND, shell = false }: CommandOptions = {},
): Promise<{ success: true; output: string }> {
	if (shell && !SAFE_SHELL_COMMANDS.has(command)) {
		throw new Error(`Shell execution not allowed for command: ${command}`);
	}
	if (args.some((argument) => /[;&|`$<>\p{Cc}]/u.test(argument))) {
		throw new Error("Command arguments contain potentially dangerous characters");
	}
	const [program, given] = shell ? ["/bin/sh", ["-c", [command, ...args].join(" ")]] : [command, args];
	const limits = { timeoutMs: timeout, graceMs: FORCED_KILL_DELAY_MS };
	return { success: true, output: await readTool(runTool, program, given, limits) };
}
