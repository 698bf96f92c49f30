/*
 * Spreads a changed setting to the places that hold a copy of it: the tray, the windows, and the
 * stored settings. A change made in a window comes through the handlers, which pass the page on so
 * that tellWindows can leave it out. A choice from the tray or the main process comes through
 * selectMicrophone or pushDictationTarget, which name no sender, so every window hears of it.
 * Changes to the tray go through updateTray, so that its menu is rebuilt after them.
 */
import type { hotkeys } from "#bridge/contract/hotkeys.ts";
import type { keys } from "#bridge/contract/keys.ts";
import { fromPage, type HandlersOf } from "#bridge/define.ts";
import type { EnvironmentManager } from "#helpers/app/configuration/environmentManager.ts";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import { BrowserSound } from "#helpers/dictation/browserSound.ts";
import type { SpeechInForce } from "#helpers/speech/speechInForce.ts";
import type { DatabaseManager } from "#helpers/store/databaseManager.ts";
import type { NoteFiles } from "#helpers/store/mirror/noteFiles.ts";
import { tellOthers } from "#helpers/windows/broadcast.ts";
import type { TrayManager } from "#helpers/windows/menus/trayManager.ts";
import { sendEvent } from "#helpers/windows/sendEvent.ts";
import type { WindowManager } from "#helpers/windows/windowManager.ts";
import type { DictationTargetOptions, MicrophoneChoice, SettingUpdate } from "#types/settings.ts";
import type { ShellApp, ShellPage, ShellWindows } from "#types/shell.ts";
import { type DictationTarget, nextTarget } from "#utils/dictation/dictationTargetPolicy.ts";
import { inBackground } from "#utils/lib/inBackground.ts";

/**
 * What a choice from outside the windows needs. The handlers' own needs extend it, so one hub
 * serves both ways in.
 */
interface FanoutNeeds {
	windows: Pick<ShellWindows, "broadcast">;
	windowManager: WindowManager;
	environmentManager: EnvironmentManager;
	trayManager: TrayManager;
}

interface SettingNeeds extends FanoutNeeds {
	app: Pick<ShellApp, "appPath" | "resourcesPath" | "dataPath">;
	databaseManager: Pick<DatabaseManager, "setKeptSettings">;
	noteFiles: Pick<NoteFiles, "followSetting">;
	speechInForce: Pick<SpeechInForce, "look">;
}

/** Receivers apply them one by one, so their order matters: a pin before its target, a preference before its device. */
export function tellWindows(
	{ windows }: Pick<FanoutNeeds, "windows">,
	updates: SettingUpdate[],
	sender?: ShellPage,
): void {
	// One event for each update, in the order of the list. Without a sender no window is left out.
	for (const update of updates) tellOthers(windows, sender, "setting-updated", update);
}

/**
 * The change runs to its end before the menu is rebuilt, so several setters in one call cost one
 * rebuild, and the menu can't show half of them.
 */
function updateTray({ trayManager }: FanoutNeeds, change: (tray: TrayManager) => void): void {
	change(trayManager);
	trayManager.updateTrayMenu();
}

/**
 * The one path for a microphone, whether chosen in the tray or in a window. Both values travel
 * together, so the preference and the device can't drift apart between tray and windows.
 */
function shareMicrophone(hub: FanoutNeeds, choice: MicrophoneChoice, sender?: ShellPage): void {
	const { preferBuiltInMic, selectedMicDeviceId } = choice;
	updateTray(hub, (tray) => {
		tray.setPreferBuiltInMic(preferBuiltInMic);
		tray.setSelectedMicDeviceId(selectedMicDeviceId);
	});
	const updates: SettingUpdate[] = [
		{ key: "preferBuiltInMic", value: preferBuiltInMic },
		{ key: "selectedMicDeviceId", value: selectedMicDeviceId },
	];
	tellWindows(hub, updates, sender);
}

/** A choice in the tray. */
export const selectMicrophone = (hub: FanoutNeeds, choice: MicrophoneChoice): void =>
	shareMicrophone(hub, choice);

/** What is chosen from a list holds whatever was chosen before. */
const ANY_TARGET: DictationTarget = {
	dictationDestination: "note",
	dictationTargetNoteId: null,
	dictationTargetPinned: false,
};
/** Points the dictation of every window at a note chosen in the tray, or at none. */
export function pushDictationTarget(hub: FanoutNeeds, noteId: number | null): void {
	// The shared policy decides whether a chosen note is pinned. Just the pin is taken from its
	// result; the note and the destination are set below.
	const { dictationTargetPinned } = nextTarget(ANY_TARGET, { kind: "chosen", noteId }, null);
	const updates: SettingUpdate[] = [
		{ key: "dictationTargetPinned", value: dictationTargetPinned },
		{ key: "dictationTargetNoteId", value: noteId, source: "explicit" },
	];
	// Else the words would still be pasted.
	if (noteId !== null) updates.push({ key: "dictationDestination", value: "note" });
	tellWindows(hub, updates);
	// Follows the same rule as the updates: with null the destination stays as it was, in the tray
	// as in the windows.
	updateTray(hub, (tray) => {
		tray.setDictationTargetNoteId(noteId);
		if (noteId !== null) tray.setDictationDestination("note");
	});
}

