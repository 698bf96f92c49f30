/*
 * Hears stored recordings again and writes the new words to the recording's row and to the note
 * that holds them. `enqueue` makes or joins a job, and the queue calls back into
 * `_executeRetranscribeJob`, which gets the words from two separate sides, from one room track in
 * pieces, from the whole sound at once, or from text that a failed job left behind. Except for the
 * sides, whose result goes straight back to the queue, the words then pass through `_store`, which
 * changes row and note in one transaction and afterwards tells the listeners. `updateText` and
 * `takeWords` share those last steps without any recognition. The old row has to be read before it
 * is overwritten, because its text is what finds the old words in the note.
 */
import { statSync } from "node:fs";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import { i18nMain } from "#helpers/app/i18nMain.ts";
import { engineLabels } from "#helpers/meetings/capture/recordingRows.ts";
import { MAX_WHISPER_CHUNK_SECONDS } from "#helpers/meetings/capture/sessionChunks.ts";
import { DEFAULT_CHUNK_SECONDS, gapLine } from "#helpers/meetings/capture/transcribeRecording.ts";
import { transcribeSession } from "#helpers/meetings/capture/transcribeSession.ts";
import type { NoteChanges } from "#helpers/notes/noteChanges.ts";
import type { FFmpegUtils } from "#helpers/speech/ffmpegUtils.ts";
import type { Recognise, SpeechAnswer } from "#helpers/speech/recognise.ts";
import { SpeechFailure } from "#helpers/speech/speechFailure.ts";
import type { SpeechSettings } from "#helpers/speech/speechSettings.ts";
import { chunkChoice, recogniseChunk } from "#helpers/speech/transcribeBatchChunk.ts";
import type { AudioStorageManager } from "#helpers/store/audioStorageManager.ts";
import type { DatabaseManager } from "#helpers/store/databaseManager.ts";
import type { TranscriptReplaced } from "#helpers/store/recordings/recordingMoves.ts";
import type { NoteItem, TranscriptionItem, TranscriptionJob, TranscriptionJobKind } from "#types/store.ts";
import type { RecordingWords, StoredSegment } from "#types/transcript.ts";
import { errorCode, errorMessage } from "#utils/lib/errorMessage.ts";
import type { Log } from "#utils/lib/log.ts";
import { insertByTime, recordedLine, segmentsToTranscript } from "#utils/meetings/recordingSegments.ts";
import {
	NO_SPEECH_CODE,
	NO_SPEECH_MESSAGE,
	normalizeProviderSttResult,
} from "#utils/speech/normalizeSttResult.ts";
import type { SpeechChoice } from "#utils/speech/speechChoice.ts";
import { whoHearsHere } from "#utils/speech/whoHears.ts";
import { beginningOf } from "#utils/transcript/elapsed.ts";
import { addLateWords, resolveNoteTranscriptExtraction } from "#utils/transcript/noteTranscript.ts";
import {
	hasTranscript,
	legacyPlainTextSegments,
	parseTranscriptSegments,
} from "#utils/transcript/storedTranscript.ts";
import { hasMoreWords } from "./hasMoreWords.ts";
import type { RecordingChanges } from "./recordingChanges.ts";
import {
	CANCELLED_MESSAGE,
	EXPLAINED_NOTICE,
	INCOMPLETE_NOTICE,
	type JobQueueNeeds,
	type JobResult,
	type TranscriptionJobOutcome,
	TranscriptionJobQueue,
} from "./transcriptionJobQueue.ts";

/** Windows know it, and say it in the user's language. */
const NO_AUDIO = "Audio file not found";
/** Node reads no larger file at once. */
const MAX_READ_BYTES = 2 ** 31 - 1;
/**
 * Where the samples of a room's track begin. This holds for a plain WAV header without extra
 * chunks.
 */
const WAV_HEADER_BYTES = 44;
const scope = "audio-storage";

/**
 * The whole object is also spread into the queue, hence the parts borrowed from `JobQueueNeeds`.
 */
