/*
 * Runs Xvfb and openbox on a display for tests, starts and queries programs there, and polls for
 * conditions. `start` lets the server answer before the window manager is launched, and hands the
 * screen out only once that manager has left its mark on the root window. What `spawn` starts is
 * registered for `stop` to kill.
 */
import { type ChildProcess, execFile, spawn } from "node:child_process";
import { promisify } from "node:util";
import { Disposables } from "#utils/lib/disposables.ts";
import type { Log } from "#utils/lib/log.ts";

const exec = promisify(execFile);
const nothing = () => {};
export const silent: Log = { trace: nothing, debug: nothing, info: nothing, warn: nothing, error: nothing };

/** A virtual screen of its own with a window manager, for tests that need a real X server. */
export class TestScreen {
	private readonly running = new Disposables();
	private constructor(readonly display: string) {}

	static async start(display = ":32"): Promise<TestScreen> {
		const screen = new TestScreen(display);
		screen.spawn("Xvfb", [display, "-screen", "0", "1000x700x24", "-nolisten", "tcp"]);
		await screen.until(() => screen.run("xdpyinfo"));
		screen.spawn("openbox", ["--sm-disable"]);
		await screen.until(async () =>
			(await screen.run("xprop", "-root", "_NET_SUPPORTING_WM_CHECK")).includes("0x"),
		);
		return screen;
	}

	get env(): NodeJS.ProcessEnv {
		// DISPLAY comes last, so that it wins over the one of the session that runs the tests.
		return { ...process.env, DISPLAY: this.display };
	}

	spawn(program: string, args: string[]): ChildProcess {
		const child = spawn(program, args, { env: this.env, stdio: "ignore" });
		this.running.add(() => void child.kill());
		return child;
	}

	async run(program: string, ...args: string[]): Promise<string> {
		return (await exec(program, args, { env: this.env })).stdout.trim();
	}

	/** Waits for something to become true, and says what it waited for when it never does. */
	async until(check: () => unknown, what = check.toString()): Promise<void> {
		const end = Date.now() + 10_000;
		// Starting from a resolved promise turns a synchronous throw into a rejection, and both
		// count as "not yet". So `xdpyinfo` may fail until the server listens.
		for (;;) {
			if (
				await Promise.resolve()
					.then(check)
					.catch(() => false)
			)
				return;
			if (Date.now() > end) throw new Error(`Never came true: ${what}`);
			await new Promise((next) => setTimeout(next, 10));
		}
	}

	stop(): Promise<void> {
		return this.running.dispose();
	}
}
