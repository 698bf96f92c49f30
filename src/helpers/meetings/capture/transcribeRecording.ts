import { statSync } from "node:fs";
import { rm } from "node:fs/promises";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import { i18nMain } from "#helpers/app/i18nMain.ts";
import type { NoteChanges } from "#helpers/notes/noteChanges.ts";
import {
	type ChunkAnswer,
	type ChunkNeeds,
	chunkChoice,
	recogniseChunk,
	transcribeBatchChunk,
} from "#helpers/speech/transcribeBatchChunk.ts";
import type { DatabaseManager } from "#helpers/store/databaseManager.ts";
import { hasMoreWords } from "#helpers/transcript/hasMoreWords.ts";
import {
	CANCELLED_MESSAGE,
	EXPLAINED_NOTICE,
	INCOMPLETE_NOTICE,
	type JobResult,
	type TranscriptionJobQueue,
} from "#helpers/transcript/transcriptionJobQueue.ts";
import type { BatchSegment, BatchTranscriptionOptions } from "#types/meetings.ts";
import type { NoteItem, TranscriptionJob } from "#types/store.ts";
import type { CaptureSource } from "#types/transcript.ts";
import { attempt } from "#utils/lib/attempt.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import type { Log } from "#utils/lib/log.ts";
import { settle } from "#utils/lib/settle.ts";
import { NOT_STORED_CODE } from "#utils/meetings/captureErrors.ts";
import { BYTES_PER_SECOND } from "#utils/meetings/missingSilence.ts";
import { insertByTime, segmentsToTranscript, withoutEchoedLines } from "#utils/meetings/recordingSegments.ts";
import { NO_SPEECH_CODE, NO_SPEECH_MESSAGE } from "#utils/speech/normalizeSttResult.ts";
import type { SpeechChoice } from "#utils/speech/speechChoice.ts";
import type { SpeechContext } from "#utils/speech/whisperVad.ts";
import type { SpeechHearer } from "#utils/speech/whoHears.ts";
import { formatStoreTime } from "#utils/store/formatStoreTime.ts";
import { captureChoice } from "#utils/transcript/captureChoice.ts";
import { HeardPieces } from "./heardPieces.ts";
import type { RecordingRows } from "./recordingRows.ts";
import { MAX_WHISPER_CHUNK_SECONDS } from "./sessionChunks.ts";
import {
	cleanedPath,
	heardPath,
	type MissingWords,
	type SessionFiles,
	type StoredSession,
	trackPath,
} from "./sessionFiles.ts";
import {
	type RecordedTrack,
	type SessionTranscript,
	type SessionWork,
	transcribeSession,
} from "./transcribeSession.ts";
import type { WithoutEcho } from "./withoutEcho.ts";

export const DEFAULT_CHUNK_SECONDS = 90;
/** A disk is full for a while. */
const AGAIN_MS = 10_000;
const scope = "batch-recording";

interface TranscriptionNeeds extends ChunkNeeds {
	files: SessionFiles;
	rows: RecordingRows;
	databaseManager: Pick<DatabaseManager, "getKeptSettings">;
	noteChanges: Pick<NoteChanges, "brewRewritten">;
	queue: Pick<
		TranscriptionJobQueue,
		"_beginCaptureTranscriptionJob" | "_endCaptureTranscriptionJob" | "reportProgress" | "whenOffline"
	>;
	/** Takes what loudspeakers played out of the microphone's side. */
	withoutEcho: WithoutEcho;
	againMs?: number;
	log?: Log;
}
type Hearing = Pick<SessionWork, "onProgress" | "signal"> & {
	streamed?: StreamedTranscript;
	/** For whom the pieces are made. */
	choice: SpeechChoice;
	/** Goes on where it was interrupted. */
	job: number | null;
	ask(wav: Uint8Array, context: SpeechContext): Promise<ChunkAnswer>;
};
/** What was heard of a recording while it ran. */
export interface StreamedTranscript {
	segments: BatchSegment[];
	missing: MissingWords[];
	/** The note has the lines. */
	isStored: boolean;
}
interface TranscribeOptions {
	chunkSeconds?: number;
	signal?: AbortSignal;
	/** Only if its note couldn't take it. */
	streamed?: StreamedTranscript;
	/** Somebody brings the words elsewhere if their note is gone. Otherwise they get a new one. */
	isOffered?: boolean;
}
export interface TranscribedRecording extends SessionTranscript {
	transcriptionId: number | null;
	/** The one that has the lines. */
	noteId: number | null;
}

