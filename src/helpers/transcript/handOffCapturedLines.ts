import type { NoteChanges } from "#helpers/notes/noteChanges.ts";
import type { DatabaseManager } from "#helpers/store/databaseManager.ts";
import { sendEvent } from "#helpers/windows/sendEvent.ts";
import type { ShellPage } from "#types/shell.ts";
import type { StoredSegment } from "#types/transcript.ts";

interface HandOffNeeds {
	databaseManager: Pick<DatabaseManager, "appendDictationSegmentsToNote">;
	noteChanges: Pick<NoteChanges, "changed" | "brew">;
}
interface CapturedLines {
	sessionId: string;
	lines: readonly (StoredSegment & { id?: string })[];
	noteId: number | null;
	/** Whoever shows the recording; it may be gone. */
	page: Pick<ShellPage, "send"> | undefined;
}

/** The end of a recording that was transcribed as it ran. The note has its words before any window hears of them. */
export function handOffCapturedLines(
	{ databaseManager, noteChanges }: HandOffNeeds,
	{ sessionId, lines, noteId, page }: CapturedLines,
): void {
	const segments = lines.map((line, index) => ({ ...line, id: line.id || `segment-${index}` }));
	try {
		if (noteId === null || segments.length === 0) return;
		const { success, note, error } = databaseManager.appendDictationSegmentsToNote(noteId, segments);
		if (!success || !note) throw new Error(error);
		noteChanges.changed(note);
		noteChanges.brew(note);
	} finally {
		sendEvent(page, "meeting-diarization-complete", { sessionId, segments });
	}
}
