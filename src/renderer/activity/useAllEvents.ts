/*
 * Keeps a list of calendar events in step with the connection: each change reported by the
 * calendar hook clears the list or fetches it anew.
 */
import { useRef, useState } from "react";
import type { AppBridge } from "#bridge/appBridge.ts";
import { bridge } from "#renderer/app/bridge.ts";
import { useCalendarChanges } from "#renderer/integrations/useCalendarChanges.ts";
import { settle } from "#utils/lib/settle.ts";

type KnownEvent = Awaited<ReturnType<AppBridge["gcalGetAllEvents"]>>["events"][number];

/** Every event that the calendars have told of. */
export function useAllEvents() {
	const [events, setEvents] = useState<KnownEvent[]>([]);
	const [isLoading, setIsLoading] = useState(true);
	const latest = useRef(0);
	const isConnected = useCalendarChanges(async (isConnected) => {
		// Numbered before the disconnect check, so that disconnecting also outdates a fetch under
		// way. If request 1 answers after request 2 has begun, its answer is dropped.
		const request = ++latest.current;
		setIsLoading(isConnected);
		if (!isConnected) return setEvents([]);
		const answer = await settle(bridge.gcalGetAllEvents());
		if (request !== latest.current) return;
		setEvents(answer.success && "events" in answer ? answer.events : []);
		setIsLoading(false);
	});
	return { events, isLoading, isConnected };
}
