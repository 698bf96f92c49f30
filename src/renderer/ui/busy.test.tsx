// @vitest-environment happy-dom
import { act, type ReactNode } from "react";
import { createRoot } from "react-dom/client";
import { expect, test, vi } from "vitest";
import { Button } from "./Button.tsx";
import { Toggle } from "./Toggle.tsx";

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

test.each<[string, (isBusy: boolean, press: () => void) => ReactNode]>([
	["button", (isBusy, press) => <Button isBusy={isBusy} onClick={press} />],
	["switch", (isBusy, press) => <Toggle isBusy={isBusy} checked={false} onChange={press} />],
])("a busy %s ignores presses and can hold the focus", (_name, draw) => {
	const press = vi.fn<() => void>();
	const place = document.body.appendChild(document.createElement("div"));
	const root = createRoot(place);
	// The same root is drawn twice, so one button goes from free to busy. The first press must get
	// through and the second must not, which together make exactly one call.
	for (const isBusy of [false, true]) {
		act(() => root.render(draw(isBusy, press)));
		act(() => place.querySelector("button")?.click());
	}
	expect(press).toHaveBeenCalledOnce();
	// The count alone would also pass with a real `disabled`, which swallows clicks but can't hold
	// the focus.
	expect(place.querySelector("button")?.disabled).toBe(false);
	act(() => root.unmount());
});
