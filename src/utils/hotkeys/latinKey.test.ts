import { expect, test } from "vitest";
import { latinKey } from "./latinKey.ts";

test.each([
	["e", "KeyE", "e"],
	["E", "KeyE", "e"], // Caps Lock
	["у", "KeyE", "e"], // Russian
	["ק", "KeyE", "e"], // Hebrew
	["б", "Comma", ","],
	["a", "KeyQ", "a"], // French keyboards
])("%s on %s is %s", (key, code, expected) => {
	expect(latinKey({ key, code })).toBe(expected);
});
