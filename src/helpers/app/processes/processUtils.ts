import { type ChildProcess, type SpawnOptions, spawn } from "node:child_process";
import { once } from "node:events";
import { FORMER_CLEANUP_KEY, SECRET_KEYS } from "#helpers/app/configuration/environmentKeys.ts";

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

/** The environment of a child process: everything but the user's keys, which no engine, tool or browser needs. */
export function childEnvironment(env: NodeJS.ProcessEnv = process.env): NodeJS.ProcessEnv {
	const kept = { ...env };
	for (const name of [...SECRET_KEYS, FORMER_CLEANUP_KEY]) delete kept[name];
	return kept;
}

/** The one way to start another program. */
export const startProcess = (
	command: string,
	args: readonly string[],
	options: SpawnOptions = {},
): ChildProcess => spawn(command, args, { ...options, env: childEnvironment(options.env) });

const hasEnded = (child: ChildProcess) => child.exitCode !== null || child.signalCode !== null;

export function killProcess(child: ChildProcess | null, signal: NodeJS.Signals = "SIGTERM"): void {
	if (!child || hasEnded(child)) return;
	if (process.platform === "win32" && signal === "SIGKILL") {
		const taskkill = startProcess("taskkill", ["/pid", String(child.pid), "/f", "/t"], {
			stdio: "ignore",
			windowsHide: true,
		});
		taskkill.on("error", () => {}); // nothing else could end it either
		return;
	}
	child.kill(signal);
}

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
	return new Promise((resolve, reject) => {
		const child = startProcess(command, args, { shell });
		let output = "";
		let errors = "";
		child.stdout?.setEncoding("utf8").on("data", (text: string) => (output += text));
		child.stderr?.setEncoding("utf8").on("data", (text: string) => (errors += text));
		const timer = setTimeout(() => {
			killProcess(child);
			setTimeout(() => killProcess(child, "SIGKILL"), FORCED_KILL_DELAY_MS).unref();
			reject(new Error(`Command timed out after ${timeout}ms`));
		}, timeout);
		child.on("error", (error) => {
			clearTimeout(timer);
			reject(error);
		});
		child.on("close", (code) => {
			clearTimeout(timer);
			if (code === 0) resolve({ success: true, output });
			else reject(new Error(errors || `Command failed with code ${code}`));
		});
	});
}
