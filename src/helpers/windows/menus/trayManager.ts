/*
 * Owns the tray icon and keeps its menu in step with the application. The setters only store
 * values; updateTrayMenu joins them with what the windows, the hotkeys and the note store report,
 * has trayMenu make the entries and replaces the whole menu. Without an icon an update does
 * nothing, but values set earlier are kept and appear in the first menu. Besides calls from
 * outside, redraws follow the events of the two watched windows, new pages and the overlay's
 * toggle.
 */
import { existsSync } from "node:fs";
import { join } from "node:path";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import { i18nMain } from "#helpers/app/i18nMain.ts";
import type { DatabaseManager } from "#helpers/store/databaseManager.ts";
import type { WindowManager } from "#helpers/windows/windowManager.ts";
import type { AudioDevice, DictationDestination, MicrophoneChoice } from "#types/settings.ts";
import type { Shell, ShellImage, ShellTray, ShellWindow } from "#types/shell.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { isMenuAccelerator } from "#utils/windows/isMenuAccelerator.ts";
import { trayMenu } from "./trayMenu.ts";

const RECENT_NOTES = 12;
/**
 * Platforms that are not listed, such as linux, get icon.png in _loadIcon.
 */
const ICON_NAMES: Record<string, string> = { darwin: "iconTemplate@3x.png", win32: "icon.ico" };

/** A black disc, for an installation that lost its pictures. */
const PLAIN_ICON =
	"iVBORw0KGgoAAAANSUhEUgAAABAAAAAQCAQAAAC1+jfqAAAAXUlEQVQoz62Ruw2AMAxEXxjCy6VgiqzDWs42pkBECnCRC+zu3slf+DOMhhM4DXvjSkxZ1/hhsQ8cBAYbALuYauguKjgUAEJuVq4WXeB+z3AIw9AXWyTvkLhk4hciTv1iUdXQ8bCXAAAAAElFTkSuQmCC";

interface TrayNeeds {
	shell: Pick<Shell, "tray" | "system"> & {
		app: Pick<Shell["app"], "platform" | "appPath" | "resourcesPath" | "on" | "quit" | "showDock">;
	};
	windowManager: WindowManager;
	databaseManager: Pick<DatabaseManager, "getNotes">;
	hotkeyManager: { getSlotHotkey(slot: "agent"): string | null };
	/**
	 * The menu reports a choice through these two callbacks and doesn't store it. The mark moves
	 * once the new value comes back through a setter and the menu is redrawn.
	 */
	selectDictationNote(noteId: number | null): void;
	selectMicrophone(choice: MicrophoneChoice): void;
}

/** The handle on the application that stays when every window is hidden. */
export class TrayManager {
	/**
	 * Null before creation, after a failed creation and once the icon is destroyed.
	 */
	private tray: ShellTray | null = null;
	private audioDevices: AudioDevice[] = [];
	private microphone: MicrophoneChoice = { preferBuiltInMic: true, selectedMicDeviceId: "" };
	private targetNoteId: number | null = null;
	private destination: DictationDestination = "note";
	private recordsDeviceAudio = true;
	private isLiveCallRecording = false;
	/**
	 * Keeps a window from getting its listeners twice, without holding on to windows that are
	 * gone.
	 */
	private readonly watched = new WeakSet<ShellWindow>();

	constructor(private readonly needs: TrayNeeds) {}

	/** Where no tray host runs, closing the control panel must not make it unreachable. */
	hasIcon(): boolean {
		// The icon object can outlive its host, so both are asked.
		return this.tray !== null && this.needs.shell.tray.isAvailable();
	}

	/**
	 * A failure is logged and the promise still resolves; no listeners are added then, and later
	 * updates return at once. The page-created handler waits for setImmediate, so the redraw runs
	 * after the code that is making the page has finished its current step.
	 */
	async createTray(): Promise<void> {
		const { app, tray: factory } = this.needs.shell;
		try {
			this.tray = await factory.create(this._loadIcon());
		} catch (error) {
			return debugLogger.error("Error creating tray icon", errorMessage(error));
		}
		// On darwin a click is left to the icon's menu.
		if (app.platform !== "darwin") this.tray.on("click", () => this.showControlPanelFromTray());
		this.tray.on("destroyed", () => {
			this.tray = null;
			debugLogger.debug("Tray icon destroyed", undefined, "tray");
		});
		// A window that is made again is watched like the first one.
		app.on("page-created", () => setImmediate(() => this.updateTrayMenu()));
		this.updateTrayMenu();
	}

