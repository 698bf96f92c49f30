import { closeSync, mkdtempSync, openSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { createRunTool, type ToolResult } from "#shell/processes/runTool.ts";
import { startProcess } from "#shell/processes/startProcess.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";

/** Starts programs of the system that may be missing. */
export interface CommandRunner {
	/** Never rejects: the code is null when the program is missing or takes too long. Without a limit it may ask the user. */
	run(program: string, args: string[], limitMs?: number): Promise<ToolResult>;
	/** For programs that may go on living as the opened application. Rejects with what the program said. */
	launch(program: string, args: string[]): Promise<void>;
}

/** After this time a starter has become the application that it started. */
const LAUNCH_LIMIT_MS = 5000;

export function createCommandRunner(env: NodeJS.ProcessEnv): CommandRunner {
	const run = createRunTool(env);
	return {
		run: (program, args, limitMs) =>
			run(program, args, { timeoutMs: limitMs ?? null }).catch((error: unknown) => ({
				code: null,
				stdout: "",
				stderr: errorMessage(error),
			})),
		launch: (program, args) => {
			// A file and not a pipe: the opened application writes on after we have ended.
			const folder = mkdtempSync(join(tmpdir(), "corvalen-launch-"));
			const said = join(folder, "stderr");
			const file = openSync(said, "a");
			const child = startProcess(program, args, { env, detached: true, stdio: ["ignore", "ignore", file] });
			closeSync(file);
			child.unref();
			return new Promise<void>((resolve, reject) => {
				const limit = setTimeout(() => {
					child.removeAllListeners("exit"); // what it says from now on is nobody's answer
					resolve();
				}, LAUNCH_LIMIT_MS);
				limit.unref();
				child.once("error", reject).once("exit", (code) => {
					clearTimeout(limit);
					const message = readFileSync(said, "utf8").trim();
					if (code === 0) resolve();
					else reject(new Error(message || `${program} ended with code ${code}`));
				});
			}).finally(() => rmSync(folder, { recursive: true, force: true }));
		},
	};
}
