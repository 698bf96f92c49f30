// @vitest-environment happy-dom
import "#renderer/app/i18n.ts";
import { act } from "react";
import { createRoot } from "react-dom/client";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { DictationPill, type DictationPillProps } from "./DictationPill.tsx";

// React's act looks for this flag on the global object; without it React warns that the
// environment doesn't support act.
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });
// The pause between two clicks and the three seconds of the question pass through
// advanceTimersByTime, not by real waiting.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/**
 * Mounts a pill and returns the tools to drive it. Given props override the defaults, but
 * isExpanded stands after them, so that render alone decides it. Noted actions append their names
 * to calls, which shows what ran and in which order.
 */
function draw(props: Partial<DictationPillProps> = {}) {
	const calls: string[] = [];
	const note = (name: string) => () => Boolean(calls.push(name));
	const actions = {
		toggleListening: () => void calls.push("toggle"),
		cancelRecording: note("cancel recording"),
		cancelProcessing: note("cancel processing"),
	};
	const place = document.body.appendChild(document.createElement("div"));
	const root = createRoot(place);
	const render = (isExpanded: boolean) =>
		act(() =>
			root.render(
				<DictationPill
					anchor="bottom-right"
					size="medium"
					state="idle"
					micTip=""
					isRecording={false}
					isDragging={false}
					hasLiveTranscript={false}
					actions={actions}
					onOpenMenu={note("menu")}
					onCloseMenu={() => {}}
					onOpenLiveTranscript={note("transcript")}
					onDragStart={note("drag")}
					onFocusChange={() => {}}
					{...props}
					isExpanded={isExpanded}
				/>,
			),
		);
	render(true);
	const mouse = (type: string, target: Element | null, screenX = 0, buttons = 1, detail = 1) => {
		const clientX = type === "mousedown" ? 0 : 60; // a notice has made the window grow meanwhile
		const about = { bubbles: true, cancelable: true, clientX, screenX, buttons, detail };
		act(() => void target?.dispatchEvent(new MouseEvent(type, about)));
	};
	const mic = place.querySelector(".mic");
	return {
		calls,
		place,
		mic,
		mouse,
		render,
		click: (selector: string) => mouse("click", place.querySelector(selector)),
		/** The browser counts them, however much time lies between. */
		doubleClick: (selector: string) => {
			// The pill stops a click whose detail is above 1 in the capture phase, so that only
			// the first one can reach a button.
			for (const detail of [1, 2]) mouse("click", place.querySelector(selector), 0, 0, detail);
		},
	};
}

test.each([
	["150 ms apart", 150, ["toggle"]],
	["250 ms apart, though the clock is set back", 250, ["toggle", "toggle"]],
])("two clicks %s", (_case, pause, expected) => {
	const { calls, click } = draw();
	click(".mic");
	// An hour back on Date must not matter: measured with it, the second click would seem to come
	// before the first, and the 200 ms debounce would swallow it.
	vi.setSystemTime(Date.now() - 3_600_000);
	vi.advanceTimersByTime(pause);
	click(".mic");
	expect(calls).toEqual(expected);
});

// A drag begins only beyond 6 px, so 6 is still a click. At 7 the drag has begun, and the click
// that follows the mouseup is dropped.
test.each([
	["6 px is a click", 6, ["toggle"]],
	["7 px moves the window", 7, ["drag"]],
])("a press that travels %s", (_case, distance, expected) => {
	const { calls, mic, mouse } = draw();
	mouse("mousedown", mic, 100);
	mouse("mousemove", mic, 100 + distance);
	mouse("mouseup", mic, 100 + distance);
	mouse("click", mic, 100 + distance);
	expect(calls).toEqual(expected);
});

test("a press that ended elsewhere moves nothing", () => {
	const { calls, mic, mouse } = draw();
	mouse("mousedown", mic);
	// 50 px would be far enough for a drag, but with no button held the movement is ignored.
	mouse("mousemove", mic, 50, 0);
	expect(calls).toEqual([]);
});

test("only a second press discards, and the question goes away by itself or with the pointer", () => {
	const { calls, place, click, render } = draw({ state: "recording", isRecording: true });
	const isAsking = () => place.querySelector(".discard") !== null;
	const ask = () => click('[aria-label="Cancel recording"]');
	ask();
	expect([isAsking(), calls]).toEqual([true, []]);
	act(() => void vi.advanceTimersByTime(3000));
	expect(isAsking()).toBe(false);
	ask();
	// Collapsing unmounts the discard button and its question with it; expanded again, it starts
	// unasked.
	render(false);
	render(true);
	expect(isAsking()).toBe(false);
	ask();
	click(".discard");
	expect(calls).toEqual(["cancel recording"]);
});

test("a double click does what one click does, and never answers the question that it has asked", () => {
	const { calls, place, doubleClick } = draw({ state: "recording", isRecording: true });
	doubleClick(".slot:first-child .side-button");
	expect([calls, place.querySelector(".discard") !== null]).toEqual([[], true]);
	vi.advanceTimersByTime(300);
	doubleClick(".mic");
	expect(calls).toEqual(["toggle"]);
});

test("on the sign of a recorded conversation a click opens the menu, and a double click leaves it open", () => {
	const onCloseMenu = vi.fn<() => void>();
	const { calls, mic, mouse } = draw({ state: "conversation", onCloseMenu });
	// No menu is passed in, so a second click that got through would note "menu" twice. In other
	// states the mousedown alone would already call onCloseMenu.
	for (const detail of [1, 2])
		for (const type of ["mousedown", "mouseup", "click"]) mouse(type, mic, 0, 1, detail);
	expect(calls).toEqual(["menu"]);
	expect(onCloseMenu).not.toHaveBeenCalled();
});
