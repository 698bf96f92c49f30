import { setTimeout as pause } from "node:timers/promises";
import { isRetryable } from "#helpers/catalogue/downloads/downloadResume.ts";
import { errorCode } from "#utils/lib/errorMessage.ts";

const OFFLINE_MS = 30_000;
const NO_WAY_THERE = ["ENETUNREACH", "EHOSTUNREACH"];
/** Another instance is at it, and may end before the file is here. */
const ELSEWHERE = "ERR_DOWNLOADED_ELSEWHERE";

/** Tries again for as long as only the network fails, or somebody else fetches the same. */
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
			const code = errorCode(error) ?? "";
			const isOffline = isRetryable(error) || NO_WAY_THERE.includes(code);
			if (signal.aborted || !(isOffline || code === ELSEWHERE)) throw error;
			if (isOffline) onOffline();
			await pause(pauseMs, undefined, { signal });
		}
	}
}
