/*
 * Keeps the references to the windows and joins the operations on them into one object. The
 * constructor builds a context that points back to this manager, makes each group of operations
 * from it, and copies them onto the instance; the interface of the same name declares them to the
 * type checker. Some groups take functions from earlier ones, so they are made in a fixed order.
 * The class itself adds the way to the hotkey manager, the localized titles and the lock for a
 * required update.
 */
import { debugLogger } from "#helpers/app/debugLogger.ts";
import { DevServerManager } from "#helpers/app/devServerManager.ts";
import { i18nMain } from "#helpers/app/i18nMain.ts";
import { createDictationActivation } from "#helpers/hotkeys/createDictationActivation.ts";
import { isWayland } from "#helpers/hotkeys/desktopSession.ts";
import type { HotkeyManager } from "#helpers/hotkeys/hotkeyManager.ts";
import type { RunningRecordings } from "#helpers/meetings/capture/runningRecordings.ts";
import type { HotkeyString, HotkeyUpdateResult } from "#types/hotkeys.ts";
import type { NotificationPreferences } from "#types/notices.ts";
import type { ActivationMode } from "#types/settings.ts";
import type { ShellWindow } from "#types/shell.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { type ChatPopout, chatPopout } from "./chatPopout.ts";
import { type ControlPanel, controlPanel } from "./controlPanel.ts";
import { type MeetingNotice, meetingNotice } from "./notices/meetingNotice.ts";
import { type RecordingNotice, recordingNotice } from "./notices/recordingNotice.ts";
import { type UpdateNotice, updateNotice } from "./notices/updateNotice.ts";
import { type DictationCommands, dictationCommands } from "./overlay/dictationCommands.ts";
import type { DictationActivation, DictationControls } from "./overlay/dictationControls.ts";
import { type Overlay, overlay } from "./overlay/overlay.ts";
import { type Pages, pages } from "./pages.ts";
import { type ModelWizard, modelWizard } from "./small/modelWizard.ts";
import { type NotePicker, notePicker } from "./small/notePicker.ts";
import { type TranscriptionPreview, transcriptionPreview } from "./small/transcriptionPreview.ts";
import { createWindowConfig } from "./windowConfig.ts";
import {
	holdIn,
	type WindowManagerFields,
	type WindowsContext,
	type WindowsShell,
} from "./windowsContext.ts";

interface WindowManagerParts {
	shell: WindowsShell;
	hotkeyManager: HotkeyManager;
	runningRecordings: Pick<RunningRecordings, "findConversation" | "afterConversation">;
	installAppMenu(menu: { windowManager: WindowManager }): void;
	platform?: string;
	environment?: NodeJS.ProcessEnv;
	devServer?: WindowsContext["devServer"];
	log?: WindowsContext["log"];
	/** Milliseconds of a clock that nobody sets. */
	now?: () => number;
}

// oxlint-disable-next-line typescript/no-unsafe-declaration-merging -- the constructor assigns the operations
export interface WindowManager
	extends Pages,
		Overlay,
		DictationCommands,
		DictationActivation,
		ControlPanel,
		ChatPopout,
		TranscriptionPreview,
		NotePicker,
		ModelWizard,
		MeetingNotice,
		UpdateNotice,
		RecordingNotice {}

/** Every window of the application: each kind exists at most once, and is made, shown and told things only here. */
// oxlint-disable-next-line typescript/no-unsafe-declaration-merging -- the constructor assigns the operations
export class WindowManager implements WindowManagerFields, DictationControls {
	mainWindow: ShellWindow | null = null;
	controlPanelWindow: ShellWindow | null = null;
	chatPopoutWindow: ShellWindow | null = null;
	transcriptionPreviewWindow: ShellWindow | null = null;
	notePickerWindow: ShellWindow | null = null;
	modelWizardWindow: ShellWindow | null = null;
	notificationWindow: ShellWindow | null = null;
	updateNotificationWindow: ShellWindow | null = null;
	recordingNoticeWindow: ShellWindow | null = null;
	/**
	 * Turned on by "before-quit"; nothing in this class turns it off again.
	 */
	isQuitting = false;

	// Set by start-up as soon as these exist.
	hasTrayIcon = (): boolean => false;
	/**
	 * Answers false until it is replaced, so callers need no test for null.
	 */
	isDownloading = (): boolean => false;
	meetingDetectionEngine: WindowManagerFields["meetingDetectionEngine"] = null;
	textEditMonitor: WindowManagerFields["textEditMonitor"] = null;
	pressedPlace: WindowManagerFields["pressedPlace"] = null;

	/** What the windows last said of the user's settings. */
	readonly notificationPrefs: NotificationPreferences = {
		notificationsEnabled: true,
		notifyMeetingDetection: true,
		notifyCalendarReminders: true,
		notifyUpdates: true,
		notifyBrewComplete: true,
		notifyRecordingStarted: true,
		speakRecordingNotice: false,
	};
	readonly hotkeyManager: HotkeyManager;
	private activationMode: ActivationMode = "tap";
	private isLocked = false;
	/** The overlay was in sight before. */
	private isPanelLocked = false;

