import { useEffect, useEffectEvent } from "react";
import { bridge } from "#renderer/app/bridge.ts";
import { useSettingsStore } from "#renderer/settings/settingsStore.ts";

/** Calls `load` at first, after each reading of the calendars, and when accounts come or go. Answers whether there is one. */
export function useCalendarChanges(load: (isConnected: boolean) => void): boolean {
	const isConnected = useSettingsStore((state) => state.gcalConnected);
	const reload = useEffectEvent(load);
	useEffect(() => {
		reload(isConnected);
		if (isConnected) return bridge.onGcalEventsSynced(() => reload(true));
	}, [isConnected]);
	return isConnected;
}
