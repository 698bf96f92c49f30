import { useMemo, useState } from "react";
import { bridge } from "#renderer/app/bridge.ts";
import type { NoteItem, TranscriptionItem } from "#types/store.ts";
import type { TranscriptSegment } from "#types/transcript.ts";
import { settle } from "#utils/lib/settle.ts";
import { withRecordingIds } from "#utils/transcript/noteTranscript.ts";
import { existingSegmentsFromNoteTranscript } from "#utils/transcript/storedTranscript.ts";

type Lines = readonly TranscriptSegment[];
export type NoteLines = ReturnType<typeof useNoteLines>;
const none: readonly TranscriptionItem[] = [];

/**
 * What was said into a note, line by line, as the store has it; an edit of the user's shows at once and until then. `save`
 * fails with the store's error, and the lines are what they were.
 */
export function useNoteLines(
	{ id, transcript }: Pick<NoteItem, "id" | "transcript">,
	recordings: readonly TranscriptionItem[] = none,
) {
	const stored = useMemo(
		() => withRecordingIds(existingSegmentsFromNoteTranscript(transcript), recordings),
		[transcript, recordings],
	);
	const [edit, setEdit] = useState<{ id: number; transcript: string | null; lines: Lines }>();
	const isOurs = edit?.id === id && edit.transcript === transcript;
	const save = async (edited: Lines, base: Lines) => {
		const mine = { id, transcript, lines: edited };
		setEdit(mine);
		const saved = await settle(bridge.editNoteTranscript(id, base, edited));
		if (saved.success) return;
		setEdit((shown) => (shown === mine ? undefined : shown));
		throw new Error(saved.error);
	};
	return { lines: isOurs ? edit.lines : stored, save };
}
