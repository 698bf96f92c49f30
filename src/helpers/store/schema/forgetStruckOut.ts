import type { Database } from "better-sqlite3";
import { joinTexts } from "#utils/speech/joinTexts.ts";
import { findWords } from "#utils/transcript/findWords.ts";
import { normalizeTranscriptText } from "#utils/transcript/noteTranscript.ts";
import { parseTranscriptSegments } from "#utils/transcript/storedTranscript.ts";

/**
 * Lines that were struck out of a note stayed in their recording's own text. It is shortened only where all that the note
 * has left of it stands there, word for word and in order: otherwise nobody knows what was struck out. Nor where the note
 * has kept its lines though the recording was transcribed again.
 */
export function forgetStruckOut(db: Database): void {
	const notes = db.prepare<[], { id: number }>(
		"SELECT id FROM notes WHERE deleted_at IS NULL AND transcript LIKE '[%'",
	);
	const findTranscript = db.prepare<[number], { transcript: string }>(
		"SELECT transcript FROM notes WHERE id = ?",
	);
	const findRecordings = db.prepare<[number], { id: number; text: string }>(
		`SELECT id, text FROM transcriptions t WHERE note_id = ? AND deleted_at IS NULL AND NOT EXISTS (
			SELECT 1 FROM transcription_jobs j WHERE j.transcription_id = t.id AND j.notice <> ''
		)`,
	);
	const shorten = db.prepare("UPDATE transcriptions SET text = :left, raw_text = :left WHERE id = :id");
	for (const note of notes.all()) {
		const lines = parseTranscriptSegments(findTranscript.get(note.id)?.transcript);
		for (const { id, text } of findRecordings.all(note.id)) {
			const own = lines.filter(({ transcriptionId }) => transcriptionId === id).map((line) => line.text);
			const left = findLeft(text, own);
			if (left !== null) shorten.run({ id, left });
		}
	}
}

/** Null: nothing was struck out, as far as anybody can tell. */
function findLeft(text: string, lines: readonly string[]): string | null {
	const said = normalizeTranscriptText(text);
	let place = 0;
	for (const line of lines) {
		const words = normalizeTranscriptText(line);
		const start = findWords(said, words, place);
		if (start < 0) return null;
		place = start + words.length;
	}
	const left = joinTexts(lines);
	const lettersOf = (words: string) => words.replace(/\s/g, "");
	return lines.length > 0 && lettersOf(left) !== lettersOf(said) ? left : null;
}