interface RetranscriptionNeeds extends Pick<JobQueueNeeds, "broadcast"> {
	recordingChanges: Pick<RecordingChanges, "changed">;
	noteChanges: Pick<NoteChanges, "changed" | "brewRewritten">;
	databaseManager: JobQueueNeeds["databaseManager"] &
		Pick<
			DatabaseManager,
			| "getActiveTranscriptionJobForTranscription"
			| "getTranscriptionById"
			| "getKeptSettings"
			| "updateTranscriptionText"
			| "updateTranscriptionStatus"
			| "updateTranscriptionAudio"
			| "replaceRecordingTranscriptInNote"
			| "getTranscriptionsForNote"
			| "getNote"
			| "getRecordingTimes"
			| "markSummarised"
			| "updateNote"
			| "transaction"
		>;
	audioStorageManager: Pick<AudioStorageManager, "getAudioPath" | "getAudioBuffer">;
	ffmpeg: Pick<FFmpegUtils, "toSpeechMp3">;
	recognise: Recognise;
	speechSettings: Pick<SpeechSettings, "getSttNormalizeOptions">;
	log?: Pick<Log, "info" | "warn" | "error">;
}
/**
 * The literal `success: true` lets callers tell this from a `Refusal` by testing that one field.
 */
interface QueuedJob {
	success: true;
	jobId: number;
	job: TranscriptionJob;
	/** It still waits. */
	queued: boolean;
}
/** What a recording's row and note are told of an engine's answer. */
interface Heard extends Pick<SpeechAnswer, "provider" | "model" | "incomplete"> {
	text: string;
	/** Before a loop was cut off. */
	uncutText?: string;
	/** Where it was heard in pieces: what was said when. */
	lines?: readonly StoredSegment[];
}
/**
 * Its result goes to the queue as it stands, without `_store`. If it rejects,
 * `_executeRetranscribeJob` turns the error into a failed result.
 */
type TranscribeSides = (
	job: TranscriptionJob,
	choice: SpeechChoice,
	signal: AbortSignal,
) => Promise<JobResult>;
type Refusal = { success: false; error: string };

/** Recognises stored recordings again, with the engine that the user has chosen now. */
export class Retranscription {
	readonly queue: TranscriptionJobQueue;
	/** Conversations whose two sides are still apart are recognised side by side. Null: there is only the recording's sound. */
	findSides: (transcriptionId: number) => TranscribeSides | null = () => null;
	private readonly log: Pick<Log, "info" | "warn" | "error">;

	constructor(private readonly needs: RetranscriptionNeeds) {
		this.log = needs.log ?? debugLogger;
		// The queue holds the jobs and calls back here to carry one out, so the two are built
		// together.
		this.queue = new TranscriptionJobQueue({
			...needs,
			executeJob: (job, settings, signal) => this._executeRetranscribeJob(job, settings, signal),
		});
	}

	/** Answers at the end of the work. */
	async retry(transcriptionId: number, choice: SpeechChoice) {
		// The kind "retry" is what lets `_knownWords` use text that a failed row still has. It is
		// handed on only when a new job is inserted, not when one is joined.
		const queued = this.enqueue(transcriptionId, choice, "retry");
		if (!queued.success) return queued;
		const { jobId } = queued;
		const { success, transcription, note, notice, error, code } = await this.queue.waitForJob(jobId);
		if (!success) return { success, jobId, error: error || "Retranscribe failed", code, notice };
		// The outcome may come without a row, so the row is read again then.
		const stored = transcription ?? this.needs.databaseManager.getTranscriptionById(transcriptionId);
		return { success, jobId, transcription: stored ?? undefined, note, notice };
	}

