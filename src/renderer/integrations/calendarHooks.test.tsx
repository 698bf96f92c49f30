// @vitest-environment happy-dom
import { act } from "react";
import { createRoot } from "react-dom/client";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { standInBridge } from "#renderer/bridge/standInBridge.ts";

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });
type Ask = (...values: unknown[]) => Promise<object>;
const tellSynced = new Set<() => void>();
const bridge = {
	gcalGetEventsInRange: vi.fn<Ask>(),
	gcalSetCaptureMode: vi.fn<Ask>(),
	gcalGetUpcomingEvents: vi.fn<Ask>(),
	onGcalEventsSynced: (hear: () => void) => {
		tellSynced.add(hear);
		return () => void tellSynced.delete(hear);
	},
};
Object.defineProperty(window, "appBridge", { value: standInBridge(bridge as never), configurable: true });
const { useSettingsStore } = await import("#renderer/settings/settingsStore.ts");
const { useCalendarCapture } = await import("./useCalendarCapture.ts");
const { useUpcomingEvents } = await import("./useUpcomingEvents.ts");
beforeEach(() => {
	vi.useFakeTimers({ now: new Date(2026, 5, 10, 10) });
	useSettingsStore.setState({ gcalConnected: true });
	bridge.gcalGetEventsInRange.mockReset();
	bridge.gcalGetUpcomingEvents.mockReset();
});
const root = createRoot(document.createElement("div"));
afterEach(async () => {
	await act(async () => root.render(null));
	vi.useRealTimers();
});

async function mount<T>(useIt: () => T): Promise<() => T> {
	let value!: T;
	const Probe = () => {
		value = useIt();
		return null;
	};
	await act(async () => root.render(<Probe />));
	return () => value;
}
const found = (id: string, syncWindowDays = 28) => ({ success: true, syncWindowDays, events: [{ id }] });
const synced = () => act(async () => tellSynced.forEach((hear) => hear()));

test("events are read as far as the main process knows them, and again after each sync and mark", async () => {
	const { gcalGetEventsInRange: read, gcalSetCaptureMode: set } = bridge;
	read.mockResolvedValue(found("a", 14));
	const capture = await mount(useCalendarCapture);
	const today = new Date(2026, 5, 10).toISOString();
	expect(read.mock.calls).toEqual([
		[today, new Date(2026, 6, 8).toISOString()],
		[today, new Date(2026, 5, 24).toISOString()],
	]);
	expect(capture()).toMatchObject({ events: [{ id: "a" }], windowDays: 14, isLoading: false, error: null });

	let answerLate = (_answer: object) => {};
	read.mockReturnValueOnce(new Promise((resolve) => (answerLate = resolve)));
	await synced();
	read.mockResolvedValue(found("marked", 14));
	set.mockResolvedValue({ success: true });
	expect(await act(() => capture().setMode("event", "a", "auto"))).toBe(true);
	await act(async () => answerLate(found("older", 14)));
	expect(capture().events).toEqual([{ id: "marked" }]);

	read.mockClear();
	set.mockResolvedValue({ success: false, error: "no" });
	expect(await act(() => capture().setMode("event", "a", "auto"))).toBe(false);
	expect(read).not.toHaveBeenCalled();
	read.mockResolvedValue({ success: false, events: [], error: "disk" });
	await synced();
	expect(capture()).toMatchObject({ events: [], error: "disk" });

	read.mockClear();
	await act(async () => useSettingsStore.setState({ gcalConnected: false }));
	await synced();
	expect([capture().isConnected, capture().error, read.mock.calls]).toEqual([false, null, []]);
});

test("upcoming are today's events and those of the next six days", async () => {
	bridge.gcalGetUpcomingEvents.mockResolvedValue({ success: true, events: [{ id: "a" }] });
	const upcoming = await mount(useUpcomingEvents);
	expect(bridge.gcalGetUpcomingEvents).toHaveBeenCalledExactlyOnceWith(9480);
	expect(upcoming()).toEqual({ events: [{ id: "a" }], isLoading: false, isConnected: true });
	await act(async () => useSettingsStore.setState({ gcalConnected: false }));
	expect(upcoming().events).toEqual([]);
});
