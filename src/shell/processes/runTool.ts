import { killProcess, startProcess } from "./startProcess.ts";

export interface ToolResult {
	/** Null when a signal ended it. */
	code: number | null;
	stdout: string;
	stderr: string;
}
export interface ToolOptions {
	/** Then it is killed, and the run rejects with a `ToolTimeout`. Null where it waits for the user. */
	timeoutMs: number | null;
	/** Killed for being late or no longer wanted, it is asked to end first and has this long for it. */
	graceMs?: number;
	/** Kills it as well; the run rejects with the signal's reason. */
	signal?: AbortSignal;
	/** Given on its standard input: arguments can be read by every program of the machine. */
	input?: string;
	/** For tools that go on in the background and would hold the pipes open: the run ends with the first process. */
	isOutputIgnored?: boolean;
	env?: NodeJS.ProcessEnv;
}
/** Runs a program to its end, never through a command shell. Rejects when it can't be started or takes too long. */
export type RunTool = (program: string, args: readonly string[], options: ToolOptions) => Promise<ToolResult>;

export class ToolTimeout extends Error {}

export const runTool: RunTool = (program, args, options) =>
	new Promise((resolve, reject) => {
		const { timeoutMs, graceMs = 0, signal, input, isOutputIgnored, env } = options;
		signal?.throwIfAborted();
		const output = isOutputIgnored ? "ignore" : "pipe";
		const child = startProcess(program, args, {
			env,
			stdio: [input === undefined ? "ignore" : "pipe", output, output],
			windowsHide: true,
		});
		const result = { stdout: "", stderr: "" };
		for (const name of ["stdout", "stderr"] as const)
			child[name]?.setEncoding("utf8").on("data", (text: string) => (result[name] += text));
		child.stdin?.on("error", () => {}).end(input); // it ended without reading: its exit status tells

		const giveUp = (reason: unknown) => {
			stopWatching();
			reject(reason);
			killProcess(child, graceMs > 0 ? "SIGTERM" : "SIGKILL");
			if (graceMs > 0) setTimeout(() => killProcess(child, "SIGKILL"), graceMs).unref();
		};
		const onAbort = () => giveUp(signal?.reason);
		const onLimit = () => giveUp(new ToolTimeout(`Command timed out after ${timeoutMs}ms`));
		const limit = timeoutMs === null ? undefined : setTimeout(onLimit, timeoutMs);
		signal?.addEventListener("abort", onAbort);
		const stopWatching = () => {
			clearTimeout(limit);
			signal?.removeEventListener("abort", onAbort);
		};
		child.on("error", (error) => {
			stopWatching();
			reject(error);
		});
		child.on("close", (code) => {
			stopWatching();
			resolve({ code, ...result });
		});
	});

/** The same with an environment of its own, unless a run names another one. */
export const createRunTool =
	(env: NodeJS.ProcessEnv): RunTool =>
	(program, args, options) =>
		runTool(program, args, { ...options, env: options.env ?? env });

/** What a program printed. Rejects with its complaint when it fails. */
export async function readTool(
	run: RunTool,
	program: string,
	args: readonly string[],
	options: ToolOptions,
): Promise<string> {
	const { code, stdout, stderr } = await run(program, args, options);
	if (code !== 0) throw new Error(stderr || `Command failed with code ${code}`);
	return stdout;
}

/** What a program printed, or null when it failed in any way or printed nothing. */
export async function askTool(
	run: RunTool,
	program: string,
	args: readonly string[],
	{ timeoutMs = 1000, keepsSpace = false } = {},
): Promise<string | null> {
	try {
		const printed = await readTool(run, program, args, { timeoutMs });
		return (keepsSpace ? printed : printed.trim()) || null;
	} catch {
		return null; // not installed, stuck, or it refused
	}
}
