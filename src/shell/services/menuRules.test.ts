/*
 * Checks how accelerators are read and how menus are made ready and searched. Written accelerators
 * and key presses both become one canonical text such as "Control+Shift+N", and the menu search
 * compares only such texts. The first two tables therefore pin the spelling on either side, and
 * the tests on `MENU` check the items that come out and which of them a press finds.
 */
import { expect, test } from "vitest";
import type { MenuItem } from "#types/shell.ts";
import { acceleratorFor, acceleratorText, type KeyPress, parseAccelerator } from "./accelerators.ts";
import { findByAccelerator, findById, readyMenu } from "./menuRules.ts";

// Modifiers come out in a fixed order, however they were written. "Control+Alt" names no key and
// "A+B" names two, so both read as null.
test.each([
	["Shift+CmdOrCtrl+N", "linux", "Control+Shift+N"],
	["Shift+CmdOrCtrl+N", "darwin", "Shift+Super+N"],
	["CmdOrCtrl+,", "linux", "Control+,"],
	["CmdOrCtrl+Plus", "linux", "Control++"],
	["CmdOrCtrl++", "linux", "Control++"],
	["Control+Alt", "linux", null],
	["A+B", "linux", null],
	["", "linux", null],
])("%s on %s reads as %s", (text, platform, expected) => {
	const parsed = parseAccelerator(text, platform);
	expect(parsed && acceleratorText(parsed)).toBe(expected);
});

const plain = { code: "", ctrlKey: false, altKey: false, shiftKey: false, metaKey: false };
// A Latin letter in `key` wins over the key's place: "z" on KeyY gives Z. The Cyrillic "т" can't
// be matched, so `code` decides and KeyN gives N.
test.each<[string, Partial<KeyPress> & { key: string }, string | null]>([
	["a letter", { key: "n", code: "KeyN", ctrlKey: true }, "Control+N"],
	["with Shift", { key: "N", code: "KeyN", ctrlKey: true, shiftKey: true }, "Control+Shift+N"],
	["where the layout moved it", { key: "z", code: "KeyY", ctrlKey: true }, "Control+Z"],
	["on a Cyrillic layout", { key: "т", code: "KeyN", ctrlKey: true }, "Control+N"],
	[
		"a digit that Alt turned into a sign",
		{ key: "²", code: "Digit2", ctrlKey: true, altKey: true },
		"Control+Alt+2",
	],
	["a function key alone", { key: "F11", code: "F11" }, "F11"],
	["typing", { key: "n", code: "KeyN" }, null],
	["a modifier on its way down", { key: "Control", code: "ControlLeft", ctrlKey: true }, null],
])("a key press: %s", (_case, press, expected) => {
	expect(acceleratorFor({ ...plain, ...press })).toBe(expected);
});

/**
 * "Disabled" stands before "New" with the same keys, so the search has to pass over it. "Drawn"
 * shows its keys without reacting to them, and "Hidden away" sits in a disabled menu.
 */
const MENU: MenuItem[] = [
	{
		label: "App",
		submenu: [
			{ role: "about" },
			{ type: "separator" },
			{ role: "hide" },
			{ type: "separator" },
			{ role: "quit" },
		],
	},
	{ label: "Off", isEnabled: false, submenu: [{ label: "Hidden away", accelerator: "CmdOrCtrl+H" }] },
	{
		label: "Edit",
		submenu: [
			{ role: "copy" },
			{ label: "Drawn", accelerator: "CmdOrCtrl+D", registersAccelerator: false },
			{ label: "Disabled", accelerator: "CmdOrCtrl+N", isEnabled: false },
			{ label: "New", accelerator: "CmdOrCtrl+N" },
			{ role: "zoomIn", label: "Bigger" },
		],
	},
	{ role: "windowMenu", label: "Fenster" },
];

test("roles bring label, keys and submenu; what belongs to macOS is left out with its separator", () => {
	const [app, , edit, window] = readyMenu(MENU, "linux");
	// Without `hide` two separators meet, and one of them has to go.
	expect(app?.submenu.map(({ label, type }) => label || type)).toEqual(["About", "separator", "Quit"]);
	// The label is the item's own, while the keys still come from the role.
	expect(edit?.submenu.map(({ label, keys }) => [label, keys])).toContainEqual(["Bigger", "Ctrl++"]);
	expect([window?.label, window?.submenu.length]).toEqual(["Fenster", 2]);
});

// "Control+Shift++" counts as "Control++", since the plus sign needs Shift on many layouts.
test.each([
	["Control+N", "New"],
	["Control+Q", "Quit"],
	["Control+Shift++", "Bigger"],
	["Control+D", undefined],
	["Control+H", undefined],
	["Control+C", undefined], // the browser copies by itself
])("%s chooses %s", (pressed, expected) => {
	const menu = readyMenu(MENU, "linux");
	const found = findByAccelerator(menu, pressed);
	expect(found?.label).toBe(expected);
	// Ids and keys must lead to the very same object, or both to null.
	expect(findById(menu, found?.id ?? "")).toBe(found);
});
