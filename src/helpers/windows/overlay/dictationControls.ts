import type { HotkeyString } from "#types/hotkeys.ts";
import type { ActivationMode } from "#types/settings.ts";

/** What a press or a release of the dictation hotkey can do. Nothing happens where no overlay exists. */
export interface DictationControls {
	getActivationMode(): ActivationMode;
	/** Before the overlay can take the focus. */
	captureTargetPid(): void;
	/** Answers whether it was hidden before. */
	showDictationPanel(options?: { focus?: boolean }): boolean;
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
