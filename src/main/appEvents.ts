import { setImmediate as nextTurn } from "node:timers/promises";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import type { ShellWindows } from "#types/shell.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import type { Start } from "./start.ts";

/** Any of them can come before start-up has made what it needs. */
export function registerAppEvents({ shell, slots }: Pick<Start, "shell" | "slots">): void {
	const { app, windows } = shell;
	const isMac = app.platform === "darwin";
	const keepOverlayOnTop = () => {
		if (slots.windowManager?.mainWindow) slots.windowManager.enforceMainWindowOnTop();
	};

	let isShuttingDown = false;
	app.on("window-all-closed", () => {
		if (!isMac && !isShuttingDown) app.quit();
	});
	app.on("window-focus", (window) => {
		if (window === slots.windowManager?.mainWindow) keepOverlayOnTop();
	});
	app.on("activate", () => {
		const { windowManager } = slots;
		if (!windowManager) return;
		const isFirst = windows.all().length === 0;
		// macOS also takes a drag of the overlay for a click on the dock; that must not cover what the user works in.
		if (isFirst || !windowManager.isOverlayInteractionRecent()) {
			if (isMac) app.showDock();
			const open = async () => {
				if (isFirst) await windowManager.createMainWindow();
				await windowManager.createControlPanelWindow();
			};
			inBackground(debugLogger, "Showing the windows", open);
		}
		keepOverlayOnTop();
	});

	app.on("before-quit", (event) => {
		if (isShuttingDown || !event) return; // an installer that replaces us doesn't wait
		isShuttingDown = true;
		event.preventDefault();
		performSyncTeardown({ shell, slots });
		inBackground(debugLogger, "Quitting", async () => {
			await Promise.all([closeWindows(windows), slots.sidecars?.shutdownAll()]);
			app.exit(0);
		});
	});
}

/** Pages hand over what they still hold back, such as a key that was typed a moment ago. */
async function closeWindows(windows: Pick<ShellWindows, "all">): Promise<void> {
	await nextTurn(); // by then the control panel knows that it shall really close
	const closed = windows.all().map(async (window) => {
		const end = new Promise<void>((resolve) => void window.once("closed", resolve));
		window.close();
		await end;
	});
	await Promise.all(closed);
}

/** Begins the end of everything but windows and child servers. Nobody waits for it, and no failure keeps the rest running. */
function performSyncTeardown({ shell, slots }: Pick<Start, "shell" | "slots">): void {
	const steps: (() => unknown)[] = [
		() => slots.cliBridge?.stop(),
		() => slots.localMcpServer?.stop(),
		() => (slots.hotkeyManager ?? shell.shortcuts).unregisterAll(),
		() => slots.globeKeyManager?.stop(),
		() => slots.windowsKeyManager?.stop(),
		() => slots.linuxKeyManager?.stop(),
		() => slots.meetingDetectionEngine?.stop(),
		() => slots.googleCalendarManager?.stop(),
		() => slots.audioTapManager?.stop(),
		() => slots.linuxPortalAudioManager?.stop(),
		() => slots.meetingAecManager?.stop(),
		() => slots.updateManager?.cleanup(),
		// Plain settings are in the environment at once, and in the file only after a while.
		() => slots.environmentManager?.saveAllKeysToEnvFile(),
	];
	for (const step of steps) inBackground(debugLogger, "Stopping a part of the application", step);
}
