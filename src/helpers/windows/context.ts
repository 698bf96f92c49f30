import type { DevServerManager } from "#helpers/app/devServerManager.ts";
import type {
	ShellApp,
	ShellDialogs,
	ShellScreen,
	ShellSystem,
	ShellWindow,
	ShellWindows,
} from "#types/shell.ts";
import type { Log } from "#utils/lib/log.ts";
import type { WindowConfig } from "./windowConfig.ts";

/** What windows need of the desktop. Its screen is another one once the desktop is open, so nobody keeps it. */
export interface WindowsShell {
	readonly app: Pick<ShellApp, "on" | "appPath" | "dataPath" | "showDock" | "hideDock">;
	readonly windows: Pick<ShellWindows, "create">;
	readonly screen: ShellScreen;
	readonly dialogs: Pick<ShellDialogs, "errorBox" | "message">;
	readonly system: Pick<ShellSystem, "openExternal">;
}

/** The window manager's own fields. Start-up, tray and updates read them too; null while there is no such window. */
export interface HeldWindows {
	mainWindow: ShellWindow | null;
	controlPanelWindow: ShellWindow | null;
	chatPopoutWindow: ShellWindow | null;
	transcriptionPreviewWindow: ShellWindow | null;
	notePickerWindow: ShellWindow | null;
	modelWizardWindow: ShellWindow | null;
	notificationWindow: ShellWindow | null;
	updateNotificationWindow: ShellWindow | null;
	recordingNoticeWindow: ShellWindow | null;
}

/** What every kind of window works with. */
export interface WindowsContext {
	readonly shell: WindowsShell;
	readonly platform: string;
	readonly config: WindowConfig;
	readonly devServer: Pick<typeof DevServerManager, "getAppFilePath" | "waitForDevServer">;
	readonly log: Pick<Log, "info" | "warn" | "error">;
	readonly held: HeldWindows;
	/** A required update has closed everything but the control panel. */
	isForceUpdateLocked(): boolean;
}

/** Keeps the window in its field for as long as it lives. */
export function hold(held: HeldWindows, field: keyof HeldWindows, window: ShellWindow): void {
	held[field] = window;
	window.on("closed", () => {
		if (held[field] === window) held[field] = null;
	});
}
