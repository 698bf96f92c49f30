// @vitest-environment happy-dom
import { act } from "react";
import { createRoot } from "react-dom/client";
import { afterEach, expect, test, vi } from "vitest";
import { useNow } from "./useNow.ts";

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });
afterEach(() => void vi.useRealTimers());

test("clocks that began to be seen at different moments show the same second", () => {
	vi.useFakeTimers({ now: 10_300 });
	const since = 10_000;
	const Clock = () => Math.floor((useNow(1000, since) - since) / 1000);
	// The clocks are mounted at 10,300 and 10,750, so they first wait 700 and 250 ms: both tick at
	// 11,000.
	const places = [0, 450].map((laterMs) => {
		const place = document.createElement("div");
		act(() => void vi.advanceTimersByTime(laterMs));
		act(() => createRoot(place).render(<Clock />));
		return place;
	});
	// Read at 10,950, 11,050, 11,950 and 12,100. Had each waited a full second from its own
	// mounting, the second reading would still be "0 0".
	const seen = [200, 100, 900, 150].map((ms) => {
		act(() => void vi.advanceTimersByTime(ms));
		return places.map(({ textContent }) => textContent).join(" ");
	});
	expect(seen).toEqual(["0 0", "1 1", "1 1", "2 2"]);
});