/** Settings that a window has changed: kept for the next start, and told to overlay, tray and the other windows. */
export const settingFanoutHandlers = (hub: SettingNeeds) => {
	const { windowManager, environmentManager } = hub;
	// Made once with the handlers and kept by them, since notifyAudioDevicesChanged has to reach
	// the same one each time.
	const browserSound = new BrowserSound(hub.app, () => hub.windows.broadcast("sound-server-changed"));
	return {
		syncKeptSettings: (settings) => {
			// Stored before the two calls below, so that whatever they read from the database is
			// already new.
			hub.databaseManager.setKeptSettings(settings);
			hub.speechInForce.look();
			// Not awaited: the window gets its answer while the copies are still being worked on.
			inBackground(debugLogger, "The Markdown copies", hub.noteFiles.followSetting());
		},

		notifyFloatingIconAutoHideChanged: (enabled) => {
			windowManager.setFloatingIconAutoHide(enabled);
			environmentManager.saveFloatingIconAutoHide(enabled);
			// The main window may not exist, hence the optional page.
			sendEvent(windowManager.mainWindow?.page, "floating-icon-auto-hide-changed", enabled);
		},
		notifyStartMinimizedChanged: (enabled) => {
			debugLogger.info("Start minimized changed", { enabled });
			// Unlike its neighbours this changes nothing in the running app; the value is just
			// saved.
			environmentManager.saveStartMinimized(enabled);
		},
		notifyPanelStartPositionChanged: (position) => {
			windowManager.setPanelStartPosition(position);
			environmentManager.savePanelStartPosition(position);
		},
		notifyOverlaySizeChanged: (size) => {
			windowManager.setOverlaySize(size);
			environmentManager.saveOverlaySize(size);
		},

		notifyDictationTargetChanged: fromPage(
			(page, noteId: number | null, options?: DictationTargetOptions) => {
				updateTray(hub, (tray) => tray.setDictationTargetNoteId(noteId));
				// A window that gives no source counts as "remote". With 5 and { pinned: true }
				// the others get dictationTargetPinned true, then dictationTargetNoteId 5 from
				// "remote".
				const source = options?.source ?? "remote";
				const updates: SettingUpdate[] = [
					{ key: "dictationTargetPinned", value: options?.pinned === true },
					{ key: "dictationTargetNoteId", value: noteId, source },
				];
				tellWindows(hub, updates, page);
			},
		),
		notifyDictationDestinationChanged: fromPage((page, mode) => {
			// Anything but "paste" becomes "note", so an unknown mode such as "clipboard" can't
			// reach the tray or the other windows.
			const value = mode === "paste" ? "paste" : "note";
			updateTray(hub, (tray) => tray.setDictationDestination(value));
			tellWindows(hub, [{ key: "dictationDestination", value }], page);
		}),
		notifyAudioDevicesChanged: (microphones, hasSound) => {
			// A value that isn't a list counts as no microphones.
			updateTray(hub, (tray) => tray.setAudioDevices(Array.isArray(microphones) ? microphones : []));
			browserSound.follow(hasSound);
		},
		// Brings the tray in line with a window in one go. No setting is announced, so the other
		// windows keep what they have.
		syncTray: (choices) =>
			updateTray(hub, (tray) => {
				tray.setDictationDestination(choices.dictationDestination);
				tray.setDictationTargetNoteId(choices.dictationTargetNoteId);
				tray.setPreferBuiltInMic(choices.preferBuiltInMic);
				tray.setSelectedMicDeviceId(choices.selectedMicDeviceId);
			}),
		notifyMicDeviceChanged: fromPage((page, choice?: Partial<MicrophoneChoice>) => {
			// The choice may be missing or partial. An id that isn't a string becomes "", and the
			// built-in microphone is preferred unless the value is exactly false, so undefined
			// gives true and "".
			const id = choice?.selectedMicDeviceId;
			const selectedMicDeviceId = typeof id === "string" ? id : "";
			shareMicrophone(
				hub,
				{ preferBuiltInMic: choice?.preferBuiltInMic !== false, selectedMicDeviceId },
				page,
			);
		}),
	} satisfies Partial<HandlersOf<typeof hotkeys> & HandlersOf<typeof keys>>;
};
