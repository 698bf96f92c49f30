/*
 * Runs the lookup of the seeded generation against plain objects, then holds the preset list to
 * its limits of length, default and order.
 */
import { expect, test } from "vitest";
import { installedSeedGeneration, VESK_TASK_PRESETS } from "./veskTaskPresets.ts";

test.each([
	["a fresh install", {}, 0],
	["the generation before", { vesk_tasks_builtin_v2: "done" }, 2],
	["a marker that isn't done", { vesk_tasks_builtin_v3: "started", vesk_tasks_builtin_v2: "done" }, 2],
	["the current one", { vesk_tasks_builtin_v3: "done" }, 3],
])("seeded so far: %s", (_case, meta: Record<string, string>, expected) => {
	// A key that is absent reads as null. The started v3 is passed over, so the finished v2 below
	// it answers 2.
	expect(installedSeedGeneration((key) => meta[key] ?? null)).toBe(expected);
});

test("presets stay within what the editor accepts, so that editing one can copy it", () => {
	expect(VESK_TASK_PRESETS.filter(({ prompt }) => prompt.length > 4000)).toEqual([]);
	expect(VESK_TASK_PRESETS.filter(({ isDefault }) => isDefault)).toHaveLength(1);
	expect(VESK_TASK_PRESETS.map(({ sortOrder }) => sortOrder)).toEqual([0, 1, 2, 3, 4, 5, 6, 7, 8, 9]);
});
