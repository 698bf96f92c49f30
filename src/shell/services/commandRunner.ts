import { spawn } from "node:child_process";
import { closeSync, mkdtempSync, openSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";

export interface CommandResult {
	/** Null when the program is missing or was ended from outside. */
	code: number | null;
	stdout: string;
	stderr: string;
}
/** Starts programs of the system: never through a command shell, with the environment that children may see. */
export interface CommandRunner {
	/** Without a limit it waits as long as it takes: a dialog stays open while the user thinks. */
	run(program: string, args: string[], limitMs?: number): Promise<CommandResult>;
	/** For programs that may go on living as the opened application. Rejects with what the program said. */
	launch(program: string, args: string[]): Promise<void>;
}

/** After this time a starter has become the application that it started. */
const LAUNCH_LIMIT_MS = 5000;

export function createCommandRunner(env: NodeJS.ProcessEnv): CommandRunner {
	return {
		run: (program, args, limitMs = 0) =>
			new Promise((resolve) => {
				const child = spawn(program, args, {
					env,
					timeout: limitMs,
					stdio: ["ignore", "pipe", "pipe"],
					windowsHide: true,
				});
				const output = { stdout: "", stderr: "" };
				child.stdout.setEncoding("utf8").on("data", (text: string) => {
					output.stdout += text;
				});
				child.stderr.setEncoding("utf8").on("data", (text: string) => {
					output.stderr += text;
				});
				child.on("error", (error) => resolve({ code: null, ...output, stderr: error.message }));
				child.on("close", (code) => resolve({ code, ...output }));
			}),
		launch: (program, args) => {
			// A file and not a pipe: the opened application writes on after we have ended.
			const folder = mkdtempSync(join(tmpdir(), "corvalen-launch-"));
			const said = join(folder, "stderr");
			const file = openSync(said, "a");
			const child = spawn(program, args, { env, detached: true, stdio: ["ignore", "ignore", file] });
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
