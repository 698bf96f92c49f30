import type { LiveCallSnapshot, LiveCallUpdate } from "#types/liveCall.ts";
import { mergeBatchSegments } from "#utils/transcript/batchSegmentMerge.ts";

/** A window's copy after a change. "stale": one before it was missed, and the whole has to be read again. */
export function applyLiveCallUpdate(
	held: LiveCallSnapshot | null,
	{ revision, reset, removed = [], added = [], meta }: LiveCallUpdate,
): LiveCallSnapshot | "stale" {
	if (!held) return "stale";
	if (revision <= held.revision) return held;
	if (revision !== held.revision + 1) return "stale";
	let segments = reset ? [] : held.segments;
	if (removed.length > 0) segments = segments.filter(({ id }) => !removed.includes(id));
	if (added.length > 0) {
		const known = new Set(segments.map(({ id }) => id));
		segments = mergeBatchSegments([...segments, ...added.filter(({ id }) => !known.has(id))]);
	}
	return { revision, meta, segments };
}
