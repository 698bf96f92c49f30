// @vitest-environment happy-dom
import { act } from "react";
import { createRoot } from "react-dom/client";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { useTitleTip } from "./useTitleTip.ts";

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test("a title is told after a moment, only by us, and not where the same words can be read", async () => {
	const place = document.body.appendChild(document.createElement("div"));
	function Page() {
		const { text } = useTitleTip();
		return (
			<>
				<button type="button" title="Whole name">
					<i />
				</button>
				<output>{text}</output>
			</>
		);
	}
	act(() => createRoot(place).render(<Page />));
	const button = place.querySelector("button")!;
	const pointTo = (element: Element, waitMs: number) =>
		act(() => {
			element.dispatchEvent(new PointerEvent("pointerover", { bubbles: true }));
			vi.advanceTimersByTime(waitMs);
		});
	// The tip that is shown, then the title the button has left: while the button is pointed to,
	// the second is empty even if no tip comes.
	const seen = () => [place.querySelector("output")?.textContent, button.title];
	pointTo(button.querySelector("i")!, 300);
	expect(seen()).toEqual(["", ""]);
	// Going from the icon to its button stays within the same anchor, so the wait isn't begun
	// again: 300 and 100 ms make up the 400.
	pointTo(button, 100);
	expect(seen()).toEqual(["Whole name", ""]);
	pointTo(place, 0);
	expect(seen()).toEqual(["", "Whole name"]);

	pointTo(button, 400);
	// The observer reports in a microtask, which the awaited `act` lets run. The new title is then
	// taken in turn and waits its own 400 ms.
	await act(async () => button.setAttribute("title", "New name"));
	act(() => void vi.advanceTimersByTime(400));
	expect(seen()).toEqual(["New name", ""]);
	pointTo(place, 0);
	button.title = "Whole name";

	button.textContent = "Whole name";
	// Widths are set by hand, as no layout is made here. 90 in 90 fits; 120 in 90 is cut off.
	const isAsWideAs = (scrollWidth: number) =>
		Object.defineProperties(button, {
			clientWidth: { value: 90 },
			scrollWidth: { get: () => scrollWidth, configurable: true },
		});
	isAsWideAs(90);
	pointTo(button, 500);
	expect(seen()).toEqual(["", ""]); // it can be read there
	pointTo(place, 0);
	isAsWideAs(120);
	pointTo(button, 500);
	expect(seen()).toEqual(["Whole name", ""]);
	pointTo(place, 0);
	act(() => {
		button.focus(); // by keyboard
		vi.advanceTimersByTime(400);
	});
	expect(seen()).toEqual(["Whole name", ""]);
	act(() => button.blur());
	expect(seen()).toEqual(["", "Whole name"]);

	button.removeAttribute("title");
	button.className = "truncate";
	// Without a title the tip tells the cut line's own words. The second round shows that leaving
	// gave the button no title.
	for (const _again of [1, 2]) {
		pointTo(button, 500);
		expect(seen()).toEqual(["Whole name", ""]);
		pointTo(place, 0);
	}
	isAsWideAs(90);
	pointTo(button, 500);
	expect(seen()).toEqual(["", ""]);
});
