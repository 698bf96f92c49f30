import type { HotkeyString } from "#types/hotkeys.ts";

export const DEFAULT_CANCEL_HOTKEY = "Shift+Escape";

/** Escape alone would be taken from every other program while a capture runs. */
export function resolveCancelHotkey(hotkey: string | null | undefined): HotkeyString {
	const wanted = (hotkey ?? "").trim();
	return ["", "esc", "escape"].includes(wanted.toLowerCase()) ? DEFAULT_CANCEL_HOTKEY : wanted;
}