/** From the two tracks of a recording to its row and to the lines in its note: at its end, and when it is tried again. */
export class RecordingTranscription {
	private readonly log: Log;
	/** Folders that are being read. */
	private readonly busy = new Set<string>();
	/** Of them, those whose sound goes with their words. */
	private readonly cleared = new Set<string>();
	private isEnding = false;

	constructor(private readonly needs: TranscriptionNeeds) {
		this.log = needs.log ?? debugLogger;
	}

	/** The recording has ended a moment ago. The note has its lines before this answers. */
	async transcribe(
		session: StoredSession,
		options: BatchTranscriptionOptions,
		{
			chunkSeconds,
			onProgress,
			signal,
			streamed,
			isOffered = false,
		}: Pick<SessionWork, "onProgress"> & TranscribeOptions = {},
	): Promise<TranscribedRecording> {
		const { rows, queue, files } = this.needs;
		const choice = captureChoice(options);
		Object.assign(session, { transcriptionOptions: options, chunkSeconds });
		if (!this._isKept(session)) attempt(this.log, "Failed to note an engine", () => files.write(session));
		else if (session.noteId !== null) await this.register(session);
		const { transcriptionId: id } = session;
		const job =
			id === undefined
				? null
				: queue._beginCaptureTranscriptionJob({ transcriptionId: id, noteId: session.noteId }, choice);
		const onFailure = async (error: unknown) => {
			const message = errorMessage(error);
			this.log.error("Batch recording transcription failed", { error: message }, scope);
			if (id !== undefined)
				attempt(this.log, "Failed to mark a recording as failed", () => rows.fail(id, message));
			queue._endCaptureTranscriptionJob(job, false, message);
			// Who keeps no recordings keeps none that was stopped either.
			if (signal?.aborted && !this._isKept(session)) await this._remove(session);
			throw error;
		};
		const heard = await this._hear(session, {
			choice,
			job,
			signal,
			streamed,
			ask: (wav, context) =>
				transcribeBatchChunk(wav, options, { context, signal, isDictation: isOffered }, this.needs),
			onProgress: (completed, total) => {
				if (job !== null) queue.reportProgress(job, completed, total);
				onProgress?.(completed, total);
			},
		}).catch(onFailure);
		const store = async () => {
			// So that it can be tried again. There may have been no room for it before.
			if (this._isKept(session) || heard.chunkErrors.length > 0) await this._createRow(session);
			const note = await this._settle(session, heard, { isOffered });
			queue._endCaptureTranscriptionJob(job, true);
			return note;
		};
		try {
			const note = await store();
			return { ...heard, transcriptionId: session.transcriptionId ?? null, noteId: note?.id ?? null };
		} catch (error) {
			this.log.error("The words of a recording can't be stored yet", { error: errorMessage(error) }, scope);
			inBackground(this.log, "Storing a recording's words later", this._storeLater(session, store));
			throw Object.assign(new Error(errorMessage(error)), { code: NOT_STORED_CODE });
		}
	}
	private async _storeLater({ folder }: StoredSession, store: () => Promise<unknown>): Promise<void> {
		this.busy.add(folder);
		for (let isStored = false; !isStored && !this.isEnding; ) {
			await new Promise((resolve) => setTimeout(resolve, this.needs.againMs ?? AGAIN_MS).unref());
			isStored = await store().then(
				() => true,
				() => false,
			);
		}
		this.busy.delete(folder);
	}

