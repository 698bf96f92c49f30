/*
 * Puts a WindowManager and a HotkeyManager on one fake shell, so that window and hotkey logic runs
 * in memory. Both managers and the recordings take their windows from that shell, so what a test
 * does to it reaches all of them. Time stands still until a test moves it, and warnings and errors
 * are collected, not thrown.
 */
import { HotkeyManager } from "#helpers/hotkeys/hotkeyManager.ts";
import { RunningRecordings } from "#helpers/meetings/capture/runningRecordings.ts";
import { WindowManager } from "#helpers/windows/windowManager.ts";
import { fakeShell } from "./fakeShell.ts";

/** The real window and hotkey managers on a desktop in memory. F8 dictates. */
export function testWindowManager({
	platform = "linux",
	environment = {},
	...desktop
}: Parameters<typeof fakeShell>[0] & { platform?: string; environment?: NodeJS.ProcessEnv } = {}) {
	const shell = fakeShell(desktop);
	const clock = { now: 0 };
	/** Warnings and errors. */
	const complaints: string[] = [];
	const complain = (message: string) => void complaints.push(message);
	const log = { trace() {}, debug() {}, info() {}, warn: complain, error: complain };
	const hotkeyManager = new HotkeyManager({
		shortcuts: shell.shortcuts,
		windows: shell.windows,
		environmentManager: {
			getDictationKey: () => "F8",
			saveDictationKey: (key) => ({ success: true, key }),
		},
		platform,
		env: {},
		log,
	});
	const runningRecordings = new RunningRecordings(shell.windows);
	const manager = new WindowManager({
		shell,
		hotkeyManager,
		runningRecordings,
		installAppMenu() {},
		platform,
		environment,
		devServer: { getAppFilePath: () => null, waitForDevServer: async () => true },
		log,
		// Read anew at each call from the object that is returned, so a test moves the manager's
		// time by setting clock.now.
		now: () => clock.now,
	});
	return { shell, manager, runningRecordings, clock, complaints };
}
