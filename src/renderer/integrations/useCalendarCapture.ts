import { useRef, useState } from "react";
import { bridge } from "#renderer/app/bridge.ts";
import type {
	CalendarCaptureMode,
	CalendarCaptureScope,
	CalendarEventWithCaptureMode,
} from "#types/calendar.ts";
import type { Result } from "#types/result.ts";
import { addDays, startOfDay } from "#utils/activity/localDays.ts";
import { settle } from "#utils/lib/settle.ts";
import { useCalendarChanges } from "./useCalendarChanges.ts";

const DEFAULT_WINDOW_DAYS = 28;

interface Loaded {
	events: CalendarEventWithCaptureMode[];
	/** How far ahead events are known. */
	windowDays: number;
	isLoading: boolean;
	error: string | null;
}

/** All known events from today on, with what happens when they start. */
export function useCalendarCapture() {
	const [loaded, setLoaded] = useState<Loaded>({
		events: [],
		windowDays: DEFAULT_WINDOW_DAYS,
		isLoading: true,
		error: null,
	});
	const latest = useRef(0);

	const load = async (windowDays = loaded.windowDays): Promise<void> => {
		const request = ++latest.current;
		setLoaded((before) => ({ ...before, windowDays, isLoading: true }));
		const today = startOfDay(new Date());
		const range = [today, addDays(today, windowDays)].map((day) => day.toISOString()) as [string, string];
		const answer = await settle(bridge.gcalGetEventsInRange(...range));
		if (request !== latest.current) return; // an older answer may not know the newest mark
		const hasEvents = answer.success && "events" in answer;
		const known = (hasEvents && answer.syncWindowDays) || windowDays;
		setLoaded({
			events: hasEvents ? answer.events : [],
			windowDays: known,
			isLoading: false,
			error: hasEvents ? null : (answer.error ?? "unknown"),
		});
		if (known !== windowDays) await load(known);
	};
	const isConnected = useCalendarChanges(async (isConnected) => {
		if (isConnected) return load();
		latest.current++;
		setLoaded((before) => ({ ...before, events: [], isLoading: false, error: null }));
	});
	/** A mark of a series changes many events, so they are all read again. */
	const change = async (request: Promise<Result>): Promise<boolean> => {
		const { success } = await settle(request);
		if (success) await load();
		return success;
	};

	return {
		...loaded,
		isConnected,
		setMode: (scope: CalendarCaptureScope, scopeId: string, mode: CalendarCaptureMode) =>
			change(bridge.gcalSetCaptureMode(scope, scopeId, mode)),
		clearMode: (scope: CalendarCaptureScope, scopeId: string) =>
			change(bridge.gcalClearCaptureMode(scope, scopeId)),
	};
}
export type CalendarCapture = ReturnType<typeof useCalendarCapture>;
