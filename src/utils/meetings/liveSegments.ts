/*
 * Turns the events of a running transcription into lines ordered by time and gives each line from
 * the system sound a speaker. A final line takes the newest identification that covers its time,
 * else a provisional guess from whoever was speaking last. An identification that comes later goes
 * back over the lines and settles those that are still open, while confirmed and locked ones stay.
 * Lines, partials and the identified list are replaced and not changed in place, so an array read
 * earlier keeps its content.
 */
import type {
	MeetingSegmentEvent,
	OneOnOneAttendee,
	SpeakerIdentified,
	SpeakerMerge,
} from "#types/meetings.ts";
import type { CaptureSource, TranscriptSegment } from "#types/transcript.ts";
import {
	isTranscriptSpeakerLocked,
	normalizeTranscriptSegment,
	type SpeakerPatch,
} from "#utils/transcript/transcriptSpeakerState.ts";
import { insertByTime } from "./recordingSegments.ts";

const RECENT_SPEAKER_WINDOW_MS = 8000;
const SPEAKER_IDENTIFICATION_WINDOW_MS = 30_000;

type Speaker = Pick<TranscriptSegment, "speaker" | "speakerName" | "speakerIsPlaceholder">;
type Line = TranscriptSegment;

/**
 * -1 for a missing or differently named speaker, so that adding one gives 0, the first number.
 */
const numberOf = (speaker = ""): number => Number(/speaker_(\d+)/.exec(speaker)?.[1] ?? -1);
/**
 * A guess can still be replaced by an identification; a confirmed speaker can't.
 */
const isOpen = (line: Line) =>
	!line.speaker || line.speakerIsPlaceholder || line.speakerStatus === "provisional";

/**
 * The lines of a recording that is transcribed while it runs, and who says them. Main process and windows go through the
 * same events and come to the same speakers.
 */
export class LiveSegments {
	/** In the order in which they were said. */
	lines: readonly Line[];
	/** What is being said. */
	partials: Record<CaptureSource, string> = { mic: "", system: "" };
	/** Whoever is speaking in the computer's sound. */
	partialSpeaker: Speaker | null = null;
	/** Nobody tells the others apart while they speak: whoever isn't identified keeps this number. */
	private lastSpeaker: Speaker | null = null;
	/**
	 * Kept because a final line may arrive after the identification of the time in which it was
	 * said.
	 */
	private identified: SpeakerIdentified[] = [];
	private nextSpeaker: number;
	private count = 0;

	/** `before`: what the note has already. */
	constructor(before: readonly Line[]) {
		this.lines = before;
		// The -1 covers an empty note: numbering then starts at 0. With speaker_0 and speaker_3 it
		// starts at 4.
		this.nextSpeaker = Math.max(-1, ...before.map(({ speaker }) => numberOf(speaker))) + 1;
	}
	/** The only other one who takes part. */
	expect({ displayName }: OneOnOneAttendee): void {
		// The span from 0 to the largest number covers any line with a timestamp from 0 on, and
		// its end keeps this entry from being dropped as old when later identifications arrive.
		this.identify({ speakerId: "speaker_0", displayName, startTime: 0, endTime: Number.MAX_VALUE });
	}

	/** Answers the new line, if it is one. */
	hear({ type, text, source, timestamp }: MeetingSegmentEvent): Line | null {
		if (type === "partial") {
			this.partials = { ...this.partials, [source]: text };
			// The number is taken at the first words and held until the final line, so that
			// further partials don't use up new ones.
			if (source === "system" && text) this.partialSpeaker ??= this.lastSpeaker ?? this._newSpeaker();
			return null;
		}
		if (type === "retract") {
			const isMeant = (line: Line) =>
				line.source === source && line.timestamp === timestamp && line.text === text;
			this.lines = this.lines.filter((line) => !isMeant(line));
			return null;
		}
		const heard: Line = { id: `seg-${++this.count}`, text, source, timestamp };
		// _apply answers the same object when the speaker doesn't fit, so a different one means a
		// match. Searching from the end lets the newest identification win over older ones and
		// over the expected attendee.
		const known = this.identified.findLast((speaker) => this._apply(speaker, heard) !== heard);
		const line = known
			? this._apply(known, heard)
			: normalizeTranscriptSegment({ ...heard, ...this._guess(heard) });
		// Must follow every number that comes from outside, or _newSpeaker could hand it out again
		// to somebody else.
		this._reserve(line.speaker);
		this.lines = insertByTime(this.lines, [line]);
		this.partials = { ...this.partials, [source]: "" };
		if (source === "system") {
			this.lastSpeaker = speakerOf(line);
			this.partialSpeaker = null;
		}
		return line;
	}

