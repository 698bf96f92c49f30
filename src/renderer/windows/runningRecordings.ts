/*
 * Holds the list of running recordings for this window: it subscribes to changes first and then
 * asks once for the present list.
 */
import { create } from "zustand";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import type { RunningRecording } from "#types/meetings.ts";
import { inBackground } from "#utils/lib/inBackground.ts";

/** What any window records at the moment, as the main process tells it. */
export const useRunningRecordings = create<readonly RunningRecording[]>(() => []);

export function followRunningRecordings(): void {
	let hasNews = false;
	bridge.onRunningRecordingsChanged((recordings) => {
		// A change is newer than the answer still awaited, which is then dropped.
		hasNews = true;
		// `true` replaces the state; merging would turn the array into a plain object.
		useRunningRecordings.setState(recordings, true);
	});
	inBackground(logger, "What is being recorded", async () => {
		const recordings = await bridge.getRunningRecordings();
		if (!hasNews) useRunningRecordings.setState(recordings, true);
	});
}
