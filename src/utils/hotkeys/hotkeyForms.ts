import type { HotkeySlot } from "#types/hotkeys.ts";
import type { ActivationMode } from "#types/settings.ts";

type Text = string | null | undefined;

const MODIFIER_NAMES = new Set(
	"control ctrl alt option shift super meta win command cmd commandorcontrol cmdorctrl".split(" "),
);

/** The macOS Globe key alone. */
export const isGlobeLikeHotkey = (hotkey: Text): boolean => hotkey === "GLOBE" || hotkey === "Fn";
export const isMouseButtonHotkey = (hotkey: Text): boolean => /^MouseButton[45]$/i.test(hotkey ?? "");
/** The right-hand key of a modifier, pressed alone. */
export const isRightSideModifier = (hotkey: Text): boolean =>
	/^Right(Control|Ctrl|Alt|Option|Shift|Command|Cmd|Super|Meta|Win)$/i.test(hotkey ?? "");
export const isModifierOnlyHotkey = (hotkey: Text): boolean =>
	isCompoundHotkey(hotkey) &&
	(hotkey ?? "").split("+").every((part) => MODIFIER_NAMES.has(part.toLowerCase()));

const isCompoundHotkey = (hotkey: Text): boolean => (hotkey ?? "").includes("+");
export function parseHotkey(hotkey: Text): { modifiers: string[]; baseKey: string } {
	const parts = (hotkey ?? "").split("+");
	return { modifiers: parts.slice(0, -1), baseKey: parts.at(-1) ?? "" };
}
export const isValidHotkeyFormat = (hotkey: Text): boolean =>
	Boolean(hotkey?.trim()) && (hotkey ?? "").split("+").every((part) => part.trim() !== "");

/** The form that the desktop's global shortcuts take: they know neither Fn nor sides. */
export const normalizeToAccelerator = (hotkey: string): string =>
	hotkey
		.replace(/^Fn\+/, "")
		.replace(/\bRight(?:Command|Cmd)\b/g, "Command")
		.replace(/\bRight(?:Control|Ctrl)\b/g, "Control")
		.replace(/\bRight(?:Alt|Option)\b/g, "Alt")
		.replace(/\bRightShift\b/g, "Shift");

/** Keys that no shortcut facility of the platform can hold; a listener program reports them. */
export const isListenerHotkey = (hotkey: string, platform: string): boolean =>
	isGlobeLikeHotkey(hotkey) ||
	isMouseButtonHotkey(hotkey) ||
	isRightSideModifier(hotkey) ||
	(platform === "win32" && isModifierOnlyHotkey(hotkey));
/** The listener programs serve dictation; the one of macOS also opens the chat. */
export const hasListener = (slot: HotkeySlot, platform: string): boolean =>
	slot === "dictation" || (slot === "agent" && platform === "darwin");

/**
 * Whether Windows and Linux watch the dictation key with their listener program.
 * While the desktop itself holds a key that is tapped, a listener would report each press a second time.
 */
export function needsNativeListener(hotkey: Text, mode: ActivationMode, isHeldByDesktop = false): boolean {
	if (!hotkey || isGlobeLikeHotkey(hotkey)) return false;
	if (mode === "push") return true;
	return !isHeldByDesktop && (isRightSideModifier(hotkey) || isModifierOnlyHotkey(hotkey));
}

const RELEASED_AS: Record<string, string> = {
	Command: "command",
	Cmd: "command",
	RightCommand: "command",
	RightCmd: "command",
	CommandOrControl: "command",
	Super: "command",
	Meta: "command",
	Control: "control",
	Ctrl: "control",
	RightControl: "control",
	RightCtrl: "control",
	Alt: "option",
	Option: "option",
	RightAlt: "option",
	RightOption: "option",
	Shift: "shift",
	RightShift: "shift",
	Fn: "fn",
};
/** macOS reports the release of modifiers only: letting go of any of these ends a held combination. */
export const getMacRequiredModifiers = (hotkey: string): Set<string> =>
	new Set(hotkey.split("+").flatMap((part) => RELEASED_AS[part.trim()] ?? []));
