import { useTranslation } from "react-i18next";
import { HOTKEY_SLOTS, HOTKEYS } from "#config/hotkeys.ts";
import { getCachedPlatform } from "#renderer/app/platform.ts";
import { useSettings } from "#renderer/settings/SettingsProvider.tsx";
import type { HotkeySlot, HotkeyString } from "#types/hotkeys.ts";
import { validateHotkeyForSlot } from "#utils/hotkeys/hotkeyErrors.ts";
import { resolveCancelHotkey } from "#utils/settings/resolveCancelHotkey.ts";
import { useHotkey } from "./useHotkey.ts";

/**
 * Keys that people write, correct and scroll with, or work controls. As hotkeys, no program would hear them again, and who
 * walks through the settings by keyboard presses them while a field for hotkeys listens.
 */
const EVERYDAY_KEYS = /^(Esc|Space|Backspace|Delete|Left|Right|Up|Down|Home|End|PageUp|PageDown|Shift\+.)$/;

/** The keys of all slots, and why one of them can't have another key. */
export function useHotkeyRefusal() {
	const { t } = useTranslation();
	const { hotkey } = useHotkey();
	const settings = useSettings();
	const keyOf = (slot: HotkeySlot) => (slot === "dictation" ? hotkey : settings[HOTKEYS[slot].setting]);
	const refuse = (slot: HotkeySlot, wanted: HotkeyString): string | undefined => {
		if (slot === "cancel" && resolveCancelHotkey(wanted) !== wanted.trim())
			return t("settingsPage.general.cancelHotkey.bareEscape");
		if (EVERYDAY_KEYS.test(wanted)) return t("hotkey.errors.neededForTyping", { hotkey: wanted });
		const others = HOTKEY_SLOTS.filter((other) => other !== slot);
		const taken = others.map((other) => [`settingsPage.general.${HOTKEYS[other].text}.title`, keyOf(other)]);
		return validateHotkeyForSlot(wanted, Object.fromEntries(taken), t, getCachedPlatform());
	};
	return { keyOf, refuse };
}
