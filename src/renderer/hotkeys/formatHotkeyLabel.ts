import { getCachedPlatform } from "#renderer/app/platform.ts";
import type { HotkeyString } from "#types/hotkeys.ts";
import { getDefaultHotkeyForPlatform } from "#utils/hotkeys/hotkeyDefaults.ts";
import { formatHotkeyLabelForPlatform } from "#utils/hotkeys/hotkeyLabels.ts";

export const getDefaultHotkey = (): HotkeyString => getDefaultHotkeyForPlatform(getCachedPlatform());

/** What people read of a hotkey on this computer. A key that was never chosen reads as the default one. */
export const formatHotkeyLabel = (hotkey: HotkeyString | null | undefined): string =>
	formatHotkeyLabelForPlatform(hotkey?.trim() ? hotkey : getDefaultHotkey(), getCachedPlatform());