	/** One job for each recording: who asks meanwhile joins it. Nothing waits in here, so two requests can't both start one. */
	enqueue(
		transcriptionId: number,
		choice: SpeechChoice,
		kind: TranscriptionJobKind = "retranscribe",
	): QueuedJob | Refusal {
		const { databaseManager, audioStorageManager } = this.needs;
		// Either is enough: one stored sound file, or two sides that are still apart.
		const hasSound = audioStorageManager.getAudioPath(transcriptionId) || this.findSides(transcriptionId);
		if (!hasSound) return { success: false, error: NO_AUDIO };
		let job = this._activeJob(transcriptionId);
		// A job that still waits takes over the newest choice. One that is already running is
		// joined with the choice it began with.
		if (job?.status === "queued") job = this.queue.change(job.id, choice) ?? job;
		if (!job) {
			const noteId = databaseManager.getTranscriptionById(transcriptionId)?.note_id ?? null;
			const inserted = this.queue.enqueue({ transcriptionId, noteId, kind, choice });
			// Read once more after the insert, because `queued` below is taken from its status and
			// the queue may have begun it by then.
			job = databaseManager.getTranscriptionJobById(inserted.id) ?? inserted;
		}
		return { success: true, jobId: job.id, job, queued: job.status === "queued" };
	}

	/**
	 * A row can say "processing" although this queue isn't running it, for instance after the app
	 * was closed in the middle. Joining such a job would mean waiting for an end that never comes,
	 * so it is discarded and null lets `enqueue` insert a new one.
	 */
	private _activeJob(transcriptionId: number): TranscriptionJob | null {
		const { databaseManager } = this.needs;
		const job = databaseManager.getActiveTranscriptionJobForTranscription(transcriptionId);
		const isOrphan = job?.status === "processing" && !this.queue.isRunning(job.id);
		if (!job || !isOrphan) return job;
		this.queue.discardOrphan(job.id);
		return null;
	}

	/**
	 * Tries the ways to get words in a fixed order: separate sides, then a room's track, then the
	 * whole sound, with known words sparing the last two. Whatever is thrown inside the `try`
	 * becomes a failed result with message and code, so the queue needn't catch it.
	 */
	private async _executeRetranscribeJob(
		job: TranscriptionJob,
		stored: SpeechChoice | null,
		signal: AbortSignal,
	): Promise<JobResult> {
		const id = job.transcription_id;
		if (!id) return { success: false, error: "Missing transcription_id" };
		/** Whoever deletes a recording doesn't wait for its words. */
		const isCancelled = () => signal.aborted || !this._find(id);
		if (isCancelled()) return { success: false, error: CANCELLED_MESSAGE };
		// A recording made for this computer never leaves it; for which service another was made, nobody knows any more.
		const here = job.engine === "local" ? whoHearsHere(this.needs.databaseManager.getKeptSettings()) : null;
		// The choice handed over with the job comes first. Without one, a job whose engine is
		// "local" goes on with what the kept settings give now, and any other ends as
		// "Interrupted".
		const choice = stored ?? (here && { hearer: here });
		if (!choice) return { success: false, error: "Interrupted" };
		try {
			const transcribeSides = this.findSides(id);
			// The `await` is needed: without it a rejection would pass by the `catch` below.
			if (transcribeSides) return await transcribeSides(job, choice, signal);
			const room = this._knownWords(job) ? null : this._findRoom(id);
			if (room) return await this._hearRoom(job, room, choice, signal);
			const audio = await this._readSound(id, signal);
			if (!audio) return { success: false, error: NO_AUDIO };
			const answer =
				this._knownWords(job) ??
				(await this.needs.recognise(audio, choice, {
					context: "noteRecording",
					signal,
					onOffline: this.queue.whenOffline(job),
					onProgress: this._follow(job),
				}));
			// Recognition can take long, so it is asked again whether the recording is still
			// wanted before anything is stored.
			if (isCancelled()) return { success: false, error: CANCELLED_MESSAGE };
			const normalized = normalizeProviderSttResult(
				answer,
				this.needs.speechSettings.getSttNormalizeOptions(),
			);
			// The code travels on the error, so that the `catch` can tell silence from other
			// failures.
			if (!normalized.success) throw Object.assign(new Error(normalized.message), { code: normalized.code });
			const known = this._find(id)?.text.trim() ?? "";
			// A cut loop counts against the answer only if it left less than the row has. With 900
			// known characters, a cut answer of 300 must pass `hasMoreWords` to be stored, and a
			// cut one of 950 is stored at once. An incomplete answer must pass it at any length,
			// while a complete, uncut one replaces the old words even if it is shorter.
			const isCutShort = normalized.loopTruncated !== undefined && normalized.text.length < known.length;
			if ((answer.incomplete || isCutShort) && !hasMoreWords(normalized.text, known)) {
				return { success: false, error: i18nMain.t("speech.wordsKept"), notice: EXPLAINED_NOTICE };
			}
			// Later spreads win: the chosen model is just a fallback for an answer that has no
			// such field, and the normalised text takes the place of the raw one.
			return this._store(id, job, { model: choice.hearer.model || undefined, ...answer, ...normalized });
		} catch (error) {
			const [message, code] = [errorMessage(error), errorCode(error)];
			const about = { transcriptionId: id, jobId: job.id, error: message, code };
			this.log.error("Retranscribe job failed", about, scope);
			// Silence gets a translated title in place of the error's own message, but keeps its
			// code for the caller.
			if (code === NO_SPEECH_CODE) {
				const title = i18nMain.t("dictation.noSpeech.title");
				return { success: false, error: title, code, notice: EXPLAINED_NOTICE };
			}
			const notice = error instanceof SpeechFailure ? EXPLAINED_NOTICE : undefined;
			return { success: false, error: message, code, notice };
		}
	}

