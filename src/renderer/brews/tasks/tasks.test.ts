// @vitest-environment happy-dom
import { expect, test, vi } from "vitest";
import type { AppBridge } from "#bridge/appBridge.ts";
import { standInBridge } from "#renderer/bridge/standInBridge.ts";
import type { ActionItem } from "#types/store.ts";
import { draftOf, isChanged, newDraft, promptState } from "./veskTaskDraft.ts";
import { createVeskTasks } from "./veskTaskStore.ts";

// Vitest lifts this call above the imports, so the factory imports standInBridge for itself. The
// bridge has to work at import time already, because veskTaskStore.ts subscribes to its events as
// soon as it is loaded.
vi.mock("#renderer/app/bridge.ts", async () => {
	const { standInBridge } = await import("#renderer/bridge/standInBridge.ts");
	return { bridge: standInBridge() };
});
/**
 * Fields that aren't named here are missing in spite of the cast: is_default, for one, is
 * undefined unless a test sets it.
 */
const task = (change: Partial<ActionItem>) =>
	({ id: 1, name: "Minutes", description: "", prompt: "Write", icon: "users", ...change }) as ActionItem;

const stored = draftOf(task({}));
test.each([
	["as it is stored", stored, false],
	["with another icon", { ...stored, icon: "zap" }, true],
	["with a blank more", { ...stored, name: "Minutes " }, true],
	["new and empty", { ...newDraft, description: "x", icon: "zap", prompt: " " }, false],
	["new with a name", { ...newDraft, name: "x" }, true],
])("a VeskTask %s: changed %s", (_case, draft, expected) => {
	// A new draft has nothing stored to be compared with, so it gets null, as the manager passes
	// it.
	expect(isChanged(draft, draft.id === null ? null : stored)).toBe(expected);
});
// The id is 1 but nothing is stored under it any more, so even a changed name doesn't count.
test("what was deleted elsewhere can't be saved", () => {
	expect(isChanged({ ...stored, name: "x" }, null)).toBe(false);
});

// The cases pin down a limit of 4000: nearly full begins at floor(4000 * 0.9) = 3600, so 3599
// still fits. The third prompt reaches 3600 just through its 600 blanks.
test.each([
	[" ".repeat(10), "empty"],
	["x".repeat(3599), "fits"],
	[`${"x".repeat(3000)}${" ".repeat(600)}`, "nearly full"],
	["x".repeat(4001), "too long"],
])("the room that a prompt takes", (prompt, expected) => {
	expect(promptState({ ...newDraft, prompt })).toBe(expected);
});

test("the list follows other windows, and never shows two defaults", async () => {
	// Keeps the callback that the store registers, so that the test can speak for another window.
	const hear: { created?: (action: ActionItem) => void } = {};
	const getActions = vi.fn<AppBridge["getActions"]>().mockResolvedValueOnce([task({ is_default: 1 })]);
	const { store, loadActions, setDefaultActionId, initializeActionSync } = createVeskTasks(
		standInBridge({
			getActions,
			onActionCreated: (callback) => {
				hear.created = callback;
				return () => {};
			},
			// Both tasks that change come back. Without the previous one, task 1 would keep its
			// is_default of 1 beside task 2.
			setDefaultAction: async () => ({
				success: true,
				action: task({ id: 2, is_default: 1 }),
				previous: task({ is_default: 0 }),
			}),
		}),
	);
	initializeActionSync();
	await loadActions();
	// Task 2 is appended here; the new default then replaces it in its place, so the order stays
	// 1, 2.
	hear.created?.(task({ id: 2, is_default: 0 }));
	await setDefaultActionId(2);
	expect(store.getState().actions.map(({ id, is_default }) => [id, is_default])).toEqual([
		[1, 0],
		[2, 1],
	]);
	// A failed read must neither throw nor empty the list.
	getActions.mockRejectedValueOnce(new Error("busy"));
	await loadActions();
	expect(store.getState().actions).toHaveLength(2);
});
