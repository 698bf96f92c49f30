import { HOTKEYS } from "#config/hotkeys.ts";
import type { HotkeyString } from "#types/hotkeys.ts";

/** Escape alone would be taken from every other program while a capture runs. */
export function resolveCancelHotkey(hotkey: string | null | undefined): HotkeyString {
	const wanted = (hotkey ?? "").trim();
	return ["", "esc", "escape"].includes(wanted.toLowerCase()) ? HOTKEYS.cancel.standard : wanted;
}
