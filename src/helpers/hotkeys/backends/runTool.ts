import { execFile } from "node:child_process";
import { promisify } from "node:util";
import { childEnvironment } from "#helpers/app/processes/processUtils.ts";

const exec = promisify(execFile);

export type Tool = (...args: string[]) => Promise<string>;

/** A command-line tool of the desktop. Each run answers what it printed, and rejects when it fails or hangs. */
export const tool =
	(program: string, env: NodeJS.ProcessEnv, timeoutMs: number): Tool =>
	async (...args) => {
		const options = { env: childEnvironment(env), timeout: timeoutMs, killSignal: "SIGKILL" } as const;
		return (await exec(program, args, options)).stdout;
	};
