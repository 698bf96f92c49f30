/*
 * Feeds one table of hotkeys to the converters for GNOME, Hyprland and KDE, so that each row shows
 * how the three write the same key. Where a hotkey has no form, GNOME's converter answers "" and
 * the other two null.
 */
import { expect, test } from "vitest";
import { convertToGnomeFormat } from "./gnomeShortcutManager.ts";
import { convertToHyprlandFormat } from "./hyprlandShortcutManager.ts";
import { convertToQtKeyCode } from "./kdeShortcutManager.ts";

// The KDE numbers add up: F8 is 0x01000037, and with Shift (0x02000000) and Control (0x04000000)
// it becomes 0x07000037. A modifier named twice counts once for Hyprland and KDE, while GNOME's
// form repeats it.
test.each([
	["CommandOrControl+Shift+R", "<Control><Shift>r", "CTRL SHIFT, R", 0x06000052],
	["CommandOrControl+Shift+Space", "<Control><Shift>space", "CTRL SHIFT, Space", 0x06000020],
	["Control+Shift+F8", "<Control><Shift>F8", "CTRL SHIFT, F8", 0x07000037],
	["F8", "F8", ", F8", 0x01000037],
	["Control+`", "<Control>grave", "CTRL, grave", 0x04000060],
	["ArrowUp", "Up", ", Up", 0x01000013],
	["Control+Ctrl+K", "<Control><Control>k", "CTRL, K", 0x0400004b],
	["Control+Super", "", "CTRL, Super_L", 0x14000000],
	["Control+Shift+Super", "", "CTRL SHIFT, Super_L", 0x16000000],
	["Shift", "", null, 0x02000000],
	["Control+Esc", "", null, 0x05000000],
	["PrintScreen", "Print", ", Print", 0x01000009],
	["Enter", "Return", ", Return", 0x01000004],
	["Control+Shift+5", "<Control><Shift>5", "CTRL SHIFT, 5", null],
	["Control+A+B", "", null, null],
	["Option+K", "", "ALT, K", null],
	["RightControl", "", null, null],
	["F13", "F13", ", F13", null],
	["", "", null, null],
])("%s for GNOME, Hyprland and KDE", (hotkey, gnome, hyprland, kde) => {
	expect(convertToGnomeFormat(hotkey)).toBe(gnome);
	expect(convertToHyprlandFormat(hotkey)).toBe(hyprland);
	expect(convertToQtKeyCode(hotkey)).toBe(kde);
});
