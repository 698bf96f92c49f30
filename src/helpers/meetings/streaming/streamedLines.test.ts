/*
 * Checks StreamedLines against a test store: which speaker names reach later lines, and what
 * `write` answers once the note is gone.
 */
import { expect, test } from "vitest";
import { startRecordings } from "#testing/startRecordings.ts";
import { parseTranscriptSegments } from "#utils/transcript/storedTranscript.ts";
import { lockTranscriptSpeaker } from "#utils/transcript/transcriptSpeakerState.ts";
import { StreamedLines } from "./streamedLines.ts";

test("a name that the user gives a speaker is that of the next lines, too, and one of a single line is not", () => {
	const { store, recordingRows: rows, newNote } = startRecordings();
	const noteId = newNote();
	const lines = new StreamedLines({ rows, databaseManager: store, noteId, before: [], attendee: null });
	const hear = (text: string, timestamp: number) => {
		lines.hear({ type: "final", source: "system", text, timestamp });
		// Written by hand, so that the test needn't wait for the timer.
		lines.write();
	};
	const stored = () => parseTranscriptSegments(store.getNote(noteId)?.transcript);
	const named = () => stored().map(({ text, speakerName = "-" }) => `${speakerName}: ${text}`);
	hear("One", 1000);
	// This name is locked on one stored line and makes no mapping, so "Two" stays without it. The
	// mapping set later reaches "Three" alone, since "Two" was already written by then.
	const own = stored().map((line) => lockTranscriptSpeaker(line, { speakerName: "Ines" }));
	store.replaceNoteTranscriptSegments(noteId, own);
	hear("Two", 2000);
	store.setSpeakerMapping(noteId, "speaker_0", "Ada");
	hear("Three", 3000);
	expect(named()).toEqual(["Ines: One", "-: Two", "Ada: Three"]);
});

test("lines that went with their note are missing there, though nothing was said since", () => {
	const { store, recordingRows: rows, newNote } = startRecordings();
	const noteId = newNote();
	const lines = new StreamedLines({ rows, databaseManager: store, noteId, before: [], attendee: null });
	lines.hear({ type: "final", source: "mic", text: "One", timestamp: 1000 });
	expect(lines.write()).toBe(true);
	store.deleteNote(noteId);
	// Nothing waits to be added or removed, but `lines` still holds one, so `write` asks whether
	// the note is alive.
	expect(lines.write()).toBe(false);
});
