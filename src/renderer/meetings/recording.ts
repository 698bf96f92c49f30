import { Holder } from "#renderer/dictation/capture/holder.ts";
import type { RecordingKind } from "#types/meetings.ts";
import {
	isStoppable,
	nextRecordingPhase,
	type RecordingEvent,
	type RecordingPhase,
} from "#utils/meetings/recordingPhase.ts";

export interface RecordedNote {
	noteId: number;
	noteTitle: string;
	folderId: number | null;
	recordingKind: RecordingKind;
}

/**
 * One conversation, from the press of the button to its words in the note. All that belongs to it hangs here: the next one
 * may start while its words are still to come. After each wait, whoever works on it asks whether its phase still allows
 * going on.
 */
export class Recording extends Holder {
	phase: RecordingPhase = "announcing";
	/** When it began to hear; 0 until then. */
	startedAt = 0;
	/** Of the parts that it is transcribed in; 0 until their number is known. */
	progress = { completed: 0, total: 0 };

	constructor(
		readonly note: RecordedNote,
		private readonly onChange: (recording: Recording) => void,
	) {
		super();
	}

	/** Answers whether this moved it on. */
	advance(event: RecordingEvent): boolean {
		const next = nextRecordingPhase(this.phase, event);
		if (next === this.phase) return false;
		this.phase = next;
		if (next === "recording") this.startedAt = Date.now();
		if (next === "givenUp") this.release();
		this.onChange(this);
		return true;
	}
	get isStoppable(): boolean {
		return isStoppable(this.phase);
	}
	onProgress(completed: number, total: number): void {
		this.progress = { completed, total };
		this.onChange(this);
	}
}
