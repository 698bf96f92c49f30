import { setTimeout as pause } from "node:timers/promises";
import {
	CALL_DETECTION_ENABLED,
	MEETING_CAPTURE_ENABLED,
	MEETINGS_ENABLED,
} from "#config/productFeatures.ts";
import { getHostedAuthUrl } from "#helpers/account/cloudAddresses.ts";
import { startOAuthLoopback } from "#helpers/account/oauthLoopback.ts";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import { followTimeZone } from "#helpers/app/followTimeZone.ts";
import { reapStaleSidecars, SidecarPidFile } from "#helpers/app/processes/sidecars.ts";
import { checkAccessibility } from "#helpers/hotkeys/checkAccessibility.ts";
import { registerStoredHotkeys } from "#helpers/hotkeys/slotActions.ts";
import { ensureYdotool } from "#helpers/insertion/ensureYdotool.ts";
import { tellWindows } from "#helpers/ipc/app/settingFanoutHandlers.ts";
import { changeActivationMode } from "#helpers/ipc/hotkeys/hotkeysHandlers.ts";
import { databaseFile } from "#helpers/store/databaseManager.ts";
import { openRecordings } from "#helpers/store/openRecordings.ts";
import { askForRescue, tellRescued } from "#helpers/store/rescue/askForRescue.ts";
import { DamagedStore } from "#helpers/store/rescue/damagedStore.ts";
import { rescueStore } from "#helpers/store/rescue/rescueStore.ts";
import { updateStore } from "#helpers/store/schema/updateStore.ts";
import { HIDDEN_SWITCH } from "#shell/desktopEntries.ts";
import { shouldUseLoopbackRedirect } from "#utils/account/oauthLoopback.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { announceStart } from "./announceStart.ts";
import { wireKeyListener, wireMacKeys } from "./keyWiring.ts";
import { guardNavigation } from "./navigationGuard.ts";
import { prewarmEngines } from "./prewarm.ts";
import { setupProductionPath } from "./releaseChannel.ts";
import type { Start } from "./start.ts";
import { tellInterrupted } from "./tellInterrupted.ts";
import { warnOfGlobeKey } from "./warnOfGlobeKey.ts";
import { prepareWebSession } from "./webSession.ts";

/** On Linux, transparent windows need the compositor's visual, which may come a moment after the desktop. */
const COMPOSITOR_DELAY_MS = 300;
/** A control panel that doesn't load must not keep the overlay away. */
const SPLASH_LEAD_MS = 1000;

/** From a desktop that is ready to a running application. What must work is awaited and ends the start when it fails. */
export async function startApp(start: Start): Promise<void> {
	const { shell, made } = start;
	const compositor = pause(shell.app.platform === "linux" ? COMPOSITOR_DELAY_MS : 0);
	await reapStaleSidecars(new SidecarPidFile(shell.app.dataPath));
	setupProductionPath();
	debugLogger.ensureFileLogging();
	const isAnnounced = await updateStore(shell, databaseFile(shell.app.dataPath));
	await makeManagers(start);
	await made.environmentManager.init();
	made.retranscription.queue.start(); // its jobs may ask for anything
	const recovered = made.keptSessions.recover();
	inBackground(debugLogger, "Looking for interrupted recordings", recovered);
	inBackground(debugLogger, "Looking for graphics cards", made.gpus.logDetectedGpus());
	inBackground(debugLogger, "Measuring this computer", made.machineProfiler.primeMachineProfile());
	serveCommandLine(start);
	await serveTools(start);
	inBackground(debugLogger, "Fetching the cloud models", made.catalogueSync.syncCloudCatalogAndBroadcast());

	await openSignInReturn(start);
	prepareWebSession(shell);
	shell.session.serveMedia("recordings", openRecordings(made.audioStorageManager));
	guardNavigation(shell.app, made.windowManager);
	await openWindows(start, compositor, isAnnounced);
	inBackground(debugLogger, "Telling of an interrupted recording", async () => {
		await recovered;
		tellInterrupted(made);
	});
	await registerStoredHotkeys(made.hotkeyManager, made.environmentManager, made.slotActions);

	made.clipboardManager.preWarmAccessibility();
	if (MEETING_CAPTURE_ENABLED) made.googleCalendarManager.start();
	if (MEETINGS_ENABLED || CALL_DETECTION_ENABLED) made.meetingDetectionEngine.start();
	followCalendar(start);
	prewarmEngines(made);
	inBackground(debugLogger, "The Markdown copies", made.noteFiles.followSetting());
	await made.trayManager.createTray();
	inBackground(debugLogger, "Looking at ydotool", ensureYdotool(shell.dialogs, made.clipboardManager));
	made.windowManager.refreshAppMenu(); // by now the hotkeys have taken their keys
	made.updateManager.checkForUpdatesOnStartup();
	wireKeys(start);
	inBackground(debugLogger, "The last line of the start", announceStart(made));
}

