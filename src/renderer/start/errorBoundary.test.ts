// @vitest-environment happy-dom
import { expect, test, vi } from "vitest";
import { reloadByItself } from "./ErrorBoundary.tsx";

test("a floating window that can't be drawn is loaded again, three times a minute at most", () => {
	const reload = vi.fn<() => void>();
	const now = 1_000_000;
	// Seconds 0, 1 and 2 reload, 3 and 50 are refused, and at 61 there is room for both: 3 + 2 =
	// 5.
	for (const seconds of [0, 1, 2, 3, 50, 61, 61]) reloadByItself(now + seconds * 1000, reload);
	expect(reload).toHaveBeenCalledTimes(5);
});