	identify(speaker: SpeakerIdentified): void {
		const { speakerId, displayName, endTime } = speaker;
		this._reserve(speakerId);
		const known = { speaker: speakerId, speakerName: displayName ?? undefined, speakerIsPlaceholder: false };
		this.partialSpeaker = known;
		this.lastSpeaker = known;
		const since = endTime - SPEAKER_IDENTIFICATION_WINDOW_MS;
		// Entries that ended more than 30 s before the end of the new one are dropped: with an end
		// at 50 000, those before 20 000 go.
		this.identified = [...this.identified.filter((other) => other.endTime >= since), speaker];
		this.lines = this.lines.map((line) => this._apply(speaker, line));
	}
	merge(merges: readonly SpeakerMerge[]): void {
		for (const { keep, remove, displayName } of merges) {
			const kept = (name?: string) => ({ speaker: keep, speakerName: displayName ?? name });
			this.lines = this.lines.map((line) =>
				line.speaker === remove && !isTranscriptSpeakerLocked(line)
					? normalizeTranscriptSegment({ ...line, ...kept(line.speakerName) })
					: line,
			);
			// The last speaker and the identifications must follow the merge too, or the next
			// final line would bring the removed number back.
			if (this.lastSpeaker?.speaker === remove)
				this.lastSpeaker = { ...this.lastSpeaker, ...kept(this.lastSpeaker.speakerName) };
			this.identified = this.identified.map((known) =>
				known.speakerId === remove ? { ...known, speakerId: keep } : known,
			);
		}
	}

	private _apply({ speakerId, displayName, startTime, endTime }: SpeakerIdentified, line: Line): Line {
		const { source, timestamp = -1 } = line;
		// Both ends count. A line without a timestamp is taken as -1 and so lies before a span
		// that starts at 0.
		const isMeant = source === "system" && timestamp >= startTime && timestamp <= endTime;
		if (!isMeant || !isOpen(line) || isTranscriptSpeakerLocked(line)) return line;
		return normalizeTranscriptSegment({
			...line,
			speaker: speakerId,
			speakerName: displayName ?? line.speakerName,
			speakerIsPlaceholder: false,
			speakerStatus: "confirmed",
		});
	}

	/** Whoever has begun to speak, else whoever spoke last, else somebody new. */
	private _guess({ source, timestamp = Date.now() }: Line): SpeakerPatch {
		if (source !== "system") return {};
		// A speaker taken from the partial is marked as a placeholder, so the line stays open to a
		// later identification. _newSpeaker comes last because calling it uses up a number.
		const found =
			(this.partialSpeaker && { ...this.partialSpeaker, speakerIsPlaceholder: true }) ??
			this.lastSpeaker ??
			this._findBefore(timestamp) ??
			this._newSpeaker();
		return { ...found, speakerStatus: "provisional" };
	}
	/** A recording may go on where another has just ended. */
	private _findBefore(time: number): Speaker | null {
		// A line without a timestamp is infinitely long ago and never recent.
		const isRecent = (at = Number.NEGATIVE_INFINITY) => time - at <= RECENT_SPEAKER_WINDOW_MS;
		const line = this.lines.findLast(
			({ source, speaker, timestamp }) => source === "system" && speaker && isRecent(timestamp),
		);
		return line ? { ...speakerOf(line), speakerIsPlaceholder: true } : null;
	}
	private _newSpeaker(): Speaker {
		return { speaker: `speaker_${this.nextSpeaker++}`, speakerIsPlaceholder: true };
	}
	private _reserve(speaker?: string): void {
		this.nextSpeaker = Math.max(this.nextSpeaker, numberOf(speaker) + 1);
	}
}

const speakerOf = ({ speaker, speakerName, speakerIsPlaceholder }: Speaker): Speaker => ({
	speaker,
	speakerName,
	speakerIsPlaceholder,
});