	/** Of one that is deleted in its middle, nobody hears the rest. */
	private _follow({ id, transcription_id }: TranscriptionJob) {
		// Here `id` is the job's, not the recording's. The row is looked up at each report, so a
		// deletion is noticed with the next one.
		return (done: number, total: number) => {
			if (this._find(transcription_id!)) this.queue.reportProgress(id, done, total);
			else this.queue.cancel(id);
		};
	}

	/** The sound of a conversation that was recorded by microphone alone. */
	private _findRoom(id: number): string | null {
		// Three things must hold: a WAV file, a conversation, and no line of this recording from
		// "system" in the note. `_hearRoom` labels everything "mic", so a recording with other
		// speakers in the note would lose that distinction.
		const { databaseManager: store, audioStorageManager } = this.needs;
		const path = audioStorageManager.getAudioPath(id);
		const note = store.getNote(this._find(id)?.note_id ?? 0);
		const hasOthers = parseTranscriptSegments(note?.transcript).some(
			({ transcriptionId, source }) => transcriptionId === id && source === "system",
		);
		return path?.endsWith(".wav") && this._isConversation(id) && !hasOthers ? path : null;
	}
	/** Only captures of calls and rooms have such a job. */
	private _isConversation(transcriptionId: number): boolean {
		// The mark is the row of the first job: without it, the recording counts as no
		// conversation.
		const jobs = this.needs.databaseManager.listTranscriptionJobs({ transcriptionId });
		return jobs.some(({ kind }) => kind === "initial");
	}
	/** As the first time, so that the note still knows what was said when. */
	private async _hearRoom(
		job: TranscriptionJob,
		path: string,
		{ hearer, language, initialPrompt }: SpeechChoice,
		signal: AbortSignal,
	): Promise<JobResult> {
		// Both assertions hold because the caller has checked id and row, with no `await` in
		// between.
		const id = job.transcription_id!;
		const recording = this._find(id)!;
		const choice = chunkChoice({ hearer, language, initialPrompt });
		const work = { signal, context: "noteRecording", onOffline: this.queue.whenOffline(job) } as const;
		// `bytes` is the size of the whole file, header included, while `start` skips the header.
		const track = { source: "mic", path, start: WAV_HEADER_BYTES, bytes: statSync(path).size } as const;
		const { segments, chunkErrors, lost } = await transcribeSession([track], {
			startedAt: beginningOf(recording),
			chunkSeconds: DEFAULT_CHUNK_SECONDS,
			maxChunkSeconds: hearer.route === "whisper" ? MAX_WHISPER_CHUNK_SECONDS : undefined,
			transcribeChunk: (wav) => recogniseChunk(wav, choice, work, this.needs),
			onProgress: this._follow(job),
			signal,
		});
		// Fetched anew after the long work: the recording may be gone, or its text may have
		// changed, and the comparison below needs the present text.
		const before = this._find(id);
		if (signal.aborted || !before) return { success: false, error: CANCELLED_MESSAGE };
		const [error] = chunkErrors;
		// Nothing was heard at all. If a piece failed, its error is the reason; if none did, it
		// was silence, thrown with the code that the caller's `catch` looks for.
		if (segments.length === 0)
			throw error ? new Error(error) : Object.assign(new Error(NO_SPEECH_MESSAGE), { code: NO_SPEECH_CODE });
		// Some pieces failed, so the old words stay unless the new ones are more. The gap lines
		// are added afterwards, so they don't count as words here.
		if (error && !hasMoreWords(segmentsToTranscript(segments), before.text))
			return { success: false, error: i18nMain.t("speech.wordsKept"), notice: EXPLAINED_NOTICE };
		const gaps = lost.map(({ source, from }) => gapLine({ source, timestamp: from }));
		const heard = insertByTime(segments, gaps);
		const { provider, model } = engineLabels(hearer);
		// The recording's id on each line lets `_findRoom` and `_addWords` recognise the lines in
		// the note later.
		return this._store(id, job, {
			text: segmentsToTranscript(heard),
			lines: heard.map((line) => recordedLine({ ...line, transcriptionId: id })),
			provider,
			model: model ?? undefined,
			incomplete: error === undefined ? undefined : true,
		});
	}