	updateTrayMenu(): void {
		if (!this.tray) return;
		const { windowManager, hotkeyManager, shell, selectDictationNote, selectMicrophone } = this.needs;
		// Repeated at each update, so a window made after the last one is picked up here.
		this._watch(windowManager.mainWindow);
		this._watch(windowManager.controlPanelWindow);
		const chatKey = hotkeyManager.getSlotHotkey("agent") ?? "";
		// Gives a click handler: the work starts at the click, not while the menu is drawn.
		const open = (label: string, run: () => Promise<unknown>) => () => inBackground(debugLogger, label, run);
		// Notes are read only for the "note" destination, since paste mode shows no list. A hotkey
		// that cannot be drawn is left out as undefined.
		const menu = trayMenu(
			{
				isOverlayVisible: windowManager.isDictationPanelVisible(),
				isForceUpdateLocked: windowManager.isForceUpdateLocked(),
				chatAccelerator: isMenuAccelerator(chatKey) ? chatKey : undefined,
				isLiveCallRecording: this.isLiveCallRecording,
				destination: this.destination,
				recordsDeviceAudio: this.recordsDeviceAudio,
				targetNoteId: this.targetNoteId,
				recentNotes: this.destination === "note" ? this._recentNotes() : [],
				microphone: this.microphone,
				audioDevices: this.audioDevices,
			},
			{
				toggleOverlay: () => {
					// Visibility is read at the click, as the menu may be older than the overlay's
					// present state.
					if (windowManager.isDictationPanelVisible()) windowManager.hideDictationPanel();
					else windowManager.showDictationPanel({ focus: true });
					this.updateTrayMenu();
				},
				openControlPanel: () => this.showControlPanelFromTray(),
				openChat: open("The chat pop-out", () => windowManager.showChatPopout()),
				openLiveTranscript: open("The live transcript", () => windowManager.openLiveCallInChatPopout()),
				selectDictationNote,
				selectMicrophone,
				quit: () => {
					debugLogger.info("Quitting app via tray menu", undefined, "tray");
					shell.app.quit();
				},
			},
		);
		// Set with each menu so that it follows a change of language.
		this.tray.setToolTip(i18nMain.t("tray.tooltip"));
		this.tray.setMenu(menu);
	}

	showControlPanelFromTray(): void {
		const { windowManager, shell } = this.needs;
		inBackground(debugLogger, "Opening the control panel from the tray", async () => {
			shell.app.showDock();
			// Also called when the panel exists already. The page is looked up only after the
			// wait, because before it there may be no window.
			await windowManager.createControlPanelWindow();
			const page = windowManager.controlPanelWindow?.page;
			// Showing the window again wouldn't bring back a crashed page.
			if (page?.isCrashed) page.reload();
		});
	}

	setAudioDevices(devices: AudioDevice[]): void {
		// Anything that is not a list counts as no devices.
		this.audioDevices = Array.isArray(devices) ? devices : [];
	}
	setPreferBuiltInMic(isPreferred: boolean): void {
		// Only an explicit false turns the preference off, so a missing value keeps the default.
		this.microphone = { ...this.microphone, preferBuiltInMic: isPreferred !== false };
	}
	setSelectedMicDeviceId(deviceId: string): void {
		this.microphone = {
			...this.microphone,
			selectedMicDeviceId: typeof deviceId === "string" ? deviceId : "",
		};
	}
	setDictationTargetNoteId(noteId: number | null): void {
		this.targetNoteId = noteId ?? null;
	}
	setDictationDestination(destination: DictationDestination): void {
		// Every value other than "paste" means "note".
		this.destination = destination === "paste" ? "paste" : "note";
	}
	setSpeakerDiarizationEnabled(isEnabled: boolean): void {
		this.recordsDeviceAudio = isEnabled !== false;
	}
	setLiveCallRecording(isRecording: boolean): void {
		// The reverse of the two flags above: only an explicit true counts, so a missing value
		// shows no live call.
		this.isLiveCallRecording = isRecording === true;
	}

	private _watch(window: ShellWindow | null): void {
		if (!window || window.isDestroyed || this.watched.has(window)) return;
		this.watched.add(window);
		for (const event of ["show", "hide", "minimize", "restore", "closed"] as const) {
			window.on(event, () => this.updateTrayMenu());
		}
	}

	/**
	 * A failed read costs the list of notes, not the rest of the menu.
	 */
	private _recentNotes() {
		try {
			return this.needs.databaseManager.getNotes("personal", RECENT_NOTES);
		} catch (error) {
			debugLogger.warn("Failed to load notes for tray menu", { error: errorMessage(error) }, "tray");
			return [];
		}
	}

	private _loadIcon(): ShellImage {
		const { app, system } = this.needs.shell;
		const name = ICON_NAMES[app.platform] ?? "icon.png";
		// The resources folder is tried before the application's own. With a null resourcesPath on
		// linux, the one candidate is src/assets/icon.png below appPath.
		const folders = [app.resourcesPath, app.appPath].filter((folder) => folder !== null);
		for (const path of folders.map((folder) => join(folder, "src", "assets", name))) {
			if (!existsSync(path)) continue;
			const image = system.imageFromFile(path);
			// A file can exist and still give no picture; the next folder is tried then.
			if (image.isEmpty) continue;
			debugLogger.debug("Using tray icon", { path }, "tray");
			// A template image is recoloured by macOS to suit a light or dark menu bar.
			return app.platform === "darwin" ? { ...image, isTemplate: true } : image;
		}
		debugLogger.error("Could not find tray icon in any expected location");
		return system.imageFromPng(Buffer.from(PLAIN_ICON, "base64"));
	}
}
