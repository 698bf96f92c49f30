/*
 * Holds the state of one live transcript and describes it for display. Whoever runs the passes
 * writes the ranges, times and errors into its public fields and hands new lines to `add`; `stop`
 * ends the recording and aborts the signal that passes listen to. `describe` works out progress
 * from the size of the sound files and the covered ranges, or from the last line's time when there
 * are no files.
 */
import { statSync } from "node:fs";
import type { RecordedTrack } from "#helpers/meetings/capture/transcribeSession.ts";
import type { LiveCallSegment, LiveCallSession as LiveCallState } from "#types/liveCall.ts";
import type { CaptureSource } from "#types/transcript.ts";
import {
	type CoveredRange,
	lagSeconds,
	nextBehindState,
	transcribedThrough,
	uncoveredGaps,
} from "#utils/meetings/liveCallState.ts";
import { BYTES_PER_SECOND } from "#utils/meetings/missingSilence.ts";
import { mergeBatchSegments, type PlacedLine } from "#utils/transcript/batchSegmentMerge.ts";
import { resolveCaptureSpeaker } from "#utils/transcript/speakerIdentity.ts";
import type { LiveEngine } from "./livePass.ts";

type Facts = Pick<LiveCallState, "noteId" | "kind" | "engine" | "startedAt"> & { id: string };
/** Where its sound lies while it grows, and who hears it. */
interface Recorded extends LiveEngine {
	paths: Record<CaptureSource, string>;
}
interface Surroundings {
	intervalSeconds: number;
	watching: boolean;
	nextPassAt: number | null;
}

/** The live transcript of one recording. Without `recorded`, its lines come from a service that hears as one speaks. */
export class LiveCallSession {
	status: LiveCallState["status"] = "recording";
	ranges: CoveredRange[] = [];
	lines: LiveCallSegment[] = [];
	lastPassAt: number | null = null;
	/** An interval later the newest words are due. */
	restsSince: number | null = null;
	lastError: string | null = null;
	/**
	 * Kept between calls of `describe`, because the next state is worked out from the previous one
	 * as well as from the lag.
	 */
	private isBehind = false;
	private endedAt: number | null = null;
	private readonly stopping = new AbortController();
	/** The stop ends the pass in flight. */
	readonly stopped = this.stopping.signal;

	constructor(
		readonly facts: Facts,
		readonly recorded: Recorded | null,
	) {}

	get isRecording(): boolean {
		return !this.stopped.aborted;
	}
	/** Its sound is on the disk and waits for passes. */
	get needsPasses(): boolean {
		return this.recorded !== null && this.isRecording;
	}
	/**
	 * Both kinds abort the signal, so `isRecording` is false from "finishing" on. Only "ended"
	 * sets the end time; a session that finishes first needs a second call for it, whose abort
	 * then changes nothing.
	 */
	stop(status: "finishing" | "ended", now: number): void {
		this.status = status;
		if (status === "ended") this.endedAt = now;
		this.stopping.abort();
	}

	/** What there is of both sides, the microphone's first. */
	tracks(): RecordedTrack[] {
		const { mic = "", system = "" } = this.recorded?.paths ?? {};
		const sides = [{ source: "mic", path: mic } as const, { source: "system", path: system } as const];
		// The size is read anew at each call, as the files grow. A side whose file doesn't exist
		// yet counts as 0 bytes and is left out, instead of throwing.
		return sides
			.map((side) => ({ ...side, bytes: statSync(side.path, { throwIfNoEntry: false })?.size ?? 0 }))
			.filter(({ bytes }) => bytes > 0);
	}
	availableSeconds(): number {
		// The longer side counts: with 10 seconds of one and 8 of the other it is 10. The leading
		// 0 covers a session without tracks, where the maximum of nothing would be -Infinity.
		return Math.max(0, ...this.tracks().map(({ bytes }) => bytes)) / BYTES_PER_SECOND;
	}

	add(lines: readonly PlacedLine[], nextId: () => number): LiveCallSegment[] {
		// A line that comes without a time is put at the start of the recording.
		const added = lines.map(
			({ text, source, timestamp = this.facts.startedAt, endTimestamp, approximate }): LiveCallSegment => ({
				id: `${this.facts.id}:${nextId()}`,
				text,
				source,
				timestamp,
				...(endTimestamp !== undefined && { endTimestamp }),
				...(approximate && { approximate }),
				...resolveCaptureSpeaker(source),
			}),
		);
		// The merge runs over old and new lines together and replaces the array, so a reference to
		// the former one goes stale. The caller gets the new lines as they were before the merge.
		this.lines = mergeBatchSegments([...this.lines, ...added]);
		return added;
	}

	/** As windows see it. */
	describe({ intervalSeconds, watching, nextPassAt }: Surroundings): LiveCallState {
		const { id: sessionId, startedAt, ...facts } = this.facts;
		// Null when there are no files, which differs from 0 for files that are still empty.
		const recordedSeconds = this.recorded && this.availableSeconds();
		const available = recordedSeconds ?? 0;
		const lag = lagSeconds(this.ranges, available);
		// An ended session keeps its last verdict. Before that, each call moves the state on, so
		// describing isn't a mere read.
		if (this.status !== "ended") this.isBehind = nextBehindState(this.isBehind, lag, intervalSeconds);
		// A gap that reaches the end of the sound is just the newest part, not yet due for
		// catching up. With 100 seconds available and gaps of 30 to 60 and 90 to 100, only the
		// first stays, and `backfillSeconds` is 30.
		const older = uncoveredGaps(this.ranges, available).filter(([, to]) => to < available);
		const lastLine = this.lines.at(-1)?.timestamp ?? startedAt;
		return {
			...facts,
			sessionId,
			startedAt,
			active: this.status !== "ended",
			intervalSeconds,
			mode: this.recorded ? "interval" : "stream",
			status: this.status,
			endedAt: this.endedAt,
			recordedSeconds,
			transcribedThroughSeconds: this.recorded
				? transcribedThrough(this.ranges)
				: Math.max(0, (lastLine - startedAt) / 1000),
			backfillSeconds: older.reduce((sum, [from, to]) => sum + to - from, 0),
			lagSeconds: lag,
			behind: this.isBehind,
			watching,
			nextPassAt,
			lastPassAt: this.lastPassAt,
			lastError: this.lastError,
		};
	}
}
