import { useMemo, useState } from "react";
import { bridge } from "#renderer/app/bridge.ts";
import type { NoteItem, TranscriptionItem } from "#types/store.ts";
import type { TranscriptSegment } from "#types/transcript.ts";
import { settle } from "#utils/lib/settle.ts";
import { applyTranscriptEdit } from "#utils/transcript/applyTranscriptEdit.ts";
import { withRecordingIds } from "#utils/transcript/noteTranscript.ts";
import {
	existingSegmentsFromNoteTranscript,
	serializeTranscriptSegments,
} from "#utils/transcript/storedTranscript.ts";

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
		try {
			await inTurn(() => storeEdit(id, base, edited));
		} catch (error) {
			setEdit((shown) => (shown === mine ? undefined : shown));
			throw error;
		}
	};
	return { lines: isOurs ? edit.lines : stored, save };
}

let last: Promise<unknown> = Promise.resolve();
/** Each is made to the lines as the one before has left them. */
function inTurn(write: () => Promise<void>): Promise<void> {
	const done = last.then(write);
	last = done.catch(() => {}); // whoever asked hears of it
	return done;
}

async function storeEdit(noteId: number, base: Lines, edited: Lines): Promise<void> {
	const [note, recordings] = await Promise.all([
		bridge.getNote(noteId),
		bridge.getTranscriptionsForNote(noteId),
	]);
	// Once a line is gone, words alone don't tell any more which recording the others are from.
	const current = withRecordingIds(existingSegmentsFromNoteTranscript(note?.transcript), recordings);
	const transcript = serializeTranscriptSegments(applyTranscriptEdit(base, edited, current));
	const saved = await settle(bridge.updateNote(noteId, { transcript }));
	if (!saved.success) throw new Error(saved.error);
}
