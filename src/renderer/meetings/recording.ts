import { logger } from "#renderer/app/logger.ts";
import { Holder } from "#renderer/dictation/capture/holder.ts";
import type { RecordingKind } from "#types/meetings.ts";
import { Disposables } from "#utils/lib/disposables.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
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
	/** It was deleted meanwhile. */
	isNoteGone = false;
	private readonly followers = new Disposables();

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
		if (next === "givenUp" || next === "done")
			inBackground(logger, "Ending a recording", this.followers.dispose());
		this.onChange(this);
		return true;
	}
	/** What goes on until its last words are there. */
	holdForWords(release: () => void): void {
		this.followers.add(release);
	}
	get isStoppable(): boolean {
		return isStoppable(this.phase);
	}
	/** Who deletes a note may bring it back. */
	followNote(isGone: boolean): void {
		this.isNoteGone = isGone;
		this.onChange(this);
	}
	onProgress(completed: number, total: number): void {
		this.progress = { completed, total };
		this.onChange(this);
	}
}
