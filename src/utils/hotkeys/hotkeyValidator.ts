import type { HotkeyString } from "#types/hotkeys.ts";
import type { Platform } from "#types/platform.ts";
import { isGlobeLikeHotkey, isMouseButtonHotkey, isRightSideModifier } from "./hotkeyForms.ts";
import { RESERVED_SHORTCUTS } from "./reservedShortcuts.ts";

/** In the order in which they are tested. */
export const ALL_HOTKEY_ERROR_CODES = [
	"EMPTY",
	"INVALID_GLOBE",
	"INVALID_MOUSE_BUTTON",
	"MOUSE_BUTTON_COMBO",
	"TOO_MANY_KEYS",
	"LEFT_RIGHT_MIX",
	"NO_MODIFIER_OR_SPECIAL",
	"LEFT_MODIFIER_ONLY",
	"DUPLICATE",
	"RESERVED",
] as const;
export type ValidationErrorCode = (typeof ALL_HOTKEY_ERROR_CODES)[number];
export type ValidationResult = { valid: true } | { valid: false; errorCode: ValidationErrorCode };
type Text = HotkeyString | null | undefined;

const MAX_PARTS = 3;
const MODIFIER_ORDER = ["Control", "Command", "Alt", "Shift", "Super", "Fn"];
const MODIFIERS: Record<string, string> = {
	command: "Command",
	cmd: "Command",
	control: "Control",
	ctrl: "Control",
	alt: "Alt",
	option: "Alt",
	shift: "Shift",
	fn: "Fn",
};
const KEYS: Record<string, string> = {
	arrowleft: "Left",
	arrowright: "Right",
	arrowup: "Up",
	arrowdown: "Down",
	escape: "Esc",
	esc: "Esc",
	printscreen: "PrintScreen",
	print: "PrintScreen",
	pageup: "PageUp",
	pgup: "PageUp",
	pagedown: "PageDown",
	pgdown: "PageDown",
	scrolllock: "ScrollLock",
	numlock: "NumLock",
	delete: "Delete",
	del: "Delete",
	insert: "Insert",
	ins: "Insert",
	space: "Space",
	tab: "Tab",
	home: "Home",
	end: "End",
	backspace: "Backspace",
	globe: "GLOBE",
	mousebutton4: "MouseButton4",
	mousebutton5: "MouseButton5",
};
/** They may stand without a modifier: nobody types them into a text. */
const SPECIAL_KEYS = new Set([
	..."GLOBE Fn Esc Tab Space Backspace Insert Delete Home End PageUp PageDown".split(" "),
	..."Left Right Up Down PrintScreen Pause ScrollLock NumLock".split(" "),
	...Array.from({ length: 24 }, (_, index) => `F${index + 1}`),
]);

const withoutBlanks = (text: string) => text.replaceAll(/\s/g, "");
const partsOf = (hotkey: string) =>
	hotkey
		.split("+")
		.map((part) => part.trim())
		.filter(Boolean);
const isRightSideToken = (part: string) => isRightSideModifier(part.replaceAll(/[-_\s]/g, ""));

function normalizeModifier(part: string, platform: Platform): string | null {
	const isMac = platform === "darwin";
	const name = withoutBlanks(part).toLowerCase();
	if (name === "commandorcontrol" || name === "cmdorctrl") return isMac ? "Command" : "Control";
	if (name === "super" || name === "win" || name === "meta") return isMac ? "Command" : "Super";
	if (Object.hasOwn(MODIFIERS, name)) return MODIFIERS[name] ?? null;
	if (!isRightSideToken(part)) return null;
	if (/control|ctrl/.test(name)) return "RightControl";
	if (/alt|option/.test(name)) return isMac ? "RightOption" : "RightAlt";
	if (name.includes("shift")) return "RightShift";
	return isMac || /command|cmd/.test(name) ? "RightCommand" : "RightSuper";
}

