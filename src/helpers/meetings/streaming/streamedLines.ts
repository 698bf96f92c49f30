import { debugLogger } from "#helpers/app/debugLogger.ts";
import type { RecordingRows } from "#helpers/meetings/capture/recordingRows.ts";
import type { DatabaseManager } from "#helpers/store/databaseManager.ts";
import type { MeetingSegmentEvent, OneOnOneAttendee } from "#types/meetings.ts";
import type { SpeakerMapping } from "#types/store.ts";
import type { TranscriptSegment } from "#types/transcript.ts";
import { attempt } from "#utils/lib/attempt.ts";
import type { Log } from "#utils/lib/log.ts";
import { LiveSegments } from "#utils/meetings/liveSegments.ts";
import { insertByTime } from "#utils/meetings/recordingSegments.ts";
import { lockTranscriptSpeaker } from "#utils/transcript/transcriptSpeakerState.ts";

const WRITE_MS = 5000;

export interface NoteBefore {
	/** Its lines until now. */
	before: readonly TranscriptSegment[];
	/** The only other one who takes part. */
	attendee: OneOnOneAttendee | null;
}
interface LinesNeeds extends NoteBefore {
	rows: Pick<RecordingRows, "changeTranscript">;
	databaseManager: Pick<DatabaseManager, "getSpeakerMappings" | "isLiveNote">;
	noteId: number | null;
	writeMs?: number;
	log?: Pick<Log, "error">;
}
type Line = TranscriptSegment;
const keyOf = ({ source, timestamp, text }: Line) => `${source} ${timestamp} ${text}`;

/** Puts what is heard into the note every few seconds, so that a crash loses no more. */
export class StreamedLines {
	/** Of this recording, in the order in which they were said. */
	lines: readonly Line[] = [];
	private readonly live: LiveSegments;
	private added: Line[] = [];
	private readonly removed = new Set<string>();
	private timer: NodeJS.Timeout | undefined;

	constructor(private readonly needs: LinesNeeds) {
		this.live = new LiveSegments(needs.before);
		if (needs.attendee) this.live.expect(needs.attendee);
	}

	hear(event: MeetingSegmentEvent): void {
		const line = this.live.hear(event);
		if (line) {
			this.lines = insertByTime(this.lines, [line]);
			this.added.push(line);
		} else if (event.type === "retract") this._take(keyOf({ id: "", ...event }));
		if (event.type !== "partial")
			this.timer ??= setTimeout(() => this.write(), this.needs.writeMs ?? WRITE_MS);
	}
	private _take(key: string): void {
		const isOther = (line: Line) => keyOf(line) !== key;
		const isWaiting = !this.added.every(isOther);
		this.lines = this.lines.filter(isOther);
		this.added = this.added.filter(isOther);
		if (!isWaiting) this.removed.add(key);
	}

	/** Answers whether the note has everything. */
	write(): boolean {
		clearTimeout(this.timer);
		this.timer = undefined;
		const { rows, databaseManager, noteId, log = debugLogger } = this.needs;
		if (noteId === null || this.lines.length + this.removed.size === 0) return true;
		const written = attempt(log, { failure: "A running transcript is not stored", scope: "meeting" }, () => {
			// It may have been deleted since it got them.
			if (this.added.length + this.removed.size === 0) return { success: databaseManager.isLiveNote(noteId) };
			const note = rows.changeTranscript(noteId, (lines) => {
				const kept = lines.filter((line) => !this.removed.has(keyOf(line)));
				return insertByTime(kept, inOrder(withNames(this.added, databaseManager.getSpeakerMappings(noteId))));
			});
			return { success: note !== null };
		});
		if (!written.success) return false;
		this.added = [];
		this.removed.clear();
		return true;
	}
	/** As if nothing had been said. */
	discard(): void {
		for (const line of this.lines) this._take(keyOf(line));
		this.write();
	}
}

/** What the user calls a speaker holds for the next lines, too; a name of single lines says nothing of others. */
function withNames(lines: readonly Line[], mappings: readonly SpeakerMapping[]): Line[] {
	const names = new Map(mappings.map(({ speaker_id, display_name }) => [speaker_id, display_name]));
	return lines.map((line) => {
		const speakerName = names.get(line.speaker ?? "");
		return speakerName ? lockTranscriptSpeaker(line, { speakerName, speakerIsPlaceholder: false }) : line;
	});
}
const inOrder = (lines: readonly Line[]) =>
	lines.toSorted((one, other) => (one.timestamp ?? 0) - (other.timestamp ?? 0));