	constructor(private readonly parts: WindowManagerParts) {
		const { shell, hotkeyManager, platform = process.platform, environment = process.env } = parts;
		const { log = debugLogger, now = () => performance.now() } = parts;
		this.hotkeyManager = hotkeyManager;
		// The manager in here has no window operations yet. A group may keep the reference while
		// it is being made, but can call those operations only after the assignments below.
		const ctx: WindowsContext = {
			shell,
			platform,
			isWayland: platform === "linux" && isWayland(environment),
			config: createWindowConfig(platform, environment),
			devServer: parts.devServer ?? DevServerManager,
			log,
			manager: this,
			// A function and not a value, so that each call sees the lock as it is then.
			isForceUpdateLocked: () => this.isLocked,
			hold: holdIn(this),
		};
		// Wrapped, because the bare method would lose its "this" when another module calls it.
		const refreshAppMenu = () => this.refreshAppMenu();

		const content = pages(ctx);
		// Made before the overlay and the control panel, which both take a function from it.
		const recording = recordingNotice(ctx, content);
		const pill = overlay(ctx, content, {
			registerHotkey: () => this.initializeHotkey(),
			refreshAppMenu,
			onMenu: recording.makeWayForMenu,
			now,
		});
		const commands = dictationCommands(ctx, pill, hotkeyManager, parts.runningRecordings);
		const panel = controlPanel(ctx, content, {
			refreshAppMenu,
			onPlaced: recording.keepPanelFree,
		});
		// These become properties of the instance: one named like a method of the class would hide
		// it, and of two equal names the later group wins.
		Object.assign(
			this,
			content,
			pill,
			commands,
			panel,
			recording,
			chatPopout(ctx, content, panel, recording),
			transcriptionPreview(ctx, content),
			notePicker(ctx, content),
			modelWizard(ctx, content),
			meetingNotice(ctx, content),
			updateNotice(ctx, content),
		);
		// Needs a second step, since it gets this object as its controls and the operations
		// assigned above have to be on it.
		Object.assign(this, createDictationActivation({ controls: this, hotkeys: hotkeyManager, platform, now }));

		shell.app.on("before-quit", () => {
			// Set at once, before the hotkeys are released in the background, so that whatever
			// else happens during the quit can already see it.
			this.isQuitting = true;
			inBackground(log, "Releasing the hotkeys", () => hotkeyManager.unregisterAll());
		});
	}

	// ---- hotkeys

	async initializeHotkey(): Promise<void> {
		// The hotkey is registered for the overlay window; without one there is nothing to do yet.
		if (!this.mainWindow) return;
		await this.hotkeyManager.initializeHotkey(this.mainWindow, this.createHotkeyCallback());
	}
	updateHotkey(hotkey: HotkeyString): Promise<HotkeyUpdateResult> {
		return this.hotkeyManager.updateHotkey(hotkey, this.createHotkeyCallback());
	}
	setHotkeyListeningMode(enabled: boolean): Promise<void> {
		return this.hotkeyManager.setListeningMode(enabled);
	}
	isUsingGnomeHotkeys(): boolean {
		return this.hotkeyManager.isUsingGnome();
	}
	isUsingHyprlandHotkeys(): boolean {
		return this.hotkeyManager.isUsingHyprland();
	}
	isUsingKDEHotkeys(): boolean {
		return this.hotkeyManager.isUsingKDE();
	}
	isUsingNativeShortcutHotkeys(): boolean {
		return this.hotkeyManager.isUsingNativeShortcut();
	}
	getActivationMode(): ActivationMode {
		return this.activationMode;
	}
	setActivationModeCache(mode: string): void {
		// Any text but "push" falls back to "tap": "hold" or an empty setting gives "tap".
		this.activationMode = mode === "push" ? "push" : "tap";
	}
	captureTargetPid(): void {
		this.textEditMonitor?.captureTargetPid();
	}

	// ---- all windows

	refreshAppMenu(): void {
		this.parts.installAppMenu({ windowManager: this });
	}
	/** After a change of the interface language. */
	refreshLocalizedUi(): void {
		this.refreshAppMenu();
		// A window that doesn't exist is passed over here and in the next lines.
		this.controlPanelWindow?.setTitle(i18nMain.t("window.controlPanelTitle"));
		this.mainWindow?.setTitle(i18nMain.t("window.voiceRecorderTitle"));
		this.chatPopoutWindow?.setTitle(i18nMain.t("window.chatPopoutTitle"));
		this.modelWizardWindow?.setTitle(i18nMain.t("modelWizard.title"));
	}

	/** While a required update is missing, nothing new begins, and only the control panel remains, which offers it. */
	isForceUpdateLocked(): boolean {
		return this.isLocked;
	}
	setForceUpdateLock(isRequired: boolean): void {
		// Just a real true locks; any other value that gets past the types counts as not required.
		const isLocked = isRequired === true;
		// The update manager repeats the same value with each check. Without this line a second
		// lock would find the overlay already hidden, note that it was out of sight, and never
		// bring it back.
		if (isLocked === this.isLocked) return;
		this.isLocked = isLocked;
		if (!isLocked) {
			// The overlay returns only if the lock has hidden it. The chat popout stays closed.
			if (this.isPanelLocked) this.showDictationPanel();
			this.isPanelLocked = false;
			return;
		}
		const { runningRecordings } = this.parts;
		// A conversation that the overlay itself records is spared here and handled by the
		// callback below. With no conversation at all, the comparison holds and an active
		// dictation is stopped.
		const isDictating = this.isDictationActive() && runningRecordings.findConversation()?.by !== "overlay";
		if (isDictating) this.sendStopDictation({ force: true });
		// Whoever is recorded has to be able to end that.
		runningRecordings.afterConversation(() => {
			// The conversation may outlast the lock. If the update was withdrawn meanwhile, the
			// windows stay as they are.
			if (!this.isLocked) return;
			// Looked up just before hiding, not when the lock began, so it tells what the user saw
			// last. An overlay that was already hidden gives false and stays hidden after the
			// lock.
			this.isPanelLocked = this.mainWindow?.isVisible === true;
			this.hideDictationPanel();
			this.hideChatPopout();
		});
	}
}
