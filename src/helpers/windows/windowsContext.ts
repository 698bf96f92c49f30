import type { DevServerManager } from "#helpers/app/devServerManager.ts";
import type { RunningRecording } from "#types/meetings.ts";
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
	readonly windows: Pick<ShellWindows, "create" | "focused">;
	readonly screen: ShellScreen;
	readonly dialogs: Pick<ShellDialogs, "errorBox" | "message">;
	readonly system: Pick<ShellSystem, "openExternal">;
}

/** Null while there is no such window. */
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

/** The window manager's own fields, which start-up, tray and updates read and write as well. */
export interface WindowManagerFields extends HeldWindows {
	/** From then on, closing the control panel really closes it. */
	isQuitting: boolean;
	/** Without a tray icon, a hidden control panel could not be found again. */
	hasTrayIcon: () => boolean;
	/** A window may have the next model in mind already. */
	isDownloading: () => boolean;
	meetingDetectionEngine: {
		onConversationBegin(noteId: number | null): void;
		onRecordingEnd(by: RunningRecording["by"], ended?: RunningRecording, isStopped?: boolean): void;
		setMeetingModeActive(isActive: boolean): void;
		handleNotificationTimeout(): void;
	} | null;
	textEditMonitor: { captureTargetPid(): void } | null;
	pressedPlace: { press(): void } | null;
}

/** What every kind of window works with. */
export interface WindowsContext {
	readonly shell: WindowsShell;
	readonly platform: string;
	readonly isWayland: boolean;
	readonly config: WindowConfig;
	readonly devServer: Pick<typeof DevServerManager, "getAppFilePath" | "waitForDevServer">;
	readonly log: Pick<Log, "debug" | "info" | "warn" | "error">;
	readonly manager: WindowManagerFields;
	/** A required update has closed everything but the control panel. */
	isForceUpdateLocked(): boolean;
	/** Keeps a new window in its field for as long as it lives. */
	hold(field: keyof HeldWindows, window: ShellWindow): void;
}

export const holdIn =
	(manager: HeldWindows) =>
	(field: keyof HeldWindows, window: ShellWindow): void => {
		manager[field] = window;
		window.on("closed", () => {
			if (manager[field] === window) manager[field] = null;
		});
	};
