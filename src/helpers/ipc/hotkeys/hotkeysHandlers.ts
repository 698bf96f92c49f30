/*
 * Answers the windows' requests about global hotkeys: changing the key of a slot, recording a new
 * key, and holding the cancel key while it is needed. The agent, meeting and record slots go
 * through changeSlot, which gives the manager the key, its action and its place in the settings in
 * one call; the dictation key goes through the window manager. The only state kept here is the
 * list of listeners on the page that records a key, and it has to change in step with the
 * manager's listening mode.
 */
import type { hotkeys } from "#bridge/contract/hotkeys.ts";
import type { keys } from "#bridge/contract/keys.ts";
import { fromPage, type HandlersOf } from "#bridge/define.ts";
import type { ActionSlot } from "#config/hotkeys.ts";
import { CHAT_POPOUT_ENABLED, MEETINGS_ENABLED } from "#config/productFeatures.ts";
import type { EnvironmentManager } from "#helpers/app/configuration/environmentManager.ts";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import { type CapabilityNeeds, getHotkeyModeInfo } from "#helpers/app/platformCapabilities.ts";
import { checkAccessibility } from "#helpers/hotkeys/checkAccessibility.ts";
import type { HotkeyManager } from "#helpers/hotkeys/hotkeyManager.ts";
import { type KeptHotkeys, type SlotActions, storeOf } from "#helpers/hotkeys/slotActions.ts";
import { sendEvent } from "#helpers/windows/sendEvent.ts";
import type { HeldWindows } from "#helpers/windows/windowsContext.ts";
import type { HotkeyString, HotkeyUpdateResult } from "#types/hotkeys.ts";
import type { ActivationMode } from "#types/settings.ts";
import type { Remover, ShellPage, ShellSystem } from "#types/shell.ts";
import { resolveChatHotkey, resolveRecordHotkey } from "#utils/hotkeys/hotkeyDefaults.ts";
import { inBackground } from "#utils/lib/inBackground.ts";

/**
 * What the handlers ask of the program. Several parts are cut down to the members used here, so a
 * plain object can take their place, as in the tests.
 */
export interface HotkeysNeeds {
	hotkeyManager: HotkeyManager;
	slotActions: SlotActions;
	windowManager: Pick<HeldWindows, "mainWindow" | "controlPanelWindow"> &
		NonNullable<CapabilityNeeds["windowManager"]> & {
			updateHotkey(hotkey: HotkeyString): Promise<HotkeyUpdateResult>;
			setActivationModeCache(mode: ActivationMode): void;
		};
	linuxKeyManager?: CapabilityNeeds["linuxKeyManager"];
	environmentManager: Pick<EnvironmentManager, "saveActivationMode"> & KeptHotkeys;
	system: Pick<ShellSystem, "trustedForAccessibility">;
	trayManager: { updateTrayMenu(): void };
	platform?: string;
}

/** In force at once, and at the next start. */
export function changeActivationMode(
	hub: Pick<HotkeysNeeds, "hotkeyManager" | "windowManager" | "environmentManager">,
	mode: ActivationMode,
): void {
	// Listeners are told last, so one that looks up the mode during the event comes after both the
	// cache and the settings were given the new one.
	hub.windowManager.setActivationModeCache(mode);
	hub.environmentManager.saveActivationMode(mode);
	hub.hotkeyManager.emit("activation-mode-changed", mode);
}

