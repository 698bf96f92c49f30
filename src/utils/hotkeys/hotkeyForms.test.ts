import { expect, test } from "vitest";
import { getSuggestions, resolveRecordHotkey, toStoredHotkey } from "./hotkeyDefaults.ts";
import {
	getMacRequiredModifiers,
	isValidHotkeyFormat,
	needsNativeListener,
	normalizeToAccelerator,
	parseHotkey,
} from "./hotkeyForms.ts";
import { formatHotkeyLabelForPlatform } from "./hotkeyLabels.ts";
import { resolveRecordHotkeyTarget } from "./resolveRecordHotkeyTarget.ts";

test.each([
	["CommandOrControl+Shift+K", "Cmd+Shift+K", "Ctrl+Shift+K", "Ctrl+Shift+K"],
	["Control+Shift+Super", "Ctrl+Shift+Cmd", "Ctrl+Shift+Win", "Ctrl+Shift+Super"],
	["Alt+F7", "Option+F7", "Alt+F7", "Alt+F7"],
	["RightOption", "Right Option", "Right Alt", "Right Alt"],
	["RightControl+K", "RightControl+K", "RightControl+K", "RightControl+K"],
	["Fn", "Globe/Fn", "Globe/Fn", "Globe/Fn"],
	["mousebutton4", "Mouse Button 4", "Mouse Button 4", "Mouse Button 4"],
	[" ", "", "", ""],
])("%s reads %s, %s and %s", (hotkey, ...labels) => {
	const platforms = ["darwin", "win32", "linux"] as const;
	expect(platforms.map((platform) => formatHotkeyLabelForPlatform(hotkey, platform))).toEqual(labels);
});

test.each([
	["Fn+F5", "F5"],
	["Control+RightShift+K", "Control+Shift+K"],
	["RightSuper+K", "RightSuper+K"],
])("%s is held as %s", (hotkey, accelerator) => {
	expect(normalizeToAccelerator(hotkey)).toBe(accelerator);
});

test.each([
	["a key is held to talk", "F8", "push", false, true],
	["a shortcut is tapped", "F8", "tap", false, false],
	["modifiers alone are tapped", "Control+Super", "tap", false, true],
	["modifiers that the desktop holds are tapped", "Control+Super", "tap", true, false],
	["modifiers that the desktop holds are held to talk", "Control+Super", "push", true, true],
	["the Globe key belongs to macOS", "GLOBE", "push", false, false],
	["no key", "", "push", false, false],
] as const)("a listener program when %s", (_case, hotkey, mode, isHeldByDesktop, expected) => {
	expect(needsNativeListener(hotkey, mode, isHeldByDesktop)).toBe(expected);
});

test("a held combination ends with the release of any of its modifiers", () => {
	expect([...getMacRequiredModifiers("Fn+Command+Option+F8")]).toEqual(["fn", "command", "option"]);
	expect(getMacRequiredModifiers("F8").size).toBe(0);
});

test("a slot that was switched off stays off", () => {
	expect([null, " ", " off ", "OFF"].map(resolveRecordHotkey)).toEqual([
		"CommandOrControl+Shift+R",
		"CommandOrControl+Shift+R",
		"",
		"OFF",
	]);
	expect([undefined, " ", " Alt+R "].map(toStoredHotkey)).toEqual(["off", "off", "Alt+R"]);
});

test("proposals leave out what was refused", () => {
	expect(getSuggestions("F8", "linux")).toEqual(["F9", "F10", "Pause"]);
	expect(getSuggestions("Control+Super", "linux")).toEqual(["Control+Shift+K", "Super+Shift+R"]);
});

const notes = {
	dictationTargetNoteId: 5,
	openNoteId: 7,
	meetingNoteId: null,
	existingIds: new Set([5, 7]),
};
test.each([
	["the note that dictated words go into", {}, 5],
	["the note of a meeting that goes on", { meetingNoteId: 7 }, 7],
	["the open note when that one was deleted", { existingIds: new Set([7]) }, 7],
	["a new note when none exists", { existingIds: new Set<number>() }, null],
])("a recording by hotkey goes into %s", (_case, change, noteId) => {
	const expected = noteId === null ? { kind: "new" } : { kind: "existing", noteId };
	expect(resolveRecordHotkeyTarget({ ...notes, ...change })).toEqual(expected);
});

test("a text with an empty part is no hotkey", () => {
	expect(["F8", "Control+K", " ", "Control+", "Control++K"].map(isValidHotkeyFormat)).toEqual([
		true,
		true,
		false,
		false,
		false,
	]);
	expect(parseHotkey("Control+Shift+K")).toEqual({ modifiers: ["Control", "Shift"], baseKey: "K" });
	expect(parseHotkey("F8")).toEqual({ modifiers: [], baseKey: "F8" });
});