	/** A job of the queue: after a crash, or because the user asks again. */
	async again(
		session: StoredSession,
		job: TranscriptionJob,
		made: SpeechChoice,
		signal: AbortSignal,
	): Promise<JobResult> {
		const id = job.transcription_id!;
		const { rows, queue, noteChanges } = this.needs;
		const { initialPrompt } = session.transcriptionOptions;
		const { hearer, language } = made;
		const choice = chunkChoice({ hearer, language, initialPrompt });
		const work = { signal, onOffline: queue.whenOffline(job) };
		session.noteId = rows.find(id)?.note_id ?? session.noteId; // it may have been moved since
		try {
			const heard = await this._hear(session, {
				choice: made,
				job: job.id,
				signal,
				ask: (wav, context) => recogniseChunk(wav, choice, { ...work, context }, this.needs),
				onProgress: (completed, total) => queue.reportProgress(job.id, completed, total),
			});
			const before = rows.find(id) ?? undefined;
			const [error] = heard.chunkErrors;
			if (heard.segments.length === 0)
				throw error
					? new Error(error)
					: Object.assign(new Error(NO_SPEECH_MESSAGE), { code: NO_SPEECH_CODE });
			if (error && !hasMoreWords(segmentsToTranscript(heard.segments), before?.text ?? ""))
				return { success: false, error: i18nMain.t("speech.wordsKept"), notice: EXPLAINED_NOTICE };
			const note = (await this._settle(session, heard, { hearer })) ?? undefined;
			if (note) noteChanges.brewRewritten(note);
			const notice = error ? INCOMPLETE_NOTICE : undefined;
			return { success: true, transcription: rows.find(id) ?? before, note, notice };
		} catch (error) {
			attempt(this.log, "Failed to mark a recording as failed", () => rows.fail(id, errorMessage(error)));
			throw error;
		}
	}

	/** For whoever may have to go on. */
	async register(session: StoredSession): Promise<void> {
		await attempt(this.log, { failure: "Failed to register a recording", scope }, () =>
			this._createRow(session),
		);
	}
	/** Once, with its sound. The row counts as soon as it is there. */
	private async _createRow(session: StoredSession): Promise<void> {
		if (session.transcriptionId !== undefined) return;
		const { rows, files } = this.needs;
		const endedAt = formatStoreTime(new Date(session.startedAt + lengthOf(session)));
		const { id } = rows.create(session.noteId, endedAt);
		session.transcriptionId = id;
		attempt(this.log, "Failed to note a recording's row", () => files.write(session));
		await rows.storeSound(id, tracksOf(session), captureChoice(session.transcriptionOptions).hearer);
	}

	isBusy(session: StoredSession): boolean {
		return this.busy.has(session.folder);
	}
	/** All sound was deleted while this was read. */
	clear(session: StoredSession): void {
		this.cleared.add(session.folder);
	}
	/** Engines end as well now: what they no longer answer is no failure, and the next start goes on with it. */
	end(): void {
		this.isEnding = true;
	}

