/*
 * Replays key presses through a `KeyCapture` and compares the hotkeys that come out. The table of
 * scripts goes through `play`, which keeps its own clock and its own set of held keys, so the
 * limit for held modifiers is met to the millisecond without waiting. The keyboard layouts set
 * `keyLabels` by hand and press keys without modifiers, since only the names of keys matter there.
 */
import { expect, test } from "vitest";
import type { Platform } from "#types/platform.ts";
import { KeyCapture } from "./keyCapture.ts";

/** "+ControlLeft" goes down, "-ControlLeft" goes up, a number lets milliseconds pass. Answers every hotkey that came of it. */
function play(platform: Platform, keys: string): (string | null)[] {
	let time = 0;
	const down = new Set<string>();
	const capture = new KeyCapture(platform, () => time);
	const isDown = (modifier: string) => [...down].some((code) => code.startsWith(modifier));
	return keys
		.split(" ")
		.map((step) => {
			const code = step.slice(1);
			// Globe goes to methods of its own and leaves before the set is touched, so it raises
			// no modifier flag.
			if (step === "+Globe") return capture.globeDown() ?? null;
			if (step === "-Globe") return capture.globeUp();
			if (/^\d/.test(step)) time += Number(step);
			else if (step.startsWith("+")) down.add(code);
			else down.delete(code);
			// Built after the set has changed, as in a browser: the press of a modifier already
			// carries its own flag, and its release no longer does.
			const key = {
				code,
				ctrlKey: isDown("Control"),
				metaKey: isDown("Meta"),
				altKey: isDown("Alt"),
				shiftKey: isDown("Shift"),
			};
			if (step.startsWith("+")) return capture.keyDown(key);
			return step.startsWith("-") ? capture.keyUp(key) : null;
		})
		.filter(Boolean);
}

// "ß" keeps its form because only a to z are capitalized. Digits ignore their label, so the French
// "&" is still "1". The Russian KeyQ has no Latin letter, so the labels are dropped and KeyY is
// "Y".
test.each([
	["German", { KeyQ: "q", KeyY: "z", Semicolon: "ö", Minus: "ß", Digit1: "1" }, ["Z", "ö", "ß", "1"]],
	["French", { KeyQ: "a", KeyY: "y", Semicolon: "m", Minus: ")", Digit1: "&" }, ["Y", "M", ")", "1"]],
	["Russian", { KeyQ: "й", KeyY: "н", Semicolon: "ж", Minus: "-", Digit1: "1" }, ["Y", ";", "-", "1"]],
])("a %s keyboard", (_case, labels, names) => {
	const capture = new KeyCapture("linux");
	capture.keyLabels = new Map(Object.entries(labels));
	const press = (code: string) =>
		capture.keyDown({ code, ctrlKey: false, metaKey: false, altKey: false, shiftKey: false });
	expect(["KeyY", "Semicolon", "Minus", "Digit1"].map(press)).toEqual(names);
});

// The clock starts with the first modifier and the second doesn't restart it: 200 - 0 reaches the
// limit, 199 doesn't.
test.each<[string, Platform, string, string[]]>([
	["two modifiers, held", "linux", "+ControlLeft +AltLeft 200 -AltLeft", ["Control+Alt"]],
	["two modifiers, touched", "linux", "+ControlLeft +AltLeft 199 -AltLeft -ControlLeft", []],
	["a right-hand modifier", "darwin", "+AltRight 200 -AltRight", ["RightOption"]],
	["a left-hand modifier", "linux", "+ControlLeft 200 -ControlLeft", []],
	["a right-hand modifier among others", "linux", "+ControlLeft +AltRight 200 -AltRight", ["Control+Alt"]],
	["the Meta key on macOS", "darwin", "+MetaLeft +KeyK", ["Command+K"]],
	["the Meta key on Linux", "linux", "+MetaLeft +KeyK", ["Super+K"]],
	["the keypad", "linux", "+ShiftLeft +ControlLeft +Numpad1", ["Control+Shift+num1"]],
	[
		"keys by their own names",
		"linux",
		"+Escape -Escape +ScrollLock -ScrollLock +Slash +NumpadEnter",
		["Esc", "Scrolllock", "/"],
	],
	["a key without a name", "linux", "+LaunchApp2 -LaunchApp2", []],
	["the Globe key alone", "darwin", "+Globe -Globe", ["GLOBE"]],
	["the Globe key with another", "darwin", "+Globe +F8 -F8 -Globe", ["Fn+F8"]],
])("%s", (_case, platform, keys, expected) => {
	expect(play(platform, keys)).toEqual(expected);
});
