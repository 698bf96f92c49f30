import type { HotkeyString } from "#types/hotkeys.ts";
import type { Platform } from "#types/platform.ts";
import { isGlobeLikeHotkey, isMouseButtonHotkey } from "./hotkeyForms.ts";

type Labels = Record<Platform, string>;
const same = (label: string): Labels => ({ darwin: label, win32: label, linux: label });

const PARTS: Record<string, Labels> = {
	CommandOrControl: { darwin: "Cmd", win32: "Ctrl", linux: "Ctrl" },
	Command: same("Cmd"),
	Control: same("Ctrl"),
	Alt: { darwin: "Option", win32: "Alt", linux: "Alt" },
	Super: { darwin: "Cmd", win32: "Win", linux: "Super" },
	Meta: { darwin: "Cmd", win32: "Win", linux: "Super" },
	Win: { darwin: "Super", win32: "Win", linux: "Super" },
};
const RIGHT_SIDE: Record<string, Labels> = {
	RightOption: { darwin: "Right Option", win32: "Right Alt", linux: "Right Alt" },
	RightAlt: same("Right Alt"),
	RightCommand: same("Right Cmd"),
	RightCmd: same("Right Cmd"),
	RightControl: same("Right Ctrl"),
	RightCtrl: same("Right Ctrl"),
	RightShift: same("Right Shift"),
	RightSuper: { darwin: "Right Super", win32: "Right Win", linux: "Right Super" },
	RightMeta: { darwin: "Right Cmd", win32: "Right Win", linux: "Right Super" },
	RightWin: same("Right Win"),
};

const formatModifierPart = (part: string, platform: Platform): string => PARTS[part]?.[platform] ?? part;

/** What people read of a hotkey. The names stand on their keys, so no language changes them. */
export function formatHotkeyLabelForPlatform(hotkey: HotkeyString, platform: Platform): string {
	if (hotkey.trim() === "") return "";
	if (isGlobeLikeHotkey(hotkey)) return "Globe/Fn";
	if (isMouseButtonHotkey(hotkey)) return `Mouse Button ${hotkey.at(-1)}`;
	const rightSide = RIGHT_SIDE[hotkey];
	if (rightSide) return rightSide[platform];
	if (!hotkey.includes("+")) return hotkey;
	return hotkey
		.split("+")
		.map((part) => formatModifierPart(part, platform))
		.join("+");
}
