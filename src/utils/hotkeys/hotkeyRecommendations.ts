import type { HotkeyString } from "#types/hotkeys.ts";
import type { Platform } from "#types/platform.ts";

/** @public */
export const VALIDATION_RULES = [
	"Uses three keys or fewer",
	"Includes at least one modifier or non-alphanumeric key",
	"Does not mix left and right versions of the same modifier",
	"Is not reserved by the system",
];

const PATTERNS: Record<Platform, string[]> = {
	darwin: [
		"Fn",
		"Ctrl + Option",
		"Option + Cmd",
		"Right Cmd or Right Option",
		"Modifier + unused key (e.g., Ctrl + Page Up)",
	],
	win32: [
		"Ctrl + Win",
		"Ctrl + Alt",
		"Ctrl (right) or Alt (right)",
		"Modifier + rarely used key (e.g., Ctrl + Page Up)",
	],
	linux: [
		"Ctrl + Super",
		"Ctrl + Shift + Super",
		"Super + Shift",
		"Ctrl (right) or Alt (right)",
		"Modifier + rarely used key (e.g., Ctrl + Page Up or Ctrl + Scroll Lock)",
	],
};
const EXAMPLES: Record<Platform, HotkeyString[]> = {
	darwin: ["Control+Shift+K", "Alt+F7", "Command+Shift+9", "Control+Space", "Control+Alt+M", "Shift+F9"],
	win32: ["Control+Shift+K", "Alt+F7", "Control+Space", "Control+Alt+M", "Shift+F9"],
	linux: [
		"Control+Super+K",
		"Control+Shift+K",
		"Super+Shift+R",
		"Control+Shift+Space",
		"Shift+F9",
		"Control+Super+M",
	],
};
/** @public */
export const getRecommendedPatterns = (platform: Platform): readonly string[] => PATTERNS[platform] ?? [];
export const getValidExamples = (platform: Platform): readonly HotkeyString[] => EXAMPLES[platform] ?? [];
