import { i18nMain } from "#helpers/app/i18nMain.ts";
import { tieToEvent } from "#helpers/meetings/detection/meetingNotes.ts";
import type { NoteChanges } from "#helpers/notes/noteChanges.ts";
import type { AudioStorageManager } from "#helpers/store/audioStorageManager.ts";
import type { DatabaseManager } from "#helpers/store/databaseManager.ts";
import type { RecordingChanges } from "#helpers/transcript/recordingChanges.ts";
import type { BatchSegment } from "#types/meetings.ts";
import type { NoteItem, TranscriptionItem } from "#types/store.ts";
import type { StoredSegment, TranscriptSegment } from "#types/transcript.ts";
import { BYTES_PER_SECOND } from "#utils/meetings/missingSilence.ts";
import { insertByTime, recordedLine, segmentsToTranscript } from "#utils/meetings/recordingSegments.ts";
import type { SpeechHearer } from "#utils/speech/whoHears.ts";
import { linesByKey } from "#utils/transcript/mergeTranscriptSegments.ts";
import {
	existingSegmentsFromNoteTranscript,
	serializeTranscriptSegments,
} from "#utils/transcript/storedTranscript.ts";
import { speakerStateOf } from "#utils/transcript/transcriptSpeakerState.ts";
import type { SessionRecord } from "./sessionFiles.ts";
import { storeMix } from "./storeMix.ts";
import type { RecordedTrack, SessionTranscript } from "./transcribeSession.ts";

export interface RowsNeeds {
	databaseManager: Pick<
		DatabaseManager,
		| "saveTranscription"
		| "getTranscriptionById"
		| "getTranscriptionsForNote"
		| "finalizeTranscription"
		| "updateTranscriptionAudio"
		| "linkTranscriptionToNote"
		| "getNote"
		| "saveNote"
		| "updateNote"
		| "transaction"
		| "getCalendarEventById"
	>;
	audioStorageManager: Pick<AudioStorageManager, "writeAudio">;
	recordingChanges: Pick<RecordingChanges, "added" | "changed" | "deleteTranscription">;
	noteChanges: Pick<NoteChanges, "added" | "changed">;
	/** Names the other voice of a conversation of two. */
	labelOneOnOne(note: NoteItem): void;
}

/** Who recognised, as rows say it. */
export function engineLabels({ route, provider, model }: SpeechHearer): {
	provider: string;
	model: string | null;
} {
	if (route === "account") return { provider, model: "cloud" };
	const engines = { whisper: "whisper", parakeet: "nvidia", ownKey: provider };
	return { provider: engines[route], model: model || null };
}

/** By the clock, in milliseconds. */
interface Span {
	from: number;
	to: number;
}
const isWithin =
	({ from, to }: Span) =>
	({ transcriptionId, timestamp = 0 }: TranscriptSegment) =>
		transcriptionId === undefined && timestamp >= from && timestamp <= to;

/** Whoever was speaking on that side, if somebody has said who that is. */
function findNamed(lines: readonly TranscriptSegment[], { source, timestamp = 0 }: TranscriptSegment) {
	const line = lines.findLast((own) => own.source === source && (own.timestamp ?? 0) <= timestamp);
	return line?.speakerName ? line : undefined;
}

/** What the store learns of a conversation: its row, its mixed sound, and its lines in the note. */
export class RecordingRows {
	constructor(private readonly needs: RowsNeeds) {}

	/** Before any engine is asked. */
	create(noteId: number | null, timestamp: string): TranscriptionItem {
		const { databaseManager: store, recordingChanges } = this.needs;
		const { transcription } = store.saveTranscription("", null, { status: "processing", noteId, timestamp });
		recordingChanges.added(transcription);
		return transcription;
	}

	/** A recording whose sound can't be stored has its words all the same. */
	async storeSound(id: number, tracks: readonly RecordedTrack[], hearer: SpeechHearer): Promise<void> {
		const { databaseManager: store, audioStorageManager } = this.needs;
		const time = store.getTranscriptionById(id)?.timestamp;
		const write = (path: string) => storeMix(tracks, path);
		const hasAudio =
			tracks.length > 0 && (await audioStorageManager.writeAudio(id, time, "wav", write)).success;
		const bytes = Math.max(0, ...tracks.map((track) => track.bytes));
		const audioDurationMs = Math.round((bytes / BYTES_PER_SECOND) * 1000) || null;
		store.updateTranscriptionAudio(id, { hasAudio, audioDurationMs, ...engineLabels(hearer) });
		this._tell(id);
	}

	find(id: number): TranscriptionItem | null {
		const row = this.needs.databaseManager.getTranscriptionById(id);
		return row?.deleted_at ? null : row;
	}
	/** Also while it is only out of sight with its note, which may come back. */
	has(id: number): boolean {
		return this.needs.databaseManager.getTranscriptionById(id) !== null;
	}

