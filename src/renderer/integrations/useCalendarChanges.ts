import { useEffect, useEffectEvent } from "react";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { useSettingsStore } from "#renderer/settings/settingsStore.ts";
import { inBackground } from "#utils/lib/inBackground.ts";

/** Calls `load` at first, after each reading of the calendars, and when accounts come or go. Answers whether there is one. */
export function useCalendarChanges(load: (isConnected: boolean) => Promise<void>): boolean {
	const isConnected = useSettingsStore((state) => state.gcalConnected);
	const reload = useEffectEvent(() => inBackground(logger, "Reading the calendar", load(isConnected)));
	useEffect(() => {
		reload();
		if (isConnected) return bridge.onGcalEventsSynced(() => reload());
	}, [isConnected]);
	return isConnected;
}
