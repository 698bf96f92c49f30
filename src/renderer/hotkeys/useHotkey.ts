import { useSettingsStore } from "#renderer/settings/settingsStore.ts";
import type { HotkeyString } from "#types/hotkeys.ts";
import { getDefaultHotkey } from "./formatHotkeyLabel.ts";

/** The key that starts dictation, also when the main process had to take another one than was chosen. */
export function useHotkey(): { hotkey: HotkeyString; setHotkey: (hotkey: HotkeyString) => void } {
	const stored = useSettingsStore((settings) => settings.dictationKey);
	const setHotkey = useSettingsStore((settings) => settings.setDictationKey);
	return { hotkey: stored || getDefaultHotkey(), setHotkey };
}
