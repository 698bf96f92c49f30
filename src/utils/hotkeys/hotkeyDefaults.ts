import { HOTKEYS } from "#config/hotkeys.ts";
import type { HotkeyString } from "#types/hotkeys.ts";
import type { Platform } from "#types/platform.ts";

export const DEFAULT_HOTKEY = "Control+Shift+Super";
/** None of them is the default of another slot. */
export const FALLBACK_HOTKEYS: readonly [HotkeyString, ...HotkeyString[]] = ["F8", "F9", "Control+Shift+F8"];
/** An empty value would read as "never set" and bring the default back. */
const RECORD_HOTKEY_OFF = "off";

export const getDefaultHotkeyForPlatform = (platform: string): HotkeyString =>
	platform === "darwin" ? "GLOBE" : DEFAULT_HOTKEY;

/** What a slot with a default holds; empty for none. */
export function resolveDefaultedHotkey(stored: unknown, fallback: HotkeyString): HotkeyString {
	const text = typeof stored === "string" ? stored.trim() : "";
	if (text === "") return fallback;
	return text === RECORD_HOTKEY_OFF ? "" : text;
}
export const resolveRecordHotkey = (stored: unknown): HotkeyString =>
	resolveDefaultedHotkey(stored, HOTKEYS.record.standard);
export const resolveChatHotkey = (stored: unknown): HotkeyString =>
	resolveDefaultedHotkey(stored, HOTKEYS.agent.standard);
/** What is stored of the key that someone chose for a slot with a default. */
export const toStoredHotkey = (hotkey: unknown): string =>
	(typeof hotkey === "string" && hotkey.trim()) || RECORD_HOTKEY_OFF;

const SINGLE_KEYS = ["F8", "F9", "F10", "Pause", "ScrollLock"];
const COMBINATIONS: Record<Platform, string[]> = {
	darwin: ["Control+Alt", "Alt+Command", "Command+Shift+F8"],
	win32: ["Control+Super", "Control+Alt", "Control+Shift+K"],
	linux: ["Control+Shift+K", "Super+Shift+R"], // X11 can't hold modifiers alone
};
/** Three keys to try in place of one that was refused. */
export function getSuggestions(refused: HotkeyString, platform: string): HotkeyString[] {
	const all = refused.includes("+")
		? (COMBINATIONS[platform as Platform] ?? COMBINATIONS.linux)
		: SINGLE_KEYS;
	return all.filter((hotkey) => hotkey !== refused).slice(0, 3);
}
