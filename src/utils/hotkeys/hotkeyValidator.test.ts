import { expect, test } from "vitest";
import { createTranslator } from "#locales/createTranslator.ts";
import type { Platform } from "#types/platform.ts";
import { FALLBACK_HOTKEYS, getDefaultHotkeyForPlatform } from "./hotkeyDefaults.ts";
import { getHotkeyErrorMessage, validateHotkeyForSlot } from "./hotkeyErrors.ts";
import { getValidExamples } from "./hotkeyRecommendations.ts";
import {
	ALL_HOTKEY_ERROR_CODES,
	getReservedShortcuts,
	getValidationMessage,
	normalizeHotkey,
} from "./hotkeyValidator.ts";

const { t } = createTranslator({ returnEmptyString: false });
const PLATFORMS: Platform[] = ["darwin", "win32", "linux"];

test.each<[string | undefined, string, string, string]>([
	// hotkey, on macOS, on Windows, on Linux
	[undefined, "EMPTY", "EMPTY", "EMPTY"],
	["  ", "EMPTY", "EMPTY", "EMPTY"],
	["+", "NO_MODIFIER_OR_SPECIAL", "NO_MODIFIER_OR_SPECIAL", "NO_MODIFIER_OR_SPECIAL"],
	["Fn", "", "INVALID_GLOBE", "INVALID_GLOBE"],
	["fn", "LEFT_MODIFIER_ONLY", "LEFT_MODIFIER_ONLY", "LEFT_MODIFIER_ONLY"],
	[" GLOBE ", "", "", ""],
	["mousebutton5", "", "INVALID_MOUSE_BUTTON", "INVALID_MOUSE_BUTTON"],
	["Control+MouseButton4", "MOUSE_BUTTON_COMBO", "MOUSE_BUTTON_COMBO", "MOUSE_BUTTON_COMBO"],
	["Control+Alt+Shift+K", "TOO_MANY_KEYS", "TOO_MANY_KEYS", "TOO_MANY_KEYS"],
	["ControlLeft+RightCtrl", "LEFT_RIGHT_MIX", "LEFT_RIGHT_MIX", "LEFT_RIGHT_MIX"],
	["LeftSuper+RightMeta", "", "", ""],
	["Enter", "NO_MODIFIER_OR_SPECIAL", "NO_MODIFIER_OR_SPECIAL", "NO_MODIFIER_OR_SPECIAL"],
	["arrowleft", "", "", ""],
	["Control+A+B", "", "", ""],
	["Super", "LEFT_MODIFIER_ONLY", "LEFT_MODIFIER_ONLY", "LEFT_MODIFIER_ONLY"],
	["Right-Option", "", "", "LEFT_MODIFIER_ONLY"],
	["Control+Alt", "", "", ""],
	["F5", "", "RESERVED", "RESERVED"],
	["Win+e", "", "RESERVED", ""],
	["CommandOrControl+Shift+3", "RESERVED", "", ""],
	["ctrl+shift+k", "DUPLICATE", "DUPLICATE", "DUPLICATE"],
])("%s: %s | %s | %s", (hotkey, ...expected) => {
	const found = PLATFORMS.map(
		(platform) => getValidationMessage(hotkey, platform, ["Control+Shift+K"]) ?? "",
	);
	expect(found).toEqual(expected);
});

test.each<[Platform, string, string]>([
	["linux", "shift+ctrl+k", "Control+Shift+K"],
	["linux", "Control+RightControl+K", "RightControl+Control+K"],
	["darwin", "CommandOrControl+Option+escape", "Command+Alt+Esc"],
	["darwin", "Super+Command", "Command+Command"],
	["win32", " Win + e ", "Super+E"],
])("on %s, %s compares as %s", (platform, hotkey, canonical) => {
	expect(normalizeHotkey(hotkey, platform)).toBe(canonical);
});

test("the keys that the application proposes itself are valid, and each system's list is whole", () => {
	expect(PLATFORMS.map((platform) => new Set(getReservedShortcuts(platform)).size)).toEqual([48, 49, 76]);
	for (const platform of PLATFORMS)
		for (const hotkey of [
			getDefaultHotkeyForPlatform(platform),
			...FALLBACK_HOTKEYS,
			...getValidExamples(platform),
		])
			expect(getValidationMessage(hotkey, platform)).toBeUndefined();
});

test("each refusal has words of its own, and names the other slot or the key as it stands on the keyboard", () => {
	const others = { "settingsPage.general.recordHotkey.title": "CommandOrControl+Shift+R" } as const;
	const refusal = (platform: Platform) => validateHotkeyForSlot("Control+Shift+R", others, t, platform);
	expect(refusal("linux")).toBe("This hotkey is already used for Recording Shortcut.");
	expect(refusal("darwin")).toBeUndefined();
	const messages = ALL_HOTKEY_ERROR_CODES.map((code) => getHotkeyErrorMessage(code, t));
	expect(new Set(messages).size).toBe(ALL_HOTKEY_ERROR_CODES.length);
	expect(getHotkeyErrorMessage("RESERVED", t, "Command+C", "darwin")).toBe(
		'"Cmd+C" may be reserved by your desktop environment.',
	);
});
