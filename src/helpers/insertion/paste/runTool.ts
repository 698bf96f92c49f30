import { accessSync, constants } from "node:fs";
import { delimiter, join } from "node:path";
import { killProcess, startProcess } from "#helpers/app/processes/processUtils.ts";

export interface ToolResult {
	/** Null when a signal ended it. */
	code: number | null;
	stdout: string;
	stderr: string;
}
export interface ToolOptions {
	/** Then it is killed, and the run rejects with a `ToolTimeout`. */
	timeoutMs: number;
	/** Given on its standard input: arguments can be read by every program of the machine. */
	input?: string;
	env?: NodeJS.ProcessEnv;
}
/** Runs a program to its end. Rejects when it can't be started or takes too long. */
export type RunTool = (program: string, args: readonly string[], options: ToolOptions) => Promise<ToolResult>;

export class ToolTimeout extends Error {}

export const createRunTool =
	(env: NodeJS.ProcessEnv): RunTool =>
	(program, args, { timeoutMs, input, env: ownEnv = env }) =>
		new Promise((resolve, reject) => {
			// Clipboard tools go on serving their text in the background and would hold an output pipe open.
			const output = input === undefined ? "pipe" : "ignore";
			const child = startProcess(program, args, {
				env: ownEnv,
				stdio: [input === undefined ? "ignore" : "pipe", output, output],
				windowsHide: true,
			});
			const result = { stdout: "", stderr: "" };
			for (const name of ["stdout", "stderr"] as const)
				child[name]?.setEncoding("utf8").on("data", (text: string) => (result[name] += text));
			child.stdin?.on("error", () => {}).end(input); // it ended without reading: its exit status tells
			const limit = setTimeout(() => {
				reject(new ToolTimeout(`${program} timed out`));
				killProcess(child, "SIGKILL");
			}, timeoutMs);
			child.on("error", (error) => {
				clearTimeout(limit);
				reject(error);
			});
			child.on("close", (code) => {
				clearTimeout(limit);
				resolve({ code, ...result });
			});
		});

/** What a program printed, or null when it failed in any way or printed nothing. */
export async function askTool(
	run: RunTool,
	program: string,
	args: readonly string[],
	{ timeoutMs = 1000, keepsSpace = false } = {},
): Promise<string | null> {
	try {
		const { code, stdout } = await run(program, args, { timeoutMs });
		return (code === 0 && (keepsSpace ? stdout : stdout.trim())) || null;
	} catch {
		return null; // not installed, or stuck
	}
}

const REMEMBERED_MS = 30_000;

/** Which programs are on the search path. Remembered for a while, so that pastes in a row look nothing up. */
export class Commands {
	private readonly known = new Map<string, { exists: boolean; expiresAt: number }>();

	constructor(
		private readonly env: NodeJS.ProcessEnv,
		private readonly now: () => number = Date.now,
	) {}

	commandExists(name: string): boolean {
		const known = this.known.get(name);
		if (known && this.now() < known.expiresAt) return known.exists;
		const exists = (this.env.PATH ?? "").split(delimiter).some((folder) => canRun(join(folder, name)));
		this.known.set(name, { exists, expiresAt: this.now() + REMEMBERED_MS });
		return exists;
	}
}

export function hasAccess(path: string, mode: number): boolean {
	try {
		accessSync(path, mode);
		return true;
	} catch {
		return false;
	}
}
const canRun = (path: string) => hasAccess(path, constants.X_OK);