	/**
	 * A file of 2,147,483,647 bytes is still read whole; one byte more, and ffmpeg makes a speech
	 * MP3 of it. A path without a file counts as size 0 and goes on to `getAudioBuffer`, instead
	 * of throwing here.
	 */
	private async _readSound(id: number, signal: AbortSignal): Promise<Uint8Array | null> {
		const { audioStorageManager, ffmpeg } = this.needs;
		const path = audioStorageManager.getAudioPath(id);
		const isHuge = path !== null && (statSync(path, { throwIfNoEntry: false })?.size ?? 0) > MAX_READ_BYTES;
		return isHuge ? ffmpeg.toSpeechMp3(path, signal) : audioStorageManager.getAudioBuffer(id);
	}

	/** Only what a model should have made of them failed, or was stopped. */
	private _knownWords({ kind, transcription_id: id }: TranscriptionJob): SpeechAnswer | null {
		// Three conditions together: the job is a retry, the row is marked as failed, and it has
		// raw text. The text then goes through the same normalising as an engine's answer, without
		// the sound being read.
		const { status, raw_text: text } = (id && this._find(id)) || {};
		return kind === "retry" && status === "failed" && text ? { success: true, text } : null;
	}

	/**
	 * A row marked as deleted counts as absent, which is how running jobs notice a deletion.
	 */
	private _find(id: number): TranscriptionItem | null {
		const recording = this.needs.databaseManager.getTranscriptionById(id);
		return recording?.deleted_at ? null : recording;
	}
	/**
	 * `before` is read ahead of the transaction because the later steps need the old text and the
	 * old status: `isUploaded` asks whether it was "failed", and the first update inside
	 * overwrites that.
	 */
	private _store(id: number, job: TranscriptionJob, heard: Heard): JobResult {
		const { databaseManager: store } = this.needs;
		const before = this._find(id);
		if (!before) throw new Error("Recording not found");
		const { text, uncutText = text, provider = "local", model = null, lines } = heard;
		// Status, audio details and words change together or not at all. If the row has no note,
		// the one that the job was made for is used.
		const replaced = store.transaction(() => {
			store.updateTranscriptionStatus(id, "completed");
			const audioDurationMs = before.audio_duration_ms;
			const hasAudio = this.needs.audioStorageManager.getAudioPath(id) !== null; // all sound may have been deleted since
			store.updateTranscriptionAudio(id, { hasAudio, audioDurationMs, provider, model });
			return this._replaceWords(before, text, uncutText, before.note_id ?? job.note_id, lines);
		});
		// Read again to pass on the new text, and after the transaction, so that nobody hears of a
		// change that was rolled back.
		const transcription = store.getTranscriptionById(id) ?? before;
		this.needs.recordingChanges.changed(transcription);
		const { note, notice } = this._followNote(replaced, id);
		// Missing pieces matter more than a note left as it was, so that notice wins.
		return { success: true, transcription, note, notice: heard.incomplete ? INCOMPLETE_NOTICE : notice };
	}

