import { linkSync, mkdirSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import { terminal } from "#helpers/app/terminal.ts";
import type { WindowManager } from "#helpers/windows/windowManager.ts";
import { HIDDEN_SWITCH } from "#shell/desktopEntries.ts";
import { INSTANCE_SOCKET } from "#shell/instanceLock.ts";
import { startProcess } from "#shell/processes/startProcess.ts";
import type { ShellApp } from "#types/shell.ts";
import type { ReleaseChannel } from "#utils/app/releaseChannel.ts";
import { errorCode, errorMessage } from "#utils/lib/errorMessage.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import type { Beginning } from "./start.ts";

type App = Pick<ShellApp, "dataPath" | "appPath" | "requestInstanceLock" | "exit">;

/** Whether this process may run. An installed application hands its command line to the one that runs; others only leave. */
export function acquireChannelInstanceLock(app: App, channel: ReleaseChannel): boolean {
	try {
		if (channel === "production") {
			if (app.requestInstanceLock()) return true;
			terminal.log("Corvalen is running already: its window is shown.");
			if (isOlderThanBuild(app))
				terminal.log(
					"It is the version from before the last build. Quit it and start again for the new one.",
				);
		} else {
			const holder = takeLockFile(app.dataPath);
			if (holder === null) return true;
			terminal.warn(`[${channel}] Another instance is already running (pid ${holder}); exiting`);
		}
	} catch (error) {
		terminal.warn(`[${channel}] Failed to acquire instance lock:`, errorMessage(error));
		return true; // the start goes on, and tells the user what is wrong with the folder
	}
	app.exit(0);
	return false;
}

function isOlderThanBuild({ dataPath, appPath }: App): boolean {
	const changedAt = (file: string) => statSync(file, { throwIfNoEntry: false })?.mtimeMs ?? 0;
	return changedAt(join(dataPath, INSTANCE_SOCKET)) < changedAt(join(appPath, "dist", ".built-from"));
}

/** Answers who holds the lock, or null when it is ours now. Others may try the same at this moment. */
function takeLockFile(dataPath: string): number | null {
	const file = join(dataPath, ".instance-lock");
	const own = `${file}.${process.pid}`;
	mkdirSync(dataPath, { recursive: true, mode: 0o700 });
	rmSync(own, { force: true });
	try {
		writeFileSync(own, String(process.pid), { mode: 0o600 });
		while (!linkNew(own, file)) {
			const holder = readHolder(file);
			if (holder !== null && isAnother(holder)) return holder;
			removeStale(file, own);
		}
	} finally {
		rmSync(own, { force: true });
	}
	process.once("exit", () => {
		try {
			if (readHolder(file) === process.pid) rmSync(file, { force: true });
		} catch {} // an error would keep the process from its end
	});
	return null;
}

/** A file that appears with its content, or not at all because there is one. */
function linkNew(from: string, to: string): boolean {
	try {
		linkSync(from, to);
		return true;
	} catch (error) {
		if (errorCode(error) === "EEXIST") return false;
		throw error;
	}
}

/** One start at a time: a slower one would remove the lock that a faster one has just made. */
function removeStale(file: string, own: string): void {
	const turn = `${file}.turn`;
	if (linkNew(own, turn)) {
		const holder = readHolder(file);
		if (holder === null || !isAnother(holder)) rmSync(file, { force: true });
		rmSync(turn);
		return;
	}
	const busy = readHolder(turn);
	if (busy !== null && !isAnother(busy)) rmSync(turn, { force: true }); // it crashed right then
}

function readHolder(file: string): number | null {
	try {
		const pid = Number.parseInt(readFileSync(file, "utf8").trim(), 10);
		return pid > 0 ? pid : null;
	} catch {
		return null;
	}
}

/** The number of a process that crashed may be ours now. */
function isAnother(pid: number): boolean {
	if (pid === process.pid) return false;
	try {
		process.kill(pid, 0);
		return true;
	} catch (error) {
		return errorCode(error) === "EPERM"; // another user's
	}
}

/** Someone started the application again: they want to see it. */
export function onSecondInstance({ shell, slots, links }: Beginning): void {
	let isQuitting = false;
	shell.app.on("before-quit", () => {
		isQuitting = true;
	});
	shell.app.on("second-instance", (argv) => {
		if (isQuitting) return startAfterUs(argv);
		links.openFirstOf(argv);
		links.onceWindowsAreOpen(() => {
			if (slots.windowManager)
				inBackground(debugLogger, "Showing the windows", showWindows(slots.windowManager));
		});
	});
}

async function showWindows(windowManager: WindowManager): Promise<void> {
	if (windowManager.controlPanelWindow?.page.isCrashed) await windowManager.loadControlPanel();
	await windowManager.createControlPanelWindow();
	if (windowManager.mainWindow) windowManager.bringBackDictationPanel();
	else await windowManager.createMainWindow();
}

/** As the user would start it: in sight, and without the link that once started it. */
export function startAgain(app: Pick<ShellApp, "quit">): void {
	const [script = "", ...given] = process.argv.slice(1);
	const switches = given.filter((argument) => argument.startsWith("--") && argument !== HIDDEN_SWITCH);
	startAfterUs([process.execPath, ...process.execArgv, script, ...switches]);
	app.quit();
}

/** Where it is too late to show anything: our lock keeps others away until we have ended. */
export function startAfterUs([program = "", ...args]: readonly string[]): void {
	process.once("exit", () => startProcess(program, args, { detached: true, stdio: "ignore" }).unref());
}
