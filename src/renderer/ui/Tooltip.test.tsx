// @vitest-environment happy-dom
import { act } from "react";
import { createRoot } from "react-dom/client";
import { afterEach, expect, test, vi } from "vitest";
import { Tooltip } from "./Tooltip.tsx";

// React expects this flag wherever `act` is used, and warns without it.
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });
afterEach(() => void vi.restoreAllMocks());

// Both expected values are the 4 px kept free at the edge plus half the tip's width: 4 + 100 / 2 =
// 54 and 4 + 2000 / 2 = 1004.
test.each([
	["at the window's edge", 100, "54px"],
	["longer than the window is wide", 2000, "1004px"],
])("a tip %s begins inside the window", (_case, tipWidth, left) => {
	// happy-dom lays nothing out, so sizes are made up: the tip gets its case's width, other
	// elements a 20 px square in the corner.
	vi.spyOn(Element.prototype, "getBoundingClientRect").mockImplementation(function (this: Element) {
		return new DOMRect(0, 0, this.role === "tooltip" ? tipWidth : 20, 20);
	});
	const place = document.body.appendChild(document.createElement("div"));
	const root = createRoot(place);
	act(() => root.render(<Tooltip content="Tip">Button</Tooltip>));
	// It has to bubble: React listens at the root and works out there what the pointer has
	// entered.
	act(
		() => void place.querySelector("span")!.dispatchEvent(new PointerEvent("pointerover", { bubbles: true })),
	);
	expect(document.querySelector<HTMLElement>('[role="tooltip"]')!.style.left).toBe(left);
	act(() => root.unmount());
});
