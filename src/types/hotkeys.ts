/**
 * Parts joined by "+", with any number of modifiers ("Control+Shift+K"), modifiers alone,
 * or a key that has no other name ("GLOBE", "MouseButton4", "RightControl"). Empty: none.
 */
export type HotkeyString = string;
export type HotkeySlot = "dictation" | "agent" | "meeting" | "record" | "cancel";

export interface HotkeyRegistrationResult {
	success: boolean;
	/** The hotkey now held. */
	hotkey?: HotkeyString;
	error?: string;
	reason?: "slot_conflict" | "already_registered" | "os_reserved" | "registration_failed";
	suggestions?: HotkeyString[];
	conflictSlot?: HotkeySlot;
}
/** Of a change of the dictation hotkey. */
export interface HotkeyUpdateResult {
	success: boolean;
	/** For the person who asked. */
	message: string;
	reason?: "slot_conflict";
	suggestions?: HotkeyString[];
}
/** What holds the hotkeys on this desktop. */
export interface HotkeyModeInfo {
	isUsingGnome: boolean;
	isUsingHyprland: boolean;
	isUsingKDE: boolean;
	isUsingNativeShortcut: boolean;
	supportsPushToTalk: boolean;
}