/** Global keys and how they are recorded. What else stands in this table belongs to tray, overlay and start at login. */
export const hotkeysHandlers = (hub: HotkeysNeeds) => {
	const { hotkeyManager, slotActions, windowManager, environmentManager, platform = process.platform } = hub;
	// Removers for the listeners on the page that last began to record. They stay here after that
	// page has gone, and are run at the next change of mode.
	let recordingWindow: Remover[] = [];

	/** A page that closes, crashes or loads again can't say that it has finished recording. */
	const watchRecordingPage = (page: ShellPage) => {
		// Nobody awaits an event listener, so the promise goes to inBackground, with a label for
		// the log.
		const leave = () =>
			inBackground(debugLogger, "Giving the hotkeys back", hotkeyManager.setListeningMode(false));
		recordingWindow = (["destroyed", "process-gone", "loaded"] as const).map((event) =>
			page.on(event, leave),
		);
	};

	// Passing the store along lets the manager refuse a key that can't be saved, instead of
	// leaving it registered for this run only. The manager's error is handed on as message; a
	// success carries no message, so a caller that wants one adds it.
	const changeSlot = async (slot: ActionSlot, hotkey: HotkeyString) => {
		const store = storeOf(environmentManager, slot);
		const result = await hotkeyManager.changeSlot(slot, hotkey, slotActions[slot], store);
		return result.success ? { success: true } : { success: false, message: result.error };
	};

	return {
		updateHotkey: (hotkey) => windowManager.updateHotkey(hotkey),
		getHotkeyRefusals: () => hotkeyManager.getRefusals(),
		getHotkeyModeInfo: () => getHotkeyModeInfo(hub, platform),
		notifyHotkeyChanged: (hotkey) => void hotkeyManager.emit("hotkey-changed", hotkey),
		// Whatever is not push counts as tap, so no third value from a page reaches the settings.
		notifyActivationModeChanged: (wanted) => changeActivationMode(hub, wanted === "push" ? "push" : "tap"),

		setHotkeyListeningMode: fromPage(async (page, isListening, newHotkey) => {
			// Skipped before the listeners are touched: when a second window asks to record while
			// a first one does, the first page is still the one being watched.
			if (isListening === hotkeyManager.isInListeningMode()) return { success: true, skipped: true };
			// The old listeners go before new ones are set. Otherwise a page that recorded earlier
			// and closes now would end the recording of another window.
			for (const forget of recordingWindow) forget();
			recordingWindow = [];
			// Watched before the wait below, so that a page closing while the manager is still
			// switching is noticed.
			if (isListening) watchRecordingPage(page);
			await hotkeyManager.setListeningMode(isListening, newHotkey || null);
			return { success: true };
		}),

		registerCancelHotkey: async (hotkey) => {
			// Registered without a store, unlike the slots in changeSlot: nothing here saves the
			// cancel key for the next start.
			const result = await hotkeyManager.registerSlot("cancel", hotkey, () => {
				const overlay = windowManager.mainWindow; // another one than now, perhaps
				if (overlay) sendEvent(overlay.page, "cancel-hotkey-pressed");
				else debugLogger.warn("Cancel hotkey fired with no live overlay window", undefined, "hotkey");
			});
			if (!result.success) debugLogger.error("Failed to register cancel hotkey", { hotkey, ...result });
			return result;
		},
		unregisterCancelHotkey: async () => {
			await hotkeyManager.unregisterSlot("cancel");
			return { success: true };
		},

		// With meetings switched off the key is refused before the manager is asked, so nothing is
		// registered or stored.
		registerMeetingHotkey: (hotkey) =>
			MEETINGS_ENABLED ? changeSlot("meeting", hotkey) : { success: false, message: "Meetings are disabled" },
		registerRecordHotkey: (hotkey) => changeSlot("record", hotkey),
		getRecordKey: () => resolveRecordHotkey(environmentManager.getRecordKey()),

		updateAgentHotkey: async (hotkey) => {
			if (!CHAT_POPOUT_ENABLED) return { success: false, message: "The Chat pop-out is not enabled" };
			const { success, message } = await changeSlot("agent", hotkey);
			// The manager's own reason comes first; the general text is used when it gave none.
			if (!success) return { success, message: message ?? `Failed to update agent hotkey to: ${hotkey}` };
			hub.trayManager.updateTrayMenu(); // it shows the key
			return { success, message: hotkey ? `Agent hotkey updated to: ${hotkey}` : "Agent hotkey cleared" };
		},
		// The stored text is not yet the key: nothing stored reads as the default, and off reads
		// as no key. While the pop-out is disabled the text is given as it stands.
		getAgentKey: () => {
			const stored = environmentManager.getAgentKey();
			return CHAT_POPOUT_ENABLED ? resolveChatHotkey(stored) : stored;
		},
		// Goes to the settings directly, without changeSlot, so the manager is not asked here to
		// register anything.
		saveAgentKey: (hotkey) => environmentManager.saveAgentKey(hotkey),

		checkAccessibilityTrusted: () => {
			// Thrown rather than answered: a caller has to know the platform before it asks.
			if (platform !== "darwin") throw new Error("Only macOS asks for accessibility permission");
			return checkAccessibility(hub.system, windowManager);
		},
	} satisfies Partial<HandlersOf<typeof hotkeys>>;
};

/** The dictation key in force, which stands beside the stored ones in the contract. */
export const dictationKeyHandlers = ({ hotkeyManager }: Pick<HotkeysNeeds, "hotkeyManager">) =>
	({
		getActiveDictationKey: () => hotkeyManager.getActiveHotkey(),
		getEffectiveDefaultHotkey: () => hotkeyManager.getEffectiveDefaultHotkey(),
	}) satisfies Partial<HandlersOf<typeof keys>>;
