/*
 * Walks down the order in which a note finds its action: its own, the marked default, a built-in
 * one, the first, none.
 */
import { expect, test } from "vitest";
import type { Flag } from "#types/store.ts";
import { resolveAttachedAction, shouldAutoBrew } from "./resolveAttachedAction.ts";

const task = (id: number, is_builtin: Flag = 0, is_default: Flag = 0) => ({ id, is_builtin, is_default });

// In the second row id 9 doesn't exist, and the default 3 wins over the built-in 2 that stands
// before it.
test.each([
	["its own", [task(1), task(2, 1, 1), task(3)], 3, 3],
	["the default, its own being gone", [task(1), task(2, 1), task(3, 0, 1)], 9, 3],
	["a built-in one where none is marked", [task(1), task(2, 1)], null, 2],
	["the first where there is no other choice", [task(1), task(2)], undefined, 1],
	["none without any", [], 1, undefined],
])("a note brews with %s", (_case, actions, attached, expected) => {
	expect(resolveAttachedAction(actions, attached)?.id).toBe(expected);
});

test("a note brews on its own only when it says so", () => {
	expect([shouldAutoBrew({ auto_generate_brews: 1 }), shouldAutoBrew({ auto_generate_brews: 0 })]).toEqual([
		true,
		false,
	]);
	// A missing note counts as no.
	expect(shouldAutoBrew(null)).toBe(false);
});
