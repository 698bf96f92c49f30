import { debugLogger } from "#helpers/app/debugLogger.ts";
import { changeLanguage } from "#helpers/app/i18nMain.ts";
import { setupProductionPath } from "./releaseChannel.ts";
import { make, type Start } from "./start.ts";

/** Everything that requests of windows need. The hub comes last and finds all of it; no window exists yet. */
export function initializeCoreManagers(start: Start): void {
	const { made } = start;
	setupProductionPath();
	debugLogger.ensureFileLogging();

	make(start, "secretCrypto", "tokenStore", "environmentManager");
	process.env.UI_LANGUAGE = changeLanguage(made.environmentManager.getUiLanguage());
	debugLogger.refreshLogLevel(); // the configuration files may name another one

	make(start, "hotkeyManager", "windowManager", "databaseManager", "clipboardManager");
	make(
		start,
		"sidecarPidFile",
		"ffmpeg",
		"whisperManager",
		"whisperCudaManager",
		"parakeetManager",
		"modelManager",
	);

	make(start, "googleCalendarManager", "meetingDetectionEngine");
	const { googleCalendarManager, meetingDetectionEngine, windowManager } = made;
	windowManager.meetingDetectionEngine = meetingDetectionEngine;
	meetingDetectionEngine.setSignedInProvider(() => made.tokenStore.isSignedIn());
	googleCalendarManager.setMeetingPromptHandler((event, mode) => {
		if (mode === "auto") meetingDetectionEngine.autoStartCalendarMeeting(event);
		else meetingDetectionEngine.promptForCalendarMeeting(event);
	});

	make(start, "updateManager", "windowsKeyManager", "linuxKeyManager", "textEditMonitor");
	make(start, "audioTapManager", "linuxPortalAudioManager", "meetingAecManager");
	windowManager.textEditMonitor = made.textEditMonitor;

	make(start, "slotActions", "ipcHandlers");
	make(start, "trayManager"); // before the windows, which tell once what its menu shows
}

/** The servers that quitting waits for. */
export function registerSidecars(start: Start): void {
	make(start, "sidecars");
	const { sidecars, whisperManager, parakeetManager, modelManager, hotkeyManager } = start.made;
	sidecars.register("whisper", () => whisperManager.dispose());
	sidecars.register("parakeet", () => parakeetManager.stopServer());
	sidecars.register("llama", () => modelManager.stopServer());
	sidecars.register("hotkeys", () => hotkeyManager.unregisterAll()); // some desktops keep them otherwise
}
