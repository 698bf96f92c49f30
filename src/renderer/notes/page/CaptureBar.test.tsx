// @vitest-environment happy-dom
import { act } from "react";
import { createRoot } from "react-dom/client";
import { expect, test, vi } from "vitest";
import { standInBridge } from "#renderer/bridge/standInBridge.ts";

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

test("the bar records, then transcribes, then offers to record again, and shows how long it has recorded", async () => {
	Object.assign(window, { appBridge: standInBridge({}) });
	await import("#renderer/app/i18n.ts");
	const { CaptureBar } = await import("./CaptureBar.tsx");
	vi.useFakeTimers();
	let startedAt = Date.now();
	const place = document.createElement("div");
	const root = createRoot(place);
	const [start, stop] = [vi.fn<() => void>(), vi.fn<() => void>()];
	const show = (isRecording: boolean, isProcessing: boolean, noteTitle = " ", more = {}) => {
		const state = { isStarting: false, isRecording, isProcessing, startedAt, noteTitle, ...more };
		act(() => root.render(<CaptureBar {...state} onStartRecording={start} onStopRecording={stop} />));
		return place.textContent;
	};
	const pass = (seconds: number) => void act(() => vi.advanceTimersByTime(seconds * 1000));

	expect(show(false, false)).toBe("Record into this noteUntitled Note");
	const words = place.querySelector("[role=status]");
	place.querySelector("button")?.click();
	expect(start).toHaveBeenCalledOnce();

	expect(show(false, false, "Plan", { isStarting: true })).toBe("Recording starts…PlanStop");
	place.querySelector("button")?.click();
	expect([start.mock.calls.length, stop.mock.calls.length]).toEqual([1, 1]);

	expect(show(true, true, "Plan")).toBe("RecordingPlan00:00Stop");
	pass(61);
	expect(place.textContent).toContain("01:01");
	pass(5939);
	expect(place.textContent).toContain("100:00");
	place.querySelector("button")?.click();
	expect(stop).toHaveBeenCalledTimes(2);

	expect(show(false, true)).toBe("Processing...");
	expect(show(false, true, "Plan", { processingLabel: "Transcribing 2 / 5" })).toBe("Transcribing 2 / 5");
	expect(place.querySelector(".record button")).toBeNull(); // a double click on "Stop" begins nothing
	place.querySelector("button")?.click(); // who was thrown out of a call comes back
	expect(start).toHaveBeenCalledTimes(2);
	startedAt = Date.now() - 754_000; // another note was open meanwhile
	expect(show(true, false)).toContain("12:34");
	expect(place.querySelector("[role=status]")).toBe(words); // a new one wouldn't be read aloud
	act(() => root.unmount());
	vi.useRealTimers();
});