	private async _hear(session: StoredSession, hearing: Hearing): Promise<SessionTranscript> {
		const { choice, job, ask, onProgress, signal } = hearing;
		const { chunkSeconds = DEFAULT_CHUNK_SECONDS } = session;
		const pieces = job === null ? undefined : new HeardPieces(heardPath(session), job, choice);
		const { rows } = this.needs;
		const isDeleted = () => session.transcriptionId !== undefined && !rows.find(session.transcriptionId);
		const isGone = () => session.transcriptionId !== undefined && !rows.has(session.transcriptionId);
		const isCancelled = () => signal?.aborted === true || isDeleted();
		this.busy.add(session.folder);
		try {
			const streamed = this._findStreamed(session, hearing.streamed);
			const { tracks, hadEcho } = await this._takeEchoOut(session, pieces);
			const heard = await transcribeSession(streamed?.partsOf(tracks) ?? tracks, {
				startedAt: session.startedAt,
				chunkSeconds,
				maxChunkSeconds: choice.hearer.route === "whisper" ? MAX_WHISPER_CHUNK_SECONDS : undefined,
				transcribeChunk: async (wav) => {
					const answer = await ask(wav, session.kind === "meeting" ? "meeting" : "noteRecording");
					return this.isEnding ? new Promise<never>(() => {}) : answer;
				},
				onProgress,
				pieces,
				signal: {
					get aborted() {
						return isCancelled();
					},
				},
				log: this.log,
			});
			if (!isCancelled()) {
				const { chunkErrors, lost, wordless } = heard;
				const known = insertByTime(
					streamed?.linesBeside([...lost, ...wordless]) ?? [],
					(session.lostAt ?? []).map(gapLine),
				);
				const all = insertByTime(known, heard.segments);
				const lines = hadEcho ? withoutEchoedLines(all) : all; // with headphones both may say the same
				const gaps = joinMissing(lost).map(({ source, from }) => gapLine({ source, timestamp: from }));
				return { chunkErrors, segments: lines.length > 0 ? insertByTime(lines, gaps) : [] };
			}
			if (isGone()) await this.needs.files.remove(session);
			throw new Error(CANCELLED_MESSAGE);
		} finally {
			await settle(rm(cleanedPath(session), { force: true })); // another try makes it anew
			this.busy.delete(session.folder);
		}
	}

	/** Of hours of sound that takes minutes, so the next start uses what there is. */
	private async _takeEchoOut(
		session: StoredSession,
		pieces?: HeardPieces,
	): Promise<{ tracks: RecordedTrack[]; hadEcho: boolean }> {
		const tracks = tracksOf(session);
		const cleaned = cleanedPath(session);
		if (pieces?.hadEcho === false) return { tracks, hadEcho: false };
		const isDone = pieces?.hadEcho && statSync(cleaned, { throwIfNoEntry: false })?.size === tracks[0]?.bytes;
		const withCopy = () =>
			tracks.map((track) => (track.source === "mic" ? { ...track, path: cleaned } : track));
		const found = isDone ? withCopy() : await this.needs.withoutEcho(session, tracks);
		if (!found) return { tracks, hadEcho: true }; // perhaps: then what both sides say alike tells
		const hadEcho = found.some(({ path }) => path === cleaned);
		if (pieces && !isDone) pieces.hadEcho = hadEcho;
		return { tracks: found, hadEcho };
	}

	/** What was heard while it ran stays: only the rest is recognised. */
	private _findStreamed(session: StoredSession, heard?: StreamedTranscript) {
		const { noteId, startedAt, isStreamed } = session;
		if (!isStreamed || noteId === null) return null;
		const findLines = () =>
			heard?.segments ?? this.needs.rows.findStreamed(noteId, spanOf(session), session.transcriptionId);
		// After a crash nobody knows where the others' last line ended, nor what the user has said over their voices.
		const last = findLines().findLast(({ source }) => source === "system")?.timestamp ?? startedAt;
		const afterCrash: MissingWords[] = [
			{ source: "mic", from: 0, to: Number.MAX_SAFE_INTEGER },
			{ source: "system", from: last, to: Number.MAX_SAFE_INTEGER },
		];
		const missing = joinMissing(heard?.missing ?? session.missing ?? afterCrash);
		const isIn = (parts: readonly MissingWords[], { source, timestamp = 0 }: BatchSegment) =>
			parts.some((part) => part.source === source && timestamp >= part.from && timestamp < part.to);
		const byteAt = (time: number) =>
			2 * Math.floor((Math.max(0, time - startedAt) * BYTES_PER_SECOND) / 2000);
		return {
			/** Also those that were to be heard again, where that has brought no words. */
			linesBeside: (unheard: readonly MissingWords[]) =>
				findLines().filter((line) => !isGap(line) && (!isIn(missing, line) || isIn(unheard, line))),
			partsOf: (tracks: readonly RecordedTrack[]) =>
				missing.flatMap(({ source, from, to }) =>
					tracks
						.filter((track) => track.source === source)
						.map((track) => ({ ...track, start: byteAt(from), bytes: Math.min(track.bytes, byteAt(to)) })),
				),
		};
	}

