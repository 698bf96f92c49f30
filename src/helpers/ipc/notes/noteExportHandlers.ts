/*
 * Writes a note or its transcript to a file that the user picks in a save dialog. Both exports
 * settle the format first and then share one path: load the note, make the text, ask for the
 * place, write. They differ in the function that makes the text and in the ending of the suggested
 * name. A step that yields nothing ends the export before any file is touched.
 */
import { statSync } from "node:fs";
import type { notes } from "#bridge/contract/notes.ts";
import type { HandlersOf } from "#bridge/define.ts";
import { replaceFile } from "#helpers/app/configuration/replaceFile.ts";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import { i18nMain } from "#helpers/app/i18nMain.ts";
import type { DatabaseManager } from "#helpers/store/databaseManager.ts";
import { speakerLabels } from "#helpers/store/speakerLabels.ts";
import type { Outcome } from "#types/result.ts";
import type { ShellDialogs } from "#types/shell.ts";
import type { NoteItem } from "#types/store.ts";
import { wholeNoteText } from "#utils/brews/wholeNoteText.ts";
import { attempt } from "#utils/lib/attempt.ts";
import { fileTitle } from "#utils/notes/fileTitle.ts";
import { plainNoteText } from "#utils/notes/plainNoteText.ts";
import { existingSegmentsFromNoteTranscript } from "#utils/transcript/storedTranscript.ts";
import { formatJson, formatMd, formatSrt, formatTxt } from "#utils/transcript/transcriptFormatter.ts";

/**
 * The keys serve as format names and as file extensions, the values as labels in the save dialog.
 */
const NAMES = { md: "Markdown", txt: "Text", srt: "SubRip Subtitles", json: "JSON" };
type Format = keyof typeof NAMES;

export interface NoteExportNeeds {
	databaseManager: Pick<
		DatabaseManager,
		"getNote" | "getShownBrews" | "getSpeakerMappings" | "getRecordingTimes"
	>;
	dialogs: Pick<ShellDialogs, "save">;
}

/** Notes and transcripts as files, where the user wants them. */
export const noteExportHandlers = ({ databaseManager, dialogs }: NoteExportNeeds) => {
	/** The text is made first: the file holds the note as it was when the user asked. */
	const save = (
		failure: string,
		noteId: number,
		format: Format,
		textOf: (note: NoteItem) => string | null,
		ending = "",
	): Promise<Outcome> =>
		attempt(debugLogger, { failure, scope: "notes" }, async () => {
			const note = databaseManager.getNote(noteId);
			if (!note) return { success: false, error: "Note not found" };
			const text = textOf(note);
			// Text of nothing but white space counts as empty too, and the user isn't asked for a
			// place in vain.
			if (!text?.trim()) return { success: false, error: i18nMain.t("notes.editor.nothingToExport") };
			// For a transcript as srt the suggested name is the file title followed by
			// "-transcript.srt"; for a note the ending is empty.
			const path = await dialogs.save({
				defaultName: `${fileTitle(note.title)}${ending}.${format}`,
				filters: [{ name: NAMES[format], extensions: [format] }], // not every dialog tells which of several was chosen
			});
			// A dialog left without a choice gives a failure without an error text, unlike the two
			// cases above.
			if (!path) return { success: false };
			// Whoever may read the file that it replaces may read this one.
			replaceFile(path, text, { mode: statSync(path, { throwIfNoEntry: false })?.mode ?? 0o666 });
			return { success: true };
		});

	const transcriptText = (note: NoteItem, format: Format): string | null => {
		// No segments means null, which save answers with "nothing to export".
		const segments = existingSegmentsFromNoteTranscript(note.transcript);
		if (segments.length === 0) return null;
		const labels = speakerLabels(databaseManager, note.id);
		// Subtitles are made from segments and labels alone, so this format is dealt with before
		// the others, whose writers also take the note.
		if (format === "srt") return formatSrt(segments, labels);
		const write = { txt: formatTxt, md: formatMd, json: formatJson }[format];
		return write(note, segments, labels);
	};

	return {
		exportNote: (noteId, wanted) => {
			// Whatever isn't "txt" becomes Markdown.
			const format = wanted === "txt" ? "txt" : "md";
			return save("Error exporting note", noteId, format, (note) => {
				// The brews shown with the note are fetched here, at export time, and plain text
				// is derived from the same Markdown, so both formats have the same content.
				const text = wholeNoteText(note, databaseManager.getShownBrews(note));
				return format === "txt" ? plainNoteText(text) : text;
			});
		},
		exportTranscript: (noteId, wanted) => {
			const format = wanted in NAMES ? wanted : "json";
			const textOf = (note: NoteItem) => transcriptText(note, format);
			return save("Error exporting transcript", noteId, format, textOf, "-transcript");
		},
	} satisfies Partial<HandlersOf<typeof notes>>;
};
