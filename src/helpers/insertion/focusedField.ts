import type { ChildProcess } from "node:child_process";
import { createInterface } from "node:readline";
import { type AppFolders, resolveHelperBinary } from "#helpers/app/processes/helperPrograms.ts";
import { killProcess, startProcess } from "#shell/processes/startProcess.ts";

const NAMES = [`linux-text-monitor-${process.arch}`, "linux-text-monitor"];
/** Longer than it waits for others. One that was stopped, or compiled for an earlier version, never answers. */
const LIMIT_MS = 1000;

/** Which field has the keyboard, where its program describes its fields. */
export class FocusedField {
	/** Stays: starting one holds up everything else for 10 ms, just when somebody waits for words. */
	private program: ChildProcess | null = null;
	private readonly asking: ((name: string | null) => void)[] = [];

	constructor(
		private readonly app: AppFolders,
		private readonly env: NodeJS.ProcessEnv,
	) {}

	/** Its name, which differs from those of all others. */
	find(): Promise<string | null> {
		const program = this.program ?? this._start();
		if (!program) return Promise.resolve(null);
		return new Promise((resolve) => {
			const limit = setTimeout(() => {
				killProcess(program, "SIGKILL");
				resolve(null);
			}, LIMIT_MS);
			this.asking.push((name) => {
				clearTimeout(limit);
				resolve(name);
			});
			program.stdin?.write("\n");
		});
	}

	private _start(): ChildProcess | null {
		const path = resolveHelperBinary(NAMES, this.app);
		if (!path) return null;
		const program = startProcess(path, ["--focused"], { env: this.env, stdio: ["pipe", "pipe", "ignore"] });
		program.stdin?.on("error", () => {}); // it has ended, which is heard below
		if (program.stdout)
			createInterface(program.stdout).on("line", (name) => this.asking.shift()?.(name || null));
		program
			.on("error", () => {})
			.once("close", () => {
				this.program = null;
				for (const answer of this.asking.splice(0)) answer(null);
			});
		this.program = program;
		return program;
	}
}
