/*
 * Checks `parseXAccelerator` against texts that name a key and texts that must give null.
 */
import { expect, test } from "vitest";
import { Modifier, parseXAccelerator } from "./xAccelerator.ts";

// Function and number keys are computed: F24 is 0xffbd + 24 = 0xffd5, num7 is 0xffb0 + 7 = 0xffb7.
test.each([
	["Control+Shift+Space", Modifier.control | Modifier.shift, 0x20],
	["CommandOrControl+,", Modifier.control, 0x2c],
	["Alt+Super+F24", Modifier.alt | Modifier.super, 0xffd5],
	["num7", 0, 0xffb7],
	["r", 0, 0x72],
	["MediaPlayPause", 0, 0x1008ff14],
])("%s is a key", (text, modifiers, keysym) => {
	const accelerator = parseXAccelerator(text);
	expect([accelerator?.modifiers, accelerator?.keysyms[0]]).toEqual([modifiers, keysym]);
});

test.each(["", "Control", "Control+Shift", "F25", "num10", "Hyper+A", "Control+Nonsense"])(
	"%j is none",
	(text) => {
		expect(parseXAccelerator(text)).toBeNull();
	},
);
