/*
 * Turns calls from pages into actions on windows. Handlers wrapped in fromPage receive the calling
 * page, and windowOf finds the window they minimise, maximise or close; the others don't look at
 * who called and go to the window manager or the app. The second table lets a hit rectangle
 * through only when it comes from the main window's own page. Both tables are checked against
 * their contracts at compile time by satisfies.
 */
import type { hotkeys } from "#bridge/contract/hotkeys.ts";
import type { windows } from "#bridge/contract/windows.ts";
import { fromPage, type HandlersOf } from "#bridge/define.ts";
import type { WindowManager } from "#helpers/windows/windowManager.ts";
import { askTool, runTool } from "#shell/processes/runTool.ts";
import type { ShellApp, ShellPage, ShellWindows } from "#types/shell.ts";

export interface WindowsNeeds {
	windowManager: WindowManager;
	app: Pick<ShellApp, "quit" | "showDock">;
	windows: Pick<ShellWindows, "of">;
	platform?: string;
}

/** Windows that steer themselves, the overlay and the control panel. */
export const windowsHandlers = (hub: WindowsNeeds) => {
	const { windowManager, app, platform = process.platform } = hub;
	// A page without a window of its own steers the control panel. That may be missing too, hence
	// the optional calls below: minimise, maximise and close then do nothing, and
	// windowIsMaximized answers false.
	const windowOf = (page: ShellPage) => hub.windows.of(page) ?? windowManager.controlPanelWindow;

	return {
		windowMinimize: fromPage((page) => windowOf(page)?.minimize()),
		windowMaximize: fromPage((page) => {
			const window = windowOf(page);
			if (window?.isMaximized) window.unmaximize();
			else window?.maximize();
		}),
		windowClose: fromPage((page) => windowOf(page)?.close()),
		windowIsMaximized: fromPage((page) => windowOf(page)?.isMaximized ?? false),

		/** Linux has this one. Its desktops only know whether they have started it themselves. */
		hasScreenReader: async () =>
			platform === "linux" &&
			(await askTool(runTool, "pgrep", ["-x", "-u", `${process.getuid?.()}`, "orca"])) !== null,
		openControlPanel: async () => {
			await windowManager.createControlPanelWindow();
			return { success: true };
		},
		splashSequenceFinished: () => windowManager.exitSplashWindowMode(),
		snapToMeetingMode: () => windowManager.snapControlPanelToMeetingMode(),
		restoreFromMeetingMode: () => {
			windowManager.restoreControlPanelFromMeetingMode();
			windowManager.meetingDetectionEngine?.setMeetingModeActive(false);
		},
		appQuit: () => app.quit(),

		hideWindow: () => {
			windowManager.hideDictationPanel();
			if (platform === "darwin") app.showDock();
		},
		// With void the caller doesn't wait for the panel and gets nothing back.
		showDictationPanel: () => void windowManager.showDictationPanel(),
		setMainWindowInteractivity: (interactive, focusable) => {
			windowManager.setMainWindowInteractivity(Boolean(interactive));
			// Left out, focusable changes nothing. Boolean(undefined) would be false and would
			// take the focus away from callers who only meant the first argument.
			if (typeof focusable === "boolean") windowManager.setMainWindowFocusable(focusable);
			return { success: true };
		},
		// Unlike in the handler above, a missing value counts as false here.
		setMainWindowFocusable: (focusable) => windowManager.setMainWindowFocusable(Boolean(focusable)),
		setNotificationInteractivity: (interactive) => {
			windowManager.setNotificationInteractivity(Boolean(interactive));
			return { success: true };
		},
		resizeMainWindow: (sizeKey) => windowManager.resizeMainWindow(sizeKey),
		resizeMainWindowBounds: (width, height) => windowManager.resizeMainWindowBounds(width, height),
		startWindowDrag: (pressed) => windowManager.startWindowDrag(pressed),
		stopWindowDrag: () => windowManager.stopWindowDrag(),
	} satisfies HandlersOf<typeof windows>;
};

/** What the overlay says of itself; a member of the table of hotkeys. */
export const overlayHandlers = ({ windowManager }: Pick<WindowsNeeds, "windowManager">) =>
	({
		reportOverlayHitRect: fromPage((page, report) => {
			if (page === windowManager.mainWindow?.page) windowManager.setOverlayHitRect(report);
		}),
	}) satisfies Partial<HandlersOf<typeof hotkeys>>;
