import { mkdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import { terminal } from "#helpers/app/terminal.ts";
import type { ShellApp } from "#types/shell.ts";
import type { ReleaseChannel } from "#utils/app/releaseChannel.ts";
import { errorCode, errorMessage } from "#utils/lib/errorMessage.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import type { Start } from "./start.ts";

type App = Pick<ShellApp, "dataPath" | "requestInstanceLock" | "exit">;

/** Whether this process may run. An installed application hands its command line to the one that runs; others only leave. */
export function acquireChannelInstanceLock(app: App, channel: ReleaseChannel): boolean {
	if (channel === "production") {
		const hasLock = app.requestInstanceLock();
		if (!hasLock) app.exit(0);
		return hasLock;
	}
	try {
		const holder = takeLockFile(app.dataPath);
		if (holder === null) return true;
		terminal.warn(`[${channel}] Another instance is already running (pid ${holder}); exiting`);
	} catch (error) {
		terminal.warn(`[${channel}] Failed to acquire instance lock:`, errorMessage(error));
		return true;
	}
	app.exit(0);
	return false;
}

/** Answers who holds the lock, or null when it is ours now. */
function takeLockFile(dataPath: string): number | null {
	const file = join(dataPath, ".instance-lock");
	mkdirSync(dataPath, { recursive: true });
	for (;;) {
		try {
			writeFileSync(file, String(process.pid), { flag: "wx", mode: 0o600 });
			process.once("exit", () => {
				if (readHolder(file) === process.pid) rmSync(file, { force: true });
			});
			return null;
		} catch (error) {
			if (errorCode(error) !== "EEXIST") throw error;
		}
		const holder = readHolder(file);
		if (holder !== null && holder !== process.pid && isRunning(holder)) return holder;
		rmSync(file, { force: true }); // of a process that crashed; its number may even be ours now
	}
}

function readHolder(file: string): number | null {
	try {
		const pid = Number.parseInt(readFileSync(file, "utf8").trim(), 10);
		return pid > 0 ? pid : null;
	} catch {
		return null;
	}
}

function isRunning(pid: number): boolean {
	try {
		process.kill(pid, 0);
		return true;
	} catch (error) {
		return errorCode(error) === "EPERM"; // another user's
	}
}

/** Someone started the application again: they want to see it. */
export function onSecondInstance({ shell, slots, links }: Start): void {
	shell.app.on("second-instance", (argv) => {
		links.openFirstOf(argv);
		const { windowManager } = slots;
		if (!windowManager) return; // the windows are about to open anyway
		inBackground(debugLogger, "Showing the windows", async () => {
			if (windowManager.controlPanelWindow?.page.isCrashed) await windowManager.loadControlPanel();
			await windowManager.createControlPanelWindow();
			if (windowManager.mainWindow) windowManager.enforceMainWindowOnTop();
			else await windowManager.createMainWindow();
		});
	});
}
