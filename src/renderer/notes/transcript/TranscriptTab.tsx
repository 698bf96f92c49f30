import { NoteTranscript } from "#renderer/notes/NoteTranscript.tsx";
import type { NoteItem } from "#types/store.ts";
import { existingSegmentsFromNoteTranscript } from "#utils/transcript/storedTranscript.ts";

export interface TranscriptTabProps {
	note: Pick<NoteItem, "id" | "transcript">;
}
/** Everything that was said into a note. It scrolls by itself, so that it needs a height: a growing part of a column. */
export function TranscriptTab({ note }: TranscriptTabProps) {
	return <NoteTranscript segments={existingSegmentsFromNoteTranscript(note.transcript)} />;
}
