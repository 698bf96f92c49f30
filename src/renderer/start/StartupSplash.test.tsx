// @vitest-environment happy-dom
import "#renderer/app/i18n.ts";
import { act } from "react";
import { createRoot } from "react-dom/client";
import { expect, test, vi } from "vitest";
import { StartupSplash } from "./StartupSplash.tsx";

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

test("the maker and the product are both seen, also when the window was too busy to draw", () => {
	vi.useFakeTimers();
	const onSequenceComplete = vi.fn<() => void>();
	const place = document.createElement("div");
	const root = createRoot(place);
	act(() => root.render(<StartupSplash phase="auth" onSequenceComplete={onSequenceComplete} />));
	// Reads the labels of the images now on screen, so a stage is recognised by what it shows.
	const seen = () =>
		[...place.querySelectorAll('[role="img"]')].map((image) => image.getAttribute("aria-label"));
	const pass = (ms: number) => act(() => void vi.advanceTimersByTime(ms));
	expect(seen()).toEqual(["ORVASI"]);
	// The 1300 ms timer fires within this step, but React applies the new stage only when act
	// ends. The next 450 ms therefore start here, however far the clock went past 1300.
	pass(5000);
	pass(450);
	expect(seen()).toEqual(["Corvalen"]);
	// 1239 + 1 reaches the 1240 ms of the product stage.
	pass(1239);
	expect(onSequenceComplete).not.toHaveBeenCalled();
	pass(1);
	expect(onSequenceComplete).toHaveBeenCalledOnce();
	act(() => root.unmount());
	vi.useRealTimers();
});
