import { execFileSync, spawn } from "node:child_process";
import {
	copyFileSync,
	existsSync,
	mkdirSync,
	mkdtempSync,
	readdirSync,
	readFileSync,
	symlinkSync,
} from "node:fs";
import { basename, dirname, join, resolve } from "node:path";
import type { HeldWindows } from "#helpers/windows/windowsContext.ts";
import type { Start } from "#main/start.ts";
import { buildNodeScript } from "./buildScripts.ts";
import { startDesktop, type TestDesktop, until } from "./testDesktop.ts";

export interface TestApp {
	desktop: TestDesktop;
	/** Its home folder, which a next start may take over. */
	home: string;
	/** Runs in the main process once the start is over. Only its arguments and global things are known there. */
	main<T, V extends unknown[]>(
		work: (start: Start, ...values: V) => T | Promise<T>,
		...values: V
	): Promise<T>;
	/** The value of an expression in a window's page; a promise is awaited. */
	page<T>(window: keyof HeldWindows, expression: string): Promise<T>;
	/** The exit code. */
	exited: Promise<number | null>;
	/** What it has printed so far. */
	output(): string;
	/** Quits it as its menu does. Answers the exit code. */
	quit(): Promise<number | null>;
}
interface Answer {
	id: number;
	value?: unknown;
	error?: unknown;
}
interface AppOptions {
	desktop: TestDesktop;
	home?: string;
	/** A folder with an application of its own, see `installApp`. */
	appPath?: string;
	env?: NodeJS.ProcessEnv;
	args?: string[];
	/** A new user meets the first run; for all other tests it is over. */
	isFirstRun?: boolean;
}

let script: Promise<string> | undefined;
/** Its pages come from the build, which is brought up to date first. */
function buildApp(): Promise<string> {
	const ensureBuild = 'import("./scripts/setup.mjs").then((setup) => setup.ensureBuild())';
	execFileSync(process.execPath, ["-e", ensureBuild], { stdio: "ignore" });
	return buildNodeScript("src/testing/hostApp.ts");
}

/** The application finds its programs beside itself, so one that shall find others needs a folder of its own. */
function installApp(appPath: string, built: string): string {
	const file = join(appPath, "dist", "testing", basename(built));
	mkdirSync(dirname(file), { recursive: true });
	copyFileSync(built, file); // not a link, which Node would follow back
	const programs = readdirSync("resources/bin").map((name) => `resources/bin/${name}`);
	for (const name of ["package.json", "node_modules", "dist/main", "dist/page", "dist/bridge", ...programs]) {
		if (!existsSync(join(appPath, name))) symlinkSync(resolve(name), join(appPath, name));
	}
	return file;
}

/** The application in a process and a home of its own: for tests of its start, its end and its crashes. */
export async function startApp({
	desktop,
	home,
	appPath,
	env,
	args = [],
	isFirstRun,
}: AppOptions): Promise<TestApp> {
	script ??= buildApp();
	const built = await script;
	const file = appPath ? installApp(appPath, built) : built;
	const HOME = home ?? mkdtempSync(join(desktop.env.HOME, "user-"));
	const command = ["--pdeathsig", "TERM", process.execPath, file, ...args]; // it ends with the test run
	const child = spawn("setpriv", command, {
		env: {
			...desktop.env,
			CORVALEN_CHANNEL: "development",
			CORVALEN_TEST_FIRST_RUN: isFirstRun ? "true" : undefined,
			...env,
			HOME,
		},
		stdio: ["ignore", "pipe", "pipe", "ipc"],
		serialization: "advanced",
	});
	let printed = "";
	const collect = (text: Buffer) => void (printed += text.toString());
	child.stdout?.on("data", collect);
	child.stderr?.on("data", collect);
	const exited = new Promise<number | null>((resolve) => child.once("exit", resolve));
	const isOver = exited.then((code): never => {
		throw new Error(`The application ended with ${code}:\n${printed}`);
	});
	isOver.catch(() => {}); // it may well be over when nobody asks

	const waiting = new Map<number, (answer: Answer) => void>();
	let lastId = 0;
	child.on("message", (answer: Answer) => waiting.get(answer.id)?.(answer));
	const evaluate = <T>(code: string, values: unknown[] = []): Promise<T> => {
		const id = ++lastId;
		const answered = new Promise<Answer>((resolve) => waiting.set(id, resolve));
		child.send({ id, code, values });
		const asked = Promise.race([answered, isOver]).then(({ value, error }) => {
			if (error) throw error;
			return value as T;
		});
		asked.catch(() => {}); // a test that has failed meanwhile no longer waits for it
		return asked;
	};
	return {
		desktop,
		home: HOME,
		main: (work, ...values) => evaluate(String(work), values),
		page: (window, expression) =>
			evaluate(`({ made }) => made.windowManager.${window}.page.run(${JSON.stringify(expression)})`),
		exited,
		output: () => printed,
		quit: () => {
			child.send({ id: ++lastId, code: "({ shell }) => shell.app.quit()", values: [] });
			return exited;
		},
	};
}

/** An application that starts itself again does so where no test can look inside: this ends the new one. */
export async function endSuccessor({ home, exited }: TestApp): Promise<void> {
	await exited;
	const lock = join(home, ".config", "Corvalen-development", ".instance-lock");
	const pid = await until(() => Number(readFileSync(lock, "utf8")), "another start");
	await until(() => existsSync(join(home, ".orvasi", "cli-bridge.json")), "its end");
	process.kill(pid, "SIGTERM");
	await until(() => !existsSync(lock), "the end of the application");
}

let shared: Promise<TestApp> | undefined;
/**
 * One application for all tests that only use it. They leave it as they found it, but for the pointer, which would lie on
 * whatever the next file's page has there.
 */
export async function sharedApp(): Promise<TestApp> {
	shared ??= startDesktop().then((desktop) => {
		process.once("SIGTERM", () => process.exit()); // so the test runner ends its workers; the desktop goes with it
		return startApp({ desktop });
	});
	const app = await shared;
	await app.desktop.run("xdotool", "mousemove", "0", "0");
	return app;
}
