import { type ChildProcess, type SpawnOptions, spawn } from "node:child_process";
import { withoutSecrets } from "#utils/app/secretVariables.ts";

/** The one way to start another program: never with the user's keys, whatever environment it is given. */
export const startProcess = (
	command: string,
	args: readonly string[],
	options: SpawnOptions = {},
): ChildProcess => spawn(command, args, { ...options, env: withoutSecrets(options.env ?? process.env) });

export const hasEnded = (child: ChildProcess): boolean =>
	child.exitCode !== null || child.signalCode !== null;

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
