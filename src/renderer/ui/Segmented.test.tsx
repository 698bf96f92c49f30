// @vitest-environment happy-dom
import { act } from "react";
import { createRoot } from "react-dom/client";
import { expect, test } from "vitest";
import { Segmented } from "./Segmented.tsx";

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

test("the arrows lead on from a choice that was refused", () => {
	// Only an element inside the document can get the focus.
	const place = document.body.appendChild(document.createElement("div"));
	const root = createRoot(place);
	const segments = ["tap", "hold"].map((value) => ({ value, label: value }));
	// The handler ignores the choice, so the value stays "tap" throughout.
	act(() => root.render(<Segmented label="Mode" value="tap" onChange={() => {}} segments={segments} />));
	place.querySelector("button")?.focus();
	// Two presses: from "tap" to "hold", then round the end to "tap". Counted from the value
	// instead of the focused button, the second press would end on "hold" again.
	const passed = segments.map(() => {
		const press = new KeyboardEvent("keydown", { key: "ArrowRight", bubbles: true });
		act(() => void document.activeElement?.dispatchEvent(press));
		return document.activeElement?.textContent;
	});
	expect(passed).toEqual(["hold", "tap"]);
	act(() => root.unmount());
});
