import type { TFunction } from "i18next";
import type { HOTKEYS } from "#config/hotkeys.ts";
import type { HotkeySlot, HotkeyString } from "#types/hotkeys.ts";
import type { Platform } from "#types/platform.ts";
import { formatHotkeyLabelForPlatform } from "./hotkeyLabels.ts";
import { normalizeHotkey, type ValidationErrorCode, validateHotkey } from "./hotkeyValidator.ts";

const KEYS = {
	EMPTY: "hotkey.errors.empty",
	INVALID_GLOBE: "hotkey.errors.globeOnlyMac",
	INVALID_MOUSE_BUTTON: "hotkey.errors.mouseButtonOnlyMac",
	MOUSE_BUTTON_COMBO: "hotkey.errors.mouseButtonCombo",
	TOO_MANY_KEYS: "hotkey.errors.tooManyKeys",
	LEFT_RIGHT_MIX: "hotkey.errors.leftRightMix",
	NO_MODIFIER_OR_SPECIAL: "hotkey.errors.noModifierOrSpecial",
	LEFT_MODIFIER_ONLY: "hotkey.errors.leftModifierOnly",
	DUPLICATE: "hotkey.errors.duplicate",
	RESERVED: "hotkey.errors.reserved",
} as const satisfies Record<ValidationErrorCode, string>;

export function getHotkeyErrorMessage(
	code: ValidationErrorCode,
	t: TFunction,
	hotkey?: HotkeyString,
	platform?: Platform,
): string {
	if (code !== "RESERVED" || !hotkey || !platform) return t(KEYS[code]);
	return t("hotkey.errors.osReserved", { hotkey: formatHotkeyLabelForPlatform(hotkey, platform) });
}

/** The titles of the settings screen, which name the other slots in a refusal. */
type SlotTitle = `settingsPage.general.${(typeof HOTKEYS)[HotkeySlot]["text"]}.title`;

/** Why a slot can't have this hotkey, in the user's language; undefined when it can. */
export function validateHotkeyForSlot(
	hotkey: HotkeyString,
	otherSlots: Partial<Record<SlotTitle, HotkeyString>>,
	t: TFunction,
	platform: Platform,
): string | undefined {
	const result = validateHotkey(hotkey, platform);
	if (!result.valid) return getHotkeyErrorMessage(result.errorCode, t, hotkey, platform);
	const canonical = normalizeHotkey(hotkey, platform);
	for (const [title, other] of Object.entries(otherSlots))
		if (other && normalizeHotkey(other, platform) === canonical)
			return t("hotkey.errors.slotConflict", { slot: t(title as SlotTitle) });
	return undefined;
}
