import { create } from "zustand";
import type { AppBridge } from "#bridge/appBridge.ts";
import type { MeetingSegmentEvent, OneOnOneAttendee } from "#types/meetings.ts";
import type { NoteItem } from "#types/store.ts";
import type { TranscriptSegment } from "#types/transcript.ts";
import { joinStops } from "#utils/lib/joinStops.ts";
import { LiveSegments } from "#utils/meetings/liveSegments.ts";
import { existingSegmentsFromNoteTranscript } from "#utils/transcript/storedTranscript.ts";

type Lines = readonly TranscriptSegment[];
const nothing: Lines = [];
const keyOf = ({ source, timestamp, text }: TranscriptSegment) => `${source} ${timestamp} ${text}`;

/** What is said into a note and doesn't stand there yet. Words that are still being said have no time. */
export const useLiveWordsStore = create<{ noteId: number | null; lines: Lines }>(() => ({
	noteId: null,
	lines: nothing,
}));
export const useLiveWords = (noteId: number): Lines =>
	useLiveWordsStore((state) => (state.noteId === noteId ? state.lines : nothing));

type WordsBridge = Pick<
	AppBridge,
	"onNoteUpdated" | "onMeetingTranscriptionSegment" | "onMeetingSpeakerIdentified" | "onMeetingSpeakersMerged"
>;

/** The recording before it may still be transcribed: its last words only come to its note. */
let endLatest = () => {};

/** Follows the recording that is transcribed as it runs. */
export class LiveWords {
	private readonly stop: () => void;
	private readonly live: LiveSegments;
	private waiting: Lines = [];
	private isOver = false;

	/** `before`: the note's transcript until now. Its speakers go on speaking. */
	constructor(
		private readonly noteId: number,
		before: string | null | undefined,
		main: WordsBridge,
	) {
		endLatest();
		endLatest = () => this.end();
		this.live = new LiveSegments(existingSegmentsFromNoteTranscript(before));
		useLiveWordsStore.setState({ noteId, lines: nothing });
		this.stop = joinStops([
			main.onMeetingTranscriptionSegment((event) => this._hear(event)),
			main.onMeetingSpeakerIdentified((speaker) => this.live.identify(speaker)),
			main.onMeetingSpeakersMerged((merges) => this.live.merge(merges)),
			main.onNoteUpdated((note) => this._onStored(note)),
		]);
	}
	expect(attendee: OneOnOneAttendee | null): void {
		if (attendee) this.live.expect(attendee);
	}
	end(): void {
		if (this.isOver) return;
		this.isOver = true;
		this.stop();
		useLiveWordsStore.setState({ lines: nothing });
	}

	private _hear(event: MeetingSegmentEvent): void {
		const line = this.live.hear(event);
		if (line) this.waiting = [...this.waiting, line];
		if (event.type === "retract") {
			const key = keyOf({ id: "", ...event });
			this.waiting = this.waiting.filter((told) => keyOf(told) !== key);
		}
		this._show();
	}
	/** The note gets everything that was told until then, and may lose it again. */
	private _onStored({ id, transcript }: NoteItem): void {
		if (id !== this.noteId) return;
		const lines = existingSegmentsFromNoteTranscript(transcript);
		const stored = new Set(lines.map(keyOf));
		this.waiting = this.waiting.slice(this.waiting.findLastIndex((line) => stored.has(keyOf(line))) + 1);
		this._show();
	}
	private _show(): void {
		const { partials, partialSpeaker } = this.live;
		const unfinished = (["system", "mic"] as const).flatMap((source): TranscriptSegment[] => {
			const text = partials[source];
			return text
				? [{ id: `unfinished-${source}`, source, text, ...(source === "system" && partialSpeaker) }]
				: [];
		});
		useLiveWordsStore.setState({ lines: [...this.waiting, ...unfinished] });
	}
}