	/** The tracks go once they are no longer the only ones that know. Answers the note, if it has new lines. */
	private async _settle(
		session: StoredSession,
		{ segments, chunkErrors }: SessionTranscript,
		{ hearer, isOffered = false }: Pick<TranscribeOptions, "isOffered"> & { hearer?: SpeechHearer },
	): Promise<NoteItem | null> {
		const { rows, files } = this.needs;
		const { noteId, transcriptionId: id } = session;
		const isKept = this._isKept(session);
		const hasWords = segments.length > 0;
		const streamed = session.isStreamed ? spanOf(session) : undefined;
		let note = hasWords && noteId !== null ? rows.addToNote(noteId, segments, id, streamed) : null;
		const isPlaceless = hasWords && noteId !== null && !note && !isOffered;
		if (isPlaceless) {
			session.noteId = rows.replaceNote(session, id); // one, however often its words find no room
			note = rows.addToNote(session.noteId, segments, id);
		}
		if (id !== undefined) rows.finish(id, { segments, chunkErrors }, hearer);
		if (chunkErrors.length > 0) return note;

		const hasSound = id !== undefined && rows.find(id)?.has_audio === 1;
		const isDone = hasWords && (hasSound || this.cleared.has(session.folder));
		if (!isKept) await this._remove(session);
		else if (isDone || tracksOf(session).length === 0) await files.remove(session);
		return note;
	}

	/** The user may have changed their mind since it was recorded, also before the last quit. */
	private _isKept({ noteId, transcriptionOptions }: StoredSession): boolean {
		const { dataRetentionEnabled } = this.needs.databaseManager.getKeptSettings();
		return noteId !== null && transcriptionOptions.persistRecording !== false && dataRetentionEnabled;
	}
	/** The row first: whatever a crash leaves of the rest, the next start removes. */
	private async _remove(session: StoredSession): Promise<void> {
		const { transcriptionId: id } = session;
		if (id !== undefined) this.needs.rows.delete(id);
		session.transcriptionId = undefined;
		await this.needs.files.remove(session);
	}
}

/** Stands for words that nobody will ever read. */
export const gapLine = ({ source, timestamp }: Pick<BatchSegment, "source" | "timestamp">): BatchSegment => ({
	text: i18nMain.t("transcript.gap.notTranscribed"),
	source,
	timestamp,
	approximate: true,
});
const isGap = ({ text }: BatchSegment) => text === i18nMain.t("transcript.gap.notTranscribed");

/** Each moment once: what is heard twice would stand there twice. */
function joinMissing(missing: readonly MissingWords[]): MissingWords[] {
	const joined: MissingWords[] = [];
	for (const part of missing.toSorted((one, other) => one.from - other.from)) {
		const before = joined.findLast(({ source, to }) => source === part.source && to >= part.from);
		if (before) before.to = Math.max(before.to, part.to);
		else joined.push({ ...part });
	}
	return joined;
}

/** By the clock, as lines have it. The next recording into the same note may begin right behind it. */
function spanOf(session: StoredSession): { from: number; to: number } {
	const { startedAt, endedAt = startedAt + lengthOf(session) + 1000 } = session;
	return { from: startedAt, to: endedAt };
}
/** Of its longer side, in milliseconds. */
function lengthOf(session: StoredSession): number {
	const bytes = Math.max(0, ...tracksOf(session).map((track) => track.bytes));
	return (bytes / BYTES_PER_SECOND) * 1000;
}

/** What there is of both sides, the microphone's first. */
export function tracksOf(session: StoredSession): RecordedTrack[] {
	const sources: CaptureSource[] = ["mic", "system"];
	return sources
		.map((source) => {
			const path = trackPath(session, source);
			return { source, path, bytes: statSync(path, { throwIfNoEntry: false })?.size ?? 0 };
		})
		.filter(({ bytes }) => bytes > 0);
}
