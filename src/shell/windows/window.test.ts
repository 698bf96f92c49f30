/*
 * Takes a Window with a stubbed page and surface through one minimising. The page answers nothing
 * until focus emulation was switched on, so one round of on and off must free it.
 */
import { expect, test, vi } from "vitest";
import type { Page } from "#shell/browser/page.ts";
import type { NativeWindow, NativeWindowState } from "#shell/desktop/desktop.ts";
import { Window, type WindowParts } from "./window.ts";

test("a page that was drawing when its window was minimised is freed, and then left alone", async () => {
	const bounds = { x: 0, y: 0, width: 9, height: 9 };
	const state = { bounds, isVisible: true, isFocused: false, isMinimized: false, isMaximized: false };
	let tell = (_state: NativeWindowState, _before: NativeWindowState) => {};
	const surface = { state, configure: () => {}, onChange: (hear: typeof tell) => (tell = hear) };
	const emulated: boolean[] = [];
	const call = async (_method: string, { enabled }: { enabled?: boolean }) => {
		if (enabled !== undefined) return void emulated.push(enabled);
		// The window takes a failed call for a page that is stuck.
		if (emulated.length === 0) throw new Error("no answer");
		return { result: { value: "hidden" } };
	};
	const window = new Window(
		{ width: 9, height: 9 },
		{ call, on: () => {}, signals: { on: () => {} } } as unknown as Page,
		{
			screen: () => ({ cursor: () => ({}), nearest: () => ({ workArea: bounds }) }),
			open: async () => ({ surface: surface as unknown as NativeWindow, opened: {} }),
		} as unknown as WindowParts,
	);
	// The listener is registered while the window opens; before that, tell does nothing.
	await window.ready;
	tell({ ...state, isMinimized: true }, state);
	await vi.waitFor(() => expect(emulated).toEqual([true, false]));
	// Leaves time for a second round, which would add to the list. The next look hears "hidden"
	// and ends the loop.
	await new Promise((next) => setTimeout(next, 20));
	expect(emulated).toHaveLength(2);
});
