import { useTranslation } from "react-i18next";
import { getCachedPlatform } from "#renderer/app/platform.ts";
import { useSettings } from "#renderer/settings/SettingsProvider.tsx";
import type { HotkeyString } from "#types/hotkeys.ts";
import { validateHotkeyForSlot } from "#utils/hotkeys/hotkeyErrors.ts";
import { resolveCancelHotkey } from "#utils/settings/resolveCancelHotkey.ts";
import { useHotkey } from "./useHotkey.ts";

/** Those that people can choose. */
export type HotkeySlot = "hotkey" | "cancelHotkey" | "recordHotkey" | "chatHotkey";

/** Keys that people write and correct with, or work controls. As hotkeys, no program would hear them again. */
const EVERYDAY_KEYS = /^(Esc|Space|Backspace|Delete|Left|Right|Up|Down|Shift\+.)$/;

/** The keys of all slots, and why one of them can't have another key. */
export function useHotkeyRefusal() {
	const { t } = useTranslation();
	const { hotkey } = useHotkey();
	const settings = useSettings();
	/** In the order in which a conflict is looked for. The meeting's key can't be chosen, but it counts. */
	const keys: Record<HotkeySlot | "meetingHotkey", HotkeyString> = {
		hotkey,
		meetingHotkey: settings.meetingKey,
		chatHotkey: settings.chatAgentKey,
		cancelHotkey: settings.cancelKey,
		recordHotkey: settings.recordKey,
	};
	const refuse = (slot: HotkeySlot, wanted: HotkeyString): string | undefined => {
		if (slot === "cancelHotkey" && resolveCancelHotkey(wanted) !== wanted.trim())
			return t("settingsPage.general.cancelHotkey.bareEscape");
		if (EVERYDAY_KEYS.test(wanted)) return t("hotkey.errors.neededForTyping", { hotkey: wanted });
		const others = Object.entries(keys).filter(([other]) => other !== slot);
		const taken = others.map(([other, key]) => [`settingsPage.general.${other}.title`, key]);
		return validateHotkeyForSlot(wanted, Object.fromEntries(taken), t, getCachedPlatform());
	};
	return { keys, refuse };
}
