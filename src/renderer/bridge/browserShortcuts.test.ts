/*
 * Goes through key presses that a browser would take for itself and those that belong to editing
 * or typing. Each case names just the keys that matter; the rest comes from a press without
 * modifiers.
 */
import { expect, test } from "vitest";
import { isBrowserShortcut } from "./browserShortcuts.ts";

const none = { ctrlKey: false, altKey: false, shiftKey: false, metaKey: false };

// With Shift the key arrives as a capital, so "Z" checks that letters are compared in lower case.
test.each([
	["a letter", { key: "n" }, false],
	["a new window", { key: "n", ctrlKey: true }, true],
	["reopening a tab", { key: "T", ctrlKey: true, shiftKey: true }, true],
	["the developer tools", { key: "F12" }, true],
	["the menu of what has the focus", { key: "F10", shiftKey: true }, false],
	["going back", { key: "ArrowLeft", altKey: true }, true],
	["copying", { key: "c", ctrlKey: true }, false],
	["redoing", { key: "Z", ctrlKey: true, shiftKey: true }, false],
	["jumping over a word", { key: "ArrowLeft", ctrlKey: true }, false],
	["deleting a word", { key: "Delete", ctrlKey: true }, false],
	["clearing the browser's data", { key: "Delete", ctrlKey: true, shiftKey: true }, true],
	["typing a letter with the right Alt key", { key: "€", ctrlKey: true, altKey: true }, false],
])("%s", (_case, press, expected) => {
	expect(isBrowserShortcut({ ...none, ...press })).toBe(expected);
});