function normalizeKeyToken(part: string): string {
	const key = withoutBlanks(part);
	const name = key.toLowerCase();
	if (Object.hasOwn(KEYS, name)) return KEYS[name] ?? key;
	return /^f\d{1,2}$/.test(name) || key.length === 1 ? key.toUpperCase() : key;
}

/** The one form in which hotkeys are compared. Stored and shown they stay as they were written. */
export function normalizeHotkey(hotkey: Text, platform: Platform): string {
	const modifiers: string[] = [];
	const keys: string[] = [];
	for (const part of partsOf(hotkey ?? "")) {
		const modifier = normalizeModifier(part, platform);
		if (modifier) modifiers.push(modifier);
		else keys.push(normalizeKeyToken(part));
	}
	modifiers.sort((a, b) => MODIFIER_ORDER.indexOf(a) - MODIFIER_ORDER.indexOf(b));
	return [...modifiers, ...keys].join("+");
}

const SIDED = [
	/^(left|right)[-_]?(ctrl|control|alt|option|shift|command|cmd|super|meta)$/i,
	/^(ctrl|control|alt|option|shift|command|cmd|super|meta)[-_]?(left|right)$/i,
];
const SYNONYMS: Record<string, string> = { ctrl: "control", cmd: "command", option: "alt" };

function isLeftRightMix(parts: string[]): boolean {
	const sides = new Map<string, string>();
	for (const part of parts.map(withoutBlanks)) {
		const [, first = "", second = ""] = SIDED.map((pattern) => pattern.exec(part)).find(Boolean) ?? [];
		const words = [first.toLowerCase(), second.toLowerCase()];
		const side = words.find((word) => word === "left" || word === "right");
		const name = words.find((word) => word !== side);
		if (!side || !name) continue;
		const modifier = SYNONYMS[name] ?? name;
		if ((sides.get(modifier) ?? side) !== side) return true;
		sides.set(modifier, side);
	}
	return false;
}

/** Whether a hotkey may be offered to the main process, and if not, the first reason. */
export function validateHotkey(
	hotkey: Text,
	platform: Platform,
	taken: readonly HotkeyString[] = [],
): ValidationResult {
	const errorCode = getValidationMessage(hotkey, platform, taken);
	return errorCode ? { valid: false, errorCode } : { valid: true };
}

export function getValidationMessage(
	hotkey: Text,
	platform: Platform,
	taken: readonly HotkeyString[] = [],
): ValidationErrorCode | undefined {
	const isMac = platform === "darwin";
	if (!hotkey?.trim()) return "EMPTY";
	if (isGlobeLikeHotkey(hotkey)) return isMac ? undefined : "INVALID_GLOBE";
	if (isMouseButtonHotkey(hotkey)) return isMac ? undefined : "INVALID_MOUSE_BUTTON";
	if (/mousebutton[45]/i.test(hotkey)) return "MOUSE_BUTTON_COMBO";

	const parts = partsOf(hotkey);
	const isModifier = (part: string) => normalizeModifier(part, platform) !== null;
	if (parts.length > MAX_PARTS) return "TOO_MANY_KEYS";
	if (isLeftRightMix(parts)) return "LEFT_RIGHT_MIX";
	if (!parts.some((part) => isModifier(part) || SPECIAL_KEYS.has(normalizeKeyToken(part))))
		return "NO_MODIFIER_OR_SPECIAL";
	const [only = ""] = parts;
	if (parts.length === 1 && isModifier(only) && (platform === "linux" || !isRightSideToken(only)))
		return "LEFT_MODIFIER_ONLY";

	const canonical = normalizeHotkey(hotkey, platform);
	const isOneOf = (others: readonly HotkeyString[]) =>
		others.some((other) => normalizeHotkey(other, platform) === canonical);
	if (isOneOf(taken)) return "DUPLICATE";
	return isOneOf(getReservedShortcuts(platform)) ? "RESERVED" : undefined;
}

export const getReservedShortcuts = (platform: Platform): readonly HotkeyString[] =>
	RESERVED_SHORTCUTS[platform] ?? [];
