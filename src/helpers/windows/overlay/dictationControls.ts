import type { HotkeyString, HotkeyUpdateResult } from "#types/hotkeys.ts";
import type { ActivationMode } from "#types/settings.ts";
import type { ShellWindow } from "#types/shell.ts";

/** Between the hotkeys and the overlay: what each may ask of the other. */

/** The hotkey slots, as far as the window manager needs them. */
export interface HotkeySlots {
	initializeHotkey(overlay: ShellWindow, onPress: () => void): Promise<void>;
	updateHotkey(hotkey: HotkeyString, onPress: () => void): Promise<HotkeyUpdateResult>;
	/** True while a new hotkey is being recorded: its presses must start nothing. */
	isInListeningMode(): boolean;
	setListeningMode(enabled: boolean): void;
	isUsingGnome(): boolean;
	isUsingHyprland(): boolean;
	isUsingKDE(): boolean;
	isUsingNativeShortcut(): boolean;
	unregisterAll(): void | Promise<void>;
}

/** What a press or a release of the dictation hotkey can do. Nothing happens where no overlay exists. */
export interface DictationControls {
	getActivationMode(): ActivationMode;
	/** Before the overlay can take the focus. */
	captureTargetPid(): void;
	showDictationPanel(options?: { focus?: boolean }): void;
	hideDictationPanel(): void;
	sendToggleDictation(): void;
	sendStartDictation(): void;
	/** `force`: also while a new hotkey is being recorded. */
	sendStopDictation(options?: { force?: boolean }): void;
}

/** The rules of presses, holds and releases. */
export interface DictationActivation {
	/** A fresh one for each registration of the hotkey. */
	createHotkeyCallback(): () => void;
	startMacCompoundPushToTalk(hotkey: HotkeyString): void;
	handleMacPushModifierUp(modifier: string): void;
	forceStopMacCompoundPush(reason?: string): void;
	startWindowsPushToTalk(): void;
	handleWindowsPushKeyUp(): void;
	resetWindowsPushState(): void;
}
