/*
 * Serves logging, the notices file, the microphone's permission and the pages of the system's
 * settings. The platform comes from the app object handed in, and it decides both whether the
 * microphone needs asking for and which settings page is opened. Failures to open a folder or file
 * come back as results and are logged under a label.
 */
import { existsSync } from "node:fs";
import { join } from "node:path";
import type { diagnostics } from "#bridge/contract/diagnostics.ts";
import type { HandlersOf } from "#bridge/define.ts";
import { resolveAppChannel } from "#helpers/app/appChannel.ts";
import { setDebugLogging } from "#helpers/app/configuration/debugSwitch.ts";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import { openSystemSettings } from "#helpers/app/systemSettings.ts";
import { getYdotoolStatus } from "#helpers/insertion/ensureYdotool.ts";
import type { Result } from "#types/result.ts";
import type { ShellApp, ShellSystem } from "#types/shell.ts";
import { attempt } from "#utils/lib/attempt.ts";

export interface DiagnosticsNeeds {
	app: Pick<ShellApp, "appPath" | "dataPath" | "resourcesPath" | "platform">;
	system: Pick<ShellSystem, "openExternal" | "openPath" | "microphoneStatus" | "askMicrophone">;
}

export const diagnosticsHandlers = ({ app, system }: DiagnosticsNeeds) => {
	// The label ends up in the log message, for example "Failed to open logs folder".
	const open = (label: string, path: string): Promise<Result> =>
		attempt(debugLogger, `Failed to open ${label}`, async () => {
			await system.openPath(path);
			return { success: true };
		});
	const isMac = app.platform === "darwin"; // elsewhere nobody has to be asked for the microphone
	return {
		getLogLevel: () => debugLogger.getLevel(),
		getAppChannel: () => resolveAppChannel(),
		log: (entry) => {
			debugLogger.logEntry(entry);
			return { success: true };
		},
		getDebugState: () => ({
			enabled: debugLogger.isEnabled(),
			logPath: debugLogger.getLogPath(),
			logLevel: debugLogger.getLevel(),
		}),
		setDebugLogging: (enabled) => setDebugLogging(enabled, app.dataPath, debugLogger),
		openLogsFolder: () => open("logs folder", join(app.dataPath, "logs")),
		openThirdPartyNotices: async () => {
			// The resources folder is looked at first, then the application's own. The former may
			// be null, and join would throw on that, so it is filtered out.
			const places = [app.resourcesPath, app.appPath].filter((folder) => folder !== null);
			const notices = places.map((folder) => join(folder, "NOTICES.md")).find((path) => existsSync(path));
			return notices
				? open("third-party notices", notices)
				: { success: false, error: "NOTICES.md not found" };
		},

		getYdotoolStatus: () => getYdotoolStatus(),

		requestMicrophoneAccess: async () =>
			isMac ? { granted: await system.askMicrophone() } : { granted: true, status: "granted" },
		checkMicrophoneAccess: () => {
			// Only "granted" counts as access. On macOS a status of "denied" gives { granted:
			// false, status: "denied" }; elsewhere the system is not consulted.
			const status = isMac ? system.microphoneStatus() : "granted";
			return { granted: status === "granted", status };
		},
		openMicrophoneSettings: () => openSystemSettings("microphone", system, app.platform),
		openSoundInputSettings: () => openSystemSettings("sound", system, app.platform),
		openAccessibilitySettings: () => openSystemSettings("accessibility", system, app.platform),
		openSystemAudioSettings: () => openSystemSettings("systemAudio", system, app.platform),
	} satisfies Partial<HandlersOf<typeof diagnostics>>;
};
