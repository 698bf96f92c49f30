/*
 * Checks how marks on single meetings and on whole series decide the capture mode that a window is
 * shown. A meeting's own mark comes first, then that of its series, then the default. Each test
 * has its own store, and its meetings lie within one day, so that one range finds them all.
 */
import { expect, test } from "vitest";
import type { DatabaseManager } from "#helpers/store/databaseManager.ts";
import { openTestStore } from "#testing/openTestStore.ts";
import { captureModeHandlers } from "./captureModeHandlers.ts";

const times = { calendar_id: "work", start_time: "2026-03-10T09:00:00Z", end_time: "2026-03-10T10:00:00Z" };
const day = ["2026-03-10T00:00:00Z", "2026-03-11T00:00:00Z"] as const;

const openHandlers = (databaseManager: DatabaseManager) =>
	captureModeHandlers({ databaseManager, googleCalendarManager: { onMeetingMarked: () => {} } });

test("one occurrence can leave its series, and follow it again", () => {
	const { store } = openTestStore();
	store.saveGoogleCalendars([{ id: "work", summary: "Work" }], "ann@example.com");
	store.upsertCalendarEvents([
		{ ...times, id: "a", recurring_event_id: "weekly" },
		{ ...times, id: "b", recurring_event_id: "weekly" },
		{ ...times, id: "once" },
	]);
	const handlers = openHandlers(store);
	const modes = () =>
		handlers
			.gcalGetEventsInRange(...day)
			.events.map((event) => [
				event.id,
				event.capture_mode,
				event.capture_mode_source,
				event.capture_mode_event,
			]);
	// The blanks must be trimmed before storing, or the mark would match no meeting of the weekly
	// series.
	expect(handlers.gcalSetCaptureMode("series", " weekly ", "auto")).toEqual({ success: true });
	expect(handlers.gcalSetCaptureMode("event", "a", "silent")).toEqual({ success: true });
	const b = ["b", "auto", "series", null];
	const once = ["once", "silent", "default", null];
	// Meeting a has its own mark, which beats the series; b follows the series, so its last column
	// is null; once belongs to no series and gets the default, silent.
	expect(modes()).toEqual([["a", "silent", "event", "silent"], b, once]);
	// Only the mark on the meeting goes. The one on the series was there all along and counts
	// again, so a turns to auto and not to the default.
	expect(handlers.gcalClearCaptureMode("event", "a")).toEqual({ success: true });
	expect(modes()).toEqual([["a", "auto", "series", null], b, once]);
	// toMatchObject wants arrays of equal length, so the two empty objects stand for b and once.
	expect(handlers.gcalGetEventsInRange(...day)).toMatchObject({
		success: true,
		syncWindowDays: 28,
		events: [
			{ capture_mode_series: "auto", calendar_summary: "Work", account_email: "ann@example.com" },
			{},
			{},
		],
	});
});

test("a series keeps its mark when its organiser changes all later meetings", () => {
	const { store } = openTestStore();
	// The later part of a split series has the old id with a tail, _R and a time. The mark set on
	// weekly has to be found from this longer id.
	const changed = "weekly_R20260310T130000";
	store.upsertCalendarEvents([{ ...times, id: "a", recurring_event_id: changed }]);
	const handlers = openHandlers(store);
	const mode = () =>
		handlers
			.gcalGetEventsInRange(...day)
			.events.map((event) => [event.capture_mode, event.capture_mode_source, event.capture_mode_series])[0];
	handlers.gcalSetCaptureMode("series", "weekly", "auto");
	expect(mode()).toEqual(["auto", "series", "auto"]);
	// The mark on the longer id wins over the one on weekly, which is still stored.
	handlers.gcalSetCaptureMode("series", changed, "silent"); // from now on
	expect(mode()).toEqual(["silent", "series", "silent"]);
});

test("what can't be marked is refused", () => {
	const { store } = openTestStore();
	const handlers = openHandlers(store);
	const refused = (error: string) => ({ success: false, error });
	expect(handlers.gcalSetCaptureMode("folder" as never, "a", "auto")).toEqual(
		refused("Unknown capture scope: folder"),
	);
	expect(handlers.gcalClearCaptureMode("event", " ")).toEqual(refused("A scope id is required"));
	expect(handlers.gcalSetCaptureMode("event", "a", "always" as never)).toEqual(
		refused("Capture mode must be one of silent, prompt, auto"),
	);
	// Even a refusal carries an empty list, so a window can read events without checking success
	// first.
	expect(handlers.gcalGetEventsInRange(day[0], undefined as never)).toEqual({
		...refused("A start and end date are required"),
		events: [],
	});
	// Each refusal came before anything was written.
	expect(store.getAllCaptureModes()).toEqual([]);
});
