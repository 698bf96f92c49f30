/*
 * Sends two presses through a TransparentWindow with stubbed parts and reads the click counts that
 * reach the page. Fake timers set when the second press is told apart from the time it carries,
 * which is what must decide.
 */
import { expect, test, vi } from "vitest";
import type { Page } from "#shell/browser/page.ts";
import type { NativeWindow, PaintedPointerEvent, PaintedWindow } from "#shell/desktop/desktop.ts";
import { TransparentWindow } from "./transparentWindow.ts";

// The limit is 400 ms. 1000 and 1170 are 170 apart, 1000 and 1900 are 900; from 2 ** 32 - 100 to
// 70 is again 170, as the difference wraps.
test.each([
	["a double click that a busy computer tells of slowly", [1000, 1170], 900, [1, 2]],
	["two clicks that it tells of at once", [1000, 1900], 0, [1, 1]],
	["a double click while the display's clock begins anew", [2 ** 32 - 100, 70], 0, [1, 2]],
] as const)("%s is what the hand has done", async (_case, [first, second], toldAfterMs, counts) => {
	vi.useFakeTimers();
	let point = (_event: PaintedPointerEvent) => {};
	const call = vi.fn<(method: string, params: object) => Promise<object>>(async () => ({}));
	new TransparentWindow(
		{ state: { bounds: { x: 0, y: 0 } }, onChange: () => {} } as unknown as NativeWindow,
		{ onPointer: (hear: typeof point) => (point = hear) } as unknown as PaintedWindow,
		{ call, signals: { on: () => {} } } as unknown as Page,
		{ focusable: false },
		() => {},
	);
	const press = { type: "down", x: 5, y: 5, button: "left", buttons: 1, deltaX: 0, deltaY: 0 } as const;
	const modifiers = { shift: false, control: false, alt: false, meta: false };
	point({ ...press, modifiers, time: first });
	await vi.advanceTimersByTimeAsync(toldAfterMs);
	point({ ...press, modifiers, time: second });
	// Events are passed on in a promise callback, which has to run first.
	await vi.advanceTimersByTimeAsync(0);
	vi.useRealTimers();
	// The constructor makes calls of its own, for the background and the frames.
	const told = call.mock.calls.filter(([method]) => method === "Input.dispatchMouseEvent");
	expect(told.map(([, params]) => params)).toMatchObject(counts.map((clickCount) => ({ clickCount })));
});