	/** Words that somebody has tidied up. */
	updateText(id: number, text: string, rawText: string): TranscriptionItem | null {
		// The status and the audio details stay as they are; just the words on the row and in the
		// note are replaced.
		const { databaseManager: store } = this.needs;
		const before = this._find(id);
		if (!before) return null;
		const replaced = store.transaction(() => this._replaceWords(before, text, rawText, before.note_id));
		this._followNote(replaced, id);
		return store.getTranscriptionById(id);
	}

	/**
	 * In place of the lines that the note has kept, for whoever would rather have these than the speakers there. Answers
	 * with those, which take the place of these when they are handed in as `former`.
	 */
	takeWords(id: number, former?: RecordingWords): RecordingWords | null {
		const { databaseManager: store } = this.needs;
		const { note_id: noteId = null, text = "" } = this._find(id) ?? {};
		const note = noteId === null ? null : store.getNote(noteId);
		if (!note || note.deleted_at || !text.trim()) return null;
		// Read before the mark is changed below, since it is handed back with the old lines and
		// lets a later call restore both.
		const isSummarised = this._isSummarised(note.id, id);
		const recordings = store.getTranscriptionsForNote(note.id);
		// Takes this recording's lines out of the transcript and keeps them in `moved`. On "skip"
		// the transcript stays whole and nothing was moved.
		const others = resolveNoteTranscriptExtraction(note.transcript, text, id, recordings);
		const { transcript, moved } = "skip" in others ? { ...note, moved: [] } : others;
		const replaced = store.transaction(() => {
			// The note's words change, so the mark is cleared, or set to what it was when the
			// `former` lines come back.
			store.markSummarised([id], former?.isSummarised ?? false);
			if (former)
				return store.updateNote(note.id, {
					transcript: addLateWords(transcript, former.lines, recordings, id),
				});
			// Must be asked of the lines taken out, as the shortened transcript no longer shows
			// them. `_addWords` gets that shortened transcript too, because it adds nothing where
			// lines of the recording are still present.
			const hasOthers = moved.some(({ source }) => source === "system");
			return this._addWords(id, { ...note, transcript }, text, { hasOthers });
		});
		// The first call returns, say, one "mic" and one "system" line; handing these in as
		// `former` puts them back and returns the plain words. Null means that the note wasn't
		// rewritten.
		return this._followNote(replaced, id).note ? { lines: moved, isSummarised } : null;
	}