/** A damaged store stops them half-way; once there is a sound one, the others follow. */
async function makeManagers(start: Start): Promise<void> {
	const { managers, made, shell } = start;
	try {
		managers.make(made, start);
	} catch (error) {
		if (!(error instanceof DamagedStore)) throw error;
		if (!(await askForRescue(shell.dialogs, error.file, { isStarting: true }))) {
			shell.app.quit();
			throw error;
		}
		const rescued = rescueStore(error.file);
		managers.make(made, start);
		inBackground(debugLogger, "Telling what was rescued", tellRescued(shell.dialogs, rescued));
	}
}

function serveCommandLine(start: Start): void {
	start.made.cliBridge.start().catch((error: unknown) => {
		debugLogger.error("CLI bridge failed to start", error);
		delete start.slots.cliBridge;
	});
}

/** Only for users who have switched it on, and never without a key of their own. */
async function serveTools(start: Start): Promise<void> {
	const { environmentManager, localMcpServer, mcpServerKey } = start.made;
	if (!localMcpServer) return;
	localMcpServer.removeStaleDiscoveryFile();
	if (!environmentManager.getMcpServerEnabled()) return;
	const stored = await mcpServerKey.ensure();
	if (!stored.success) return debugLogger.warn("Local MCP server not started", stored.code);
	inBackground(debugLogger, "Starting the local MCP server", async () => {
		const result = await localMcpServer.start(stored.key);
		if (!result.success) debugLogger.error("Local MCP server failed to start", result.error);
	});
}

/** Before the first window asks for it. */
async function openSignInReturn({ shell, made, links, protocol, running }: Start): Promise<void> {
	const { packaged, defaultApp } = shell.app;
	if (!getHostedAuthUrl()) return; // nobody signs in
	if (!shouldUseLoopbackRedirect({ packaged, defaultApp, execPath: process.execPath })) return;
	try {
		const loopback = await startOAuthLoopback({ protocol, onCallback: (url) => links.open(url) });
		running.own(loopback, { stop: () => loopback.close() });
		made.signInReturn.url = loopback.redirectUrl;
	} catch (error) {
		debugLogger.warn("OAuth loopback failed to start; falling back to the deep link", error, "auth");
	}
}

/** The splash first: two pages that load at once hold each other up. */
async function openWindows(
	{ shell, made, links }: Start,
	compositor: Promise<void>,
	isAnnounced: boolean,
): Promise<void> {
	const { windowManager, environmentManager } = made;
	windowManager.setActivationModeCache(environmentManager.getActivationMode());
	windowManager.setFloatingIconAutoHide(environmentManager.getFloatingIconAutoHide());
	windowManager.setPanelStartPosition(environmentManager.getPanelStartPosition());
	windowManager.setOverlaySize(environmentManager.getOverlaySize());

	const isMinimized =
		!isAnnounced && (environmentManager.getStartMinimized() || process.argv.includes(HIDDEN_SWITCH));
	debugLogger.info("Start minimized", { enabled: isMinimized });
	await shell.app.whenReady();
	const panel = isMinimized ? null : windowManager.createControlPanelWindow();
	await Promise.all([compositor, Promise.race([panel, pause(SPLASH_LEAD_MS)])]);
	await Promise.all([windowManager.createMainWindow(), panel]);
	links.windowsAreOpen();
}

function followCalendar({ shell, made }: Start): void {
	shell.app.on("window-focus", () => {
		followTimeZone(); // travellers often set it when the computer has long been awake
		made.googleCalendarManager.syncOnFocus();
	});
	shell.app.on("resume", () => {
		followTimeZone();
		made.googleCalendarManager.onWakeFromSleep();
	});
}

function wireKeys({ shell, made }: Start): void {
	const { hotkeyManager, windowManager, linuxKeyManager, windowsKeyManager, globeKeyManager } = made;
	const needs = { hotkeyManager, windows: windowManager, controls: windowManager, activation: windowManager };
	if (shell.app.platform === "darwin") {
		const check = () => void checkAccessibility(shell.system, windowManager);
		warnOfGlobeKey(shell.dialogs, globeKeyManager);
		return wireMacKeys({ ...needs, globeKeyManager, checkAccessibility: check });
	}
	const keyManager = shell.app.platform === "win32" ? windowsKeyManager : linuxKeyManager;
	const tapAgain = () => {
		changeActivationMode(made, "tap");
		tellWindows(shell, [{ key: "activationMode", value: "tap" }]);
	};
	const byPlace = (hotkey: string) => shell.shortcuts.byPlace?.(hotkey) ?? hotkey;
	wireKeyListener({ ...needs, keyManager, tapAgain, byPlace });
}
