/*
 * Gives a test its own home folder, environment and child processes, and clears them away on
 * `close`. Each program starts through `spawnHere`, which passes the shared `env` and registers
 * the child for stopping. The bus daemon and the screen report over a fourth stream when they are
 * ready, and `firstLine` waits for that. The bus runs only after `startBus`, so programs that need
 * it must be started later.
 */
import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import { mkdirSync, mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { createInterface } from "node:readline";
import { Disposables } from "#utils/lib/disposables.ts";
import type { Log } from "#utils/lib/log.ts";

/** A home folder, a session bus and, if asked for, a screen of a test's own. */
export interface TestDesktop {
	home: string;
	env: NodeJS.ProcessEnv;
	log: Log;
	startBus(): Promise<ChildProcess>;
	run(program: string, args?: string[], input?: string): ChildProcess;
	stop(child: ChildProcess): Promise<void>;
	close(): Promise<void>;
}

export async function startTestDesktop(options: { hasScreen?: boolean } = {}): Promise<TestDesktop> {
	const running = new Disposables();
	const home = mkdtempSync(join(tmpdir(), "corvalen-desktop-"));
	running.add(() => rmSync(home, { recursive: true, force: true, maxRetries: 5 }));
	const env: NodeJS.ProcessEnv = {
		PATH: process.env.PATH,
		LANG: "C.UTF-8",
		HOME: home,
		XDG_RUNTIME_DIR: join(home, "run"),
		DBUS_SESSION_BUS_ADDRESS: `unix:path=${home}/run/bus`,
	};
	// The daemon creates its socket in this folder, so it must exist first. Only its owner may
	// enter it, as is required of a runtime folder.
	mkdirSync(join(home, "run"), { mode: 0o700 });
	const spawnHere = (program: string, args: string[], stdio: ("pipe" | "ignore")[]) => {
		const child = spawn(program, args, { env, stdio });
		running.add(() => stop(child));
		return child;
	};
	const stop = async (child: ChildProcess) => {
		// A child that has already ended emits no further "exit", and waiting for one would hang.
		if (child.exitCode !== null || child.signalCode !== null) return;
		child.kill();
		await once(child, "exit");
	};
	const startBus = async () => {
		const address = `--address=${env.DBUS_SESSION_BUS_ADDRESS}`;
		// Descriptor 3 is the fourth entry of the `stdio` list below. The address is printed once
		// the daemon listens, so its value isn't needed, only its arrival.
		const args = ["--session", "--nofork", "--print-address=3", address];
		const bus = spawnHere("dbus-daemon", args, ["ignore", "ignore", "ignore", "pipe"]);
		await firstLine(bus);
		return bus;
	};
	if (options.hasScreen) {
		const args = ["-displayfd", "3", "-screen", "0", "1000x700x24", "-nolisten", "tcp"];
		const screen = spawnHere("Xvfb", args, ["ignore", "ignore", "ignore", "pipe"]);
		// Xvfb picks a free display number and writes it: "7" becomes `:7`. Since `env` is changed
		// in place, programs started from here on find the screen.
		env.DISPLAY = `:${await firstLine(screen)}`;
	}
	const log = { trace() {}, debug() {}, info() {}, warn() {}, error() {} };
	return {
		home,
		env,
		log,
		startBus,
		stop,
		run: (program, args = [], input = "") => {
			const child = spawnHere(program, args, ["pipe", "pipe", "pipe"]);
			child.stdin?.end(input);
			// Output that nobody reads would fill the pipe and block the program.
			child.stdout?.resume();
			child.stderr?.resume();
			return child;
		},
		close: () => running.dispose(),
	};
}

/** What a server writes to its third stream once it is ready. */
async function firstLine(child: ChildProcess): Promise<string> {
	const lines = createInterface({ input: child.stdio[3] as NodeJS.ReadableStream });
	const [line] = await once(lines, "line");
	return String(line);
}
