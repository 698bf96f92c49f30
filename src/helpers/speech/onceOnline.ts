import { setTimeout as pause } from "node:timers/promises";
import { isRetryable } from "#helpers/catalogue/downloads/downloadResume.ts";

const OFFLINE_MS = 30_000;

/** Tries again for as long as only the network fails. */
export async function onceOnline<T>(
	fetchAll: () => Promise<T>,
	onOffline: () => void,
	signal: AbortSignal,
	pauseMs = OFFLINE_MS,
): Promise<T> {
	for (;;) {
		try {
			return await fetchAll();
		} catch (error) {
			if (signal.aborted || !isRetryable(error)) throw error;
			onOffline();
			await pause(pauseMs, undefined, { signal });
		}
	}
}