	/** On the row and in its note together: the note's are found by what the row said before. */
	private _replaceWords(
		before: TranscriptionItem,
		text: string,
		rawText: string,
		noteId: number | null,
		lines?: readonly StoredSegment[],
	): TranscriptReplaced | null {
		const { databaseManager: store } = this.needs;
		// Read before the text is updated, so that the mark can be set to the same value if the
		// note turns out to be left alone.
		const isRead = this._isSummarised(noteId ?? 0, before.id);
		store.updateTranscriptionText(before.id, text, rawText);
		const replaced = this._replaceInNote(before, text, noteId, lines);
		// Summaries read what the note says, and that is no news.
		if (replaced && "skippedNoteTranscript" in replaced) store.markSummarised([before.id], isRead);
		return replaced;
	}
	private _isSummarised(noteId: number, recordingId: number): boolean {
		const recordings = this.needs.databaseManager.getRecordingTimes(noteId);
		return recordings.some(({ id, is_summarised }) => id === recordingId && is_summarised === 1);
	}
	private _replaceInNote(
		before: TranscriptionItem,
		text: string,
		noteId: number | null,
		lines?: readonly StoredSegment[],
	): TranscriptReplaced | null {
		// Decides where the words belong: in the text of an uploaded file's note, in place of the
		// old transcript lines, or as new lines. Without a note, or with a deleted one, null
		// leaves the change to the row alone.
		const { databaseManager: store } = this.needs;
		const note = noteId === null ? null : store.getNote(noteId);
		if (!note || note.deleted_at) return null;
		if (isUploaded(before, note)) {
			// The function as second argument keeps the words literal: as a plain string, a "$&"
			// in them would be replaced by the matched text. Only the first occurrence changes.
			// Without old words the note's text is blank, so the new words become all of it.
			const content = before.text.trim() ? note.content.replace(before.text.trim(), () => text) : text;
			return store.updateNote(note.id, { content });
		}
		if (before.text.trim()) {
			// Of a file whose words were edited in the note's text: there they stay.
			if (note.note_type === "upload" && !hasTranscript(note.transcript))
				return { success: true, skippedNoteTranscript: true, reason: "no_matching_segments" };
			return store.replaceRecordingTranscriptInNote(note.id, before.text, text, before.id, lines);
		}
		return this._addWords(before.id, note, text, { lines });
	}
	/** The note lacks them: the first transcription had failed, or they were struck out. */
	private _addWords(
		id: number,
		note: NoteItem,
		text: string,
		{ hasOthers = false, lines }: { hasOthers?: boolean; lines?: readonly StoredSegment[] },
	): TranscriptReplaced | null {
		const { databaseManager: store } = this.needs;
		// Lines of this recording that are already there stay as they are, so its words don't
		// appear twice.
		const isThere = parseTranscriptSegments(note.transcript).some((line) => line.transcriptionId === id);
		if (isThere) return null;
		const isConversation = hasOthers || this._isConversation(id);
		const block = isConversation // who speaks there, nobody knows
			? [{ text, source: "mic" as const, transcriptionId: id }]
			: legacyPlainTextSegments(text);
		// Timed lines are preferred; the single block is for answers that don't say what was said
		// when.
		const words = lines ?? block;
		const recordings = store.getTranscriptionsForNote(note.id);
		return store.updateNote(note.id, { transcript: addLateWords(note.transcript, words, recordings, id) });
	}

	/**
	 * Called after the transaction. Null gives neither note nor notice, a skipped note gives its
	 * reason as the notice, and a rewritten note is announced and returned.
	 */
	private _followNote(
		replaced: TranscriptReplaced | null,
		transcriptionId: number,
	): Pick<TranscriptionJobOutcome, "note" | "notice"> {
		if (!replaced) return {};
		if ("skippedNoteTranscript" in replaced) {
			const notice = replaced.reason;
			this.log.info("Retranscribe left note transcript unchanged", { transcriptionId, notice }, scope);
			return { notice };
		}
		const { note } = replaced;
		if (!replaced.success || !note) return {};
		this.needs.noteChanges.changed(note);
		this.needs.noteChanges.brewRewritten(note);
		return { note };
	}
}

/** The words of an uploaded file are its note's text, no transcript. */
const isUploaded = (
	{ text, status }: TranscriptionItem,
	{ note_type, content, transcript }: NoteItem,
): boolean =>
	note_type === "upload" &&
	(text.trim() ? content.includes(text.trim()) : status === "failed" && !content.trim() && !transcript);
