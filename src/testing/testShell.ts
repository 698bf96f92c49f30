import { mkdirSync, mkdtempSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { readBuildSettings } from "#helpers/app/configuration/buildSettings.ts";
import { createShell, type ShellOptions } from "#shell/createShell.ts";
import type { Shell } from "#types/shell.ts";
import type { Log } from "#utils/lib/log.ts";
import { buildPageScript } from "./buildScripts.ts";
import { startDesktop, type TestDesktop } from "./testDesktop.ts";

export interface TestShell {
	shell: Shell;
	desktop: TestDesktop;
	/** What the shell complained of; tests that expect no trouble look here. */
	complaints: string[];
	/** Resolves with the exit code once the shell wants to end the process. */
	exited: Promise<number>;
	end(): Promise<void>;
}

/** Pages of these tests, by file name. The page's title tells the window manager's view of them apart. */
const PAGES: Record<string, string> = {
	"index.html": "<!doctype html><title>Test</title><p>Test",
};

export async function startShell({
	pages = {},
	desktop,
	dataPath,
	switches = {},
	...options
}: Partial<ShellOptions> & {
	pages?: Record<string, string>;
	desktop?: TestDesktop;
	dataPath?: string;
	/** For the browser. */
	switches?: Record<string, string>;
} = {}): Promise<TestShell> {
	const own = desktop ?? (await startDesktop());
	const folder = mkdtempSync(join(own.env.HOME, "app-"));
	const page = join(folder, "page");
	const bridge = join(folder, "bridge.js");
	mkdirSync(page);
	for (const [name, content] of Object.entries({ ...PAGES, ...pages }))
		writeFileSync(join(page, name), content);
	writeFileSync(bridge, await buildPageScript("src/testing/page/testBridge.ts"));
	const complaints: string[] = [];
	const note = (message: string, meta?: unknown) => void complaints.push(`${message}: ${String(meta)}`);
	const log: Log = { trace() {}, debug() {}, info() {}, warn: note, error: note };
	let exit = (_code: number) => {};
	const exited = new Promise<number>((resolve) => {
		exit = resolve;
	});
	const shell = createShell({
		platform: "linux",
		environment: own.env,
		argv: [process.execPath, "test"],
		version: "1.0.0",
		packaged: false,
		paths: { app: folder, resources: null, appData: folder, page, bridge },
		log,
		exitProcess: exit,
		onWindowsLost: () => exit(1),
		pageValues: () => readBuildSettings({}),
		...options,
	});
	if (dataPath) shell.app.dataPath = dataPath;
	for (const [name, value] of Object.entries(switches)) shell.app.appendSwitch(name, value);
	await shell.app.whenReady().catch(async (error: unknown) => {
		if (!desktop) await own.end();
		throw error;
	});
	shell.app.on("window-all-closed", () => {}); // else the first test that closes its windows would end it
	const end = async () => {
		shell.app.quit();
		await exited;
		if (!desktop) await own.end();
	};
	return { shell, desktop: own, complaints, exited, end };
}
