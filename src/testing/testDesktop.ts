import { type ChildProcess, execFile, spawn } from "node:child_process";
import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { promisify } from "node:util";
import { Disposables } from "#utils/lib/disposables.ts";

const exec = promisify(execFile);
/** Much longer than a busy computer takes. */
const WAIT_LIMIT_MS = 60_000;

type True<T> = Exclude<T, false | null | undefined | "" | 0>;

/** Waits for something to become true, and says what it waited for when it never does. */
export async function until<T>(check: () => T | Promise<T>, what = check.toString()): Promise<True<T>> {
	const end = Date.now() + WAIT_LIMIT_MS;
	for (;;) {
		const answer = await Promise.resolve()
			.then(check)
			.catch(() => undefined);
		if (answer) return answer as True<T>;
		if (Date.now() > end) throw new Error(`Never came true: ${what}`);
		await new Promise((next) => setTimeout(next, 15));
	}
}

/** Whoever misses the signal to end would keep all tests waiting. */
const END_LIMIT_MS = 5000;
let screens = 0;
/**
 * Each process of tests has a hundred numbers of its own. None is used twice in a row: a screen that ends would take the
 * new one's socket with it. What a killed screen of another user has left can't be removed.
 */
function newScreenNumber(): string {
	const number = 1000 + (process.pid % 590) * 100 + (screens++ % 100);
	return existsSync(`/tmp/.X11-unix/X${number}`) ? newScreenNumber() : `:${number}`;
}

/** A screen, a window manager, a session bus and a home folder for tests alone. */
export interface TestDesktop {
	env: NodeJS.ProcessEnv & { HOME: string; DISPLAY: string };
	/** Starts a program that ends with the desktop at the latest. */
	start(program: string, ...args: string[]): ChildProcess;
	/** What a program wrote once it has ended; rejects when it failed. */
	run(program: string, ...args: string[]): Promise<string>;
	end(): Promise<void>;
}

export async function startDesktop({ hasCompositor = true } = {}): Promise<TestDesktop> {
	const running = new Disposables();
	const home = mkdtempSync(join(tmpdir(), "home-"));
	const runtime = join(home, "run");
	const endNow = () => clear(home);
	running.add(() => void process.off("exit", endNow));
	running.add(endNow);
	process.once("exit", endNow); // also after a failure
	mkdirSync(runtime, { mode: 0o700 });
	const env: TestDesktop["env"] = {
		PATH: process.env.PATH,
		LANG: "C.UTF-8",
		HOME: home,
		TMPDIR: home,
		DISPLAY: "",
		XDG_RUNTIME_DIR: runtime,
		DBUS_SESSION_BUS_ADDRESS: `unix:path=${runtime}/bus`,
	};
	const spawnHere = (program: string, args: string[], hasReport = false): ChildProcess => {
		// A test run that is killed takes its programs with it.
		const child = spawn("setpriv", ["--pdeathsig", "TERM", program, ...args], {
			env: { ...env, DISPLAY: env.DISPLAY || undefined }, // services of the bus end at once for an empty name
			stdio: ["ignore", "ignore", "ignore", hasReport ? "pipe" : "ignore"],
		});
		running.add(
			() =>
				new Promise<void>((resolve) => {
					if (child.exitCode !== null || child.signalCode !== null) return resolve();
					const limit = setTimeout(() => child.kill("SIGKILL"), END_LIMIT_MS);
					child.once("exit", () => {
						clearTimeout(limit);
						resolve();
					});
					child.kill();
				}),
		);
		return child;
	};
	const report = (child: ChildProcess): Promise<string> =>
		new Promise((resolve, reject) => {
			child.stdio[3]?.once("data", (data) => resolve(String(data).trim()));
			child.once("exit", (code) => reject(new Error(`${child.spawnargs[3]} ended with ${code}`)));
		});

	const address = `--address=${env.DBUS_SESSION_BUS_ADDRESS}`;
	const bus = spawnHere("dbus-daemon", ["--session", "--nofork", "--print-address=3", address], true);
	const place = ["-displayfd", "3", process.env.CORVALEN_TEST_DISPLAY ?? newScreenNumber()];
	// It would begin anew, and end who is just connecting, whenever its last visitor leaves.
	const options = ["-noreset", "-nolisten", "tcp"];
	const screen = spawnHere("Xvfb", [...place, "-screen", "0", "1600x1000x24", ...options], true);
	await report(bus);
	env.DISPLAY = `:${await report(screen)}`;
	const run = async (program: string, ...args: string[]) =>
		(await exec(program, args, { env })).stdout.trim();
	spawnHere("openbox", ["--sm-disable"]);
	await until(async () => (await run("xprop", "-root", "_NET_SUPPORTING_WM_CHECK")).includes("0x"));
	if (hasCompositor) spawnHere("picom", ["--backend", "xrender", "--config", "/dev/null"]);
	return { env, run, start: (program, ...args) => spawnHere(program, args), end: () => running.dispose() };
}

/** Programs start others, which outlive them for a moment and go on writing into the home folder. */
function clear(home: string): void {
	const knowsHome = (pid: string) => {
		try {
			// Some write over their environment.
			return ["environ", "cmdline"].some((file) =>
				readFileSync(`/proc/${pid}/${file}`, "utf8").includes(home),
			);
		} catch {
			return false; // it has ended
		}
	};
	const end = Date.now() + WAIT_LIMIT_MS;
	for (;;) {
		const left = readdirSync("/proc").filter((name) => /^\d+$/.test(name) && knowsHome(name));
		try {
			for (const pid of left) process.kill(Number(pid), "SIGKILL");
			rmSync(home, { recursive: true, force: true });
			if (left.length === 0) return;
		} catch (error) {
			if (Date.now() > end) throw error;
		}
		Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 15);
	}
}