	finish(id: number, { segments, chunkErrors }: SessionTranscript, hearer?: SpeechHearer): void {
		const { databaseManager: store } = this.needs;
		const text = segmentsToTranscript(segments);
		if (text) store.finalizeTranscription(id, { text });
		else this.fail(id, chunkErrors[0] ?? i18nMain.t("dictation.noSpeech.title"));
		const row = store.getTranscriptionById(id);
		if (row && text && hearer) {
			const { has_audio: hasAudio, audio_duration_ms: audioDurationMs } = row;
			store.updateTranscriptionAudio(id, { hasAudio, audioDurationMs, ...engineLabels(hearer) });
		}
		this._tell(id);
	}
	/** Words of an earlier attempt stay. */
	fail(id: number, errorMessage: string): void {
		if (this.find(id)?.text) return;
		this.needs.databaseManager.finalizeTranscription(id, { status: "failed", errorMessage });
		this._tell(id);
	}
	delete(id: number): void {
		this.needs.recordingChanges.deleteTranscription(id);
	}

	/** The transcript as it is now, whatever was written there meanwhile. Null: the note is gone. */
	changeTranscript(
		noteId: number,
		change: (lines: readonly TranscriptSegment[]) => readonly StoredSegment[],
	): NoteItem | null {
		const { databaseManager: store, noteChanges } = this.needs;
		const updated = store.transaction(() => {
			const note = store.getNote(noteId);
			if (!note || note.deleted_at) return null;
			const lines = change(existingSegmentsFromNoteTranscript(note.transcript));
			return store.updateNote(noteId, { transcript: serializeTranscriptSegments(lines) }).note;
		});
		if (updated) noteChanges.changed(updated);
		return updated ?? null;
	}

	/** Lines that were heard while a recording ran have no id of it, only their time. */
	findStreamed(noteId: number, span: Span, transcriptionId?: number): TranscriptSegment[] {
		const isStreamed = isWithin(span);
		const note = this.needs.databaseManager.getNote(noteId);
		return existingSegmentsFromNoteTranscript(note?.transcript).filter(
			(line) => isStreamed(line) || (line.transcriptionId ?? 0) === transcriptionId,
		);
	}

	/** Lines that are there of the same recording give way, and hand on who speaks; with `streamed`, also those of that time. */
	addToNote(
		noteId: number,
		segments: readonly BatchSegment[],
		transcriptionId?: number,
		streamed?: Span,
	): NoteItem | null {
		const isStreamed = streamed ? isWithin(streamed) : () => false;
		const isOwn = (line: TranscriptSegment) =>
			isStreamed(line) || (transcriptionId !== undefined && line.transcriptionId === transcriptionId);
		const later = this._saidAfter(noteId, transcriptionId);
		const isLater = ({ timestamp, text }: TranscriptSegment) =>
			timestamp === undefined && later.some((words) => words.includes(text));
		const updated = this.changeTranscript(noteId, (lines) => {
			const own = lines.filter(isOwn);
			const findBefore = linesByKey(own);
			const heard = segments.map((segment) => {
				const line = { id: "", ...recordedLine({ ...segment, transcriptionId }) };
				const before = findBefore(line) ?? (streamed && findNamed(own, line));
				return before ? { ...line, ...speakerStateOf(before) } : line;
			});
			const others = lines.filter((line) => !isOwn(line));
			const end = others.findLastIndex((line) => !isLater(line)) + 1;
			return [...insertByTime(others.slice(0, end), heard), ...others.slice(end)];
		});
		if (updated) this.needs.labelOneOnOne(updated);
		return updated;
	}

	/** Dictated lines have no time: their recordings know it. */
	private _saidAfter(noteId: number, transcriptionId?: number): string[] {
		const rows = this.needs.databaseManager.getTranscriptionsForNote(noteId); // newest first
		const place = rows.findIndex(({ id }) => id === transcriptionId);
		return place < 0 ? [] : rows.slice(0, place).map(({ text }) => text);
	}

	/** For a conversation whose note was deleted meanwhile. */
	replaceNote(
		{ noteId, noteTitle = "" }: Pick<SessionRecord, "noteId" | "noteTitle">,
		transcriptionId?: number,
	): number {
		const { databaseManager: store, noteChanges } = this.needs;
		const { title, note_type, calendar_event_id: eventId } = (noteId !== null && store.getNote(noteId)) || {};
		const { note: made } = store.saveNote(title || noteTitle, "", note_type); // it keeps no words that nobody can bring back
		const note = eventId ? tieToEvent(made, eventId, store) : made;
		noteChanges.added(note);
		if (transcriptionId !== undefined) store.linkTranscriptionToNote(transcriptionId, note.id);
		return note.id;
	}

	private _tell(id: number): void {
		const row = this.find(id);
		if (row) this.needs.recordingChanges.changed(row);
	}
}
