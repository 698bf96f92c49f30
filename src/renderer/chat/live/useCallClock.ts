import { useNow } from "#renderer/ui/useNow.ts";
import type { LiveCallMeta } from "#types/liveCall.ts";
import { formatClock } from "#utils/lib/formatClock.ts";

const ENDED_TICK_MS = 3_600_000;

/** The time, and how long a call has lasted; both stand still once it is over. */
export function useCallClock(meta: LiveCallMeta): { now: number; elapsed: string } {
	const time = useNow(meta.active ? undefined : ENDED_TICK_MS, meta.sessionId ? meta.startedAt : 0);
	if (!meta.sessionId) return { now: time, elapsed: formatClock(0) };
	const now = meta.endedAt ?? time;
	return { now, elapsed: formatClock((now - meta.startedAt) / 1000) };
}
