import type { HotkeyString } from "#types/hotkeys.ts";
import type { Platform } from "#types/platform.ts";

const withModifiers = (modifiers: string, keys: string): HotkeyString[] =>
	keys.split(" ").map((key) => `${modifiers}+${key}`);

/** What each system keeps for itself or what nearly every program uses. */
export const RESERVED_SHORTCUTS: Record<Platform, readonly HotkeyString[]> = {
	darwin: [
		...withModifiers("Command", "C V X Z A Q W R T S P N M H F G B I U , = -"),
		...withModifiers("Command", "Left Right Up Down Space Delete"),
		...withModifiers("Command+Shift", "Z G Q T F 3 4 5 Left Right Up Down Delete"),
		...withModifiers("Command+Alt", "Space Esc D F"),
		"Command+Control+F",
		...withModifiers("Fn", "F11 F12"),
	],
	win32: [
		...withModifiers("Control", "C V X Z Y R A F G O S P N T W K = -"),
		...withModifiers("Control", "Home End Backspace Delete"),
		"Control+Alt+Delete",
		...withModifiers("Control+Shift", "Esc T"),
		...withModifiers("Alt", "Tab F4 Left Right PrintScreen"),
		..."F5 F11 Home End PrintScreen".split(" "),
		...withModifiers("Super", "E R L D Tab I S X P Q U B Up Down"),
	],
	linux: [
		...withModifiers("Control", "C V X Z Y R A F G O S P N T W Q H L = -"),
		...withModifiers("Control", "Home End Backspace Delete"),
		...withModifiers("Control+Shift", "T Q"),
		...withModifiers("Control+Alt", "T Delete L Esc Left Right Up Down D S Tab"),
		...withModifiers("Alt", "Tab F1 F2 F4 F7 F8 F9 F10 Space Left Right PrintScreen"),
		"Alt+Shift+Tab",
		"Super",
		...withModifiers("Super", "A D L S M Tab Space Left Right Up Down PageUp PageDown Home End PrintScreen"),
		...withModifiers("Super+Shift", "Left Right Up Down"),
		..."F1 F5 F11 PrintScreen Shift+PrintScreen".split(" "),
	],
};
