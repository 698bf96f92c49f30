import { debugLogger } from "#helpers/app/debugLogger.ts";
import type { AutoBrewRunner } from "#helpers/brews/autoBrewRunner.ts";
import type { LiveCallTranscriber } from "#helpers/meetings/live/liveCallTranscriber.ts";
import type { DatabaseManager } from "#helpers/store/databaseManager.ts";
import { CANCELLED_MESSAGE } from "#helpers/transcript/transcriptionJobQueue.ts";
import { onPageGone } from "#helpers/windows/onPageGone.ts";
import { sendEvent } from "#helpers/windows/sendEvent.ts";
import type {
	BatchAudio,
	BatchOpenOptions,
	BatchSessionFiles,
	BatchTranscribeOptions,
	ClosedBatchSession,
} from "#types/meetings.ts";
import type { SystemAudioMode, SystemAudioStrategy } from "#types/platform.ts";
import type { Failure, Result } from "#types/result.ts";
import type { ShellPage } from "#types/shell.ts";
import type { CaptureSource } from "#types/transcript.ts";
import { attempt } from "#utils/lib/attempt.ts";
import { Disposables } from "#utils/lib/disposables.ts";
import { errorCode, errorMessage } from "#utils/lib/errorMessage.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import type { Log } from "#utils/lib/log.ts";
import type { BatchRecordingManager } from "./batchRecordingManager.ts";
import type { StoredSession } from "./sessionFiles.ts";
import type { SystemAudio } from "./systemAudio.ts";
import type { SystemAudioPlan } from "./systemAudioPlan.ts";
import {
	type RecordingTranscription,
	type StreamedTranscript,
	type TranscribedRecording,
	tracksOf,
} from "./transcribeRecording.ts";

/** The note's last lines and names come in this time; then its summary is written. */
const RECORDING_END_BREW_NET_DELAY_MS = 15_000;
/** A piece may also wait a moment before it is written. */
const STORED_AGAIN_MS = 2000;
const scope = "batch-recording";
const INVALID_TOKEN: Failure = { success: false, error: "Invalid session token" };

type Opened = BatchSessionFiles & { token: string };
type Transcribed = Result<TranscribedRecording>;
/** Recognises a recording while it runs. */
export interface RunningTranscript {
	hear(source: CaptureSource, pcm: Uint8Array): void;
	/** No line begins after `endedAt`, however late it comes. */
	finish(endedAt: number): Promise<StreamedTranscript>;
	/** Nobody wants its lines. */
	discard(): void;
	/** What was heard stays. */
	end(): void;
}
interface PageRecording {
	page: ShellPage;
	noteId: number | null;
	options: BatchOpenOptions["transcriptionOptions"];
	/** What ends with the recording itself, before its words are there. */
	capture: Disposables;
	running?: RunningTranscript;
	/** Sides that find no room at the moment, with the last time they found none. */
	refused: Map<CaptureSource, number>;
	lostAt: { source: CaptureSource; timestamp: number }[];
	/** If its note is gone, the window brings the words elsewhere. */
	isOffered: boolean;
	/** The user doesn't wait for its words any more. */
	dropped: AbortController;
	transcribed?: Promise<Transcribed>;
}
interface SystemCapture {
	systemAudioMode: SystemAudioMode;
	systemAudioStrategy?: SystemAudioStrategy;
	/** Otherwise the window captures it, where the strategy says so. */
	systemAudioArmed: boolean;
}
interface PageRecordingsNeeds {
	batchRecordings: BatchRecordingManager;
	recordingTranscription: Pick<RecordingTranscription, "transcribe" | "end">;
	systemAudio: SystemAudio;
	systemAudioPlan: Pick<SystemAudioPlan, "getSystemAudioAccess">;
	databaseManager: Pick<DatabaseManager, "getNote">;
	autoBrewRunner: Pick<AutoBrewRunner, "schedule">;
	liveCallTranscriber: Pick<LiveCallTranscriber, "beginBatch" | "markFinishing" | "endBatch">;
	log?: Log;
}

/** The recordings that windows have begun. Each ends once: by its stop, with its window, or with the application. */
export class PageRecordings {
	private readonly recordings = new Map<string, PageRecording>();
	private readonly log: Log;
	private isEnding = false;

	constructor(private readonly needs: PageRecordingsNeeds) {
		this.log = needs.log ?? debugLogger;
	}

	open(page: ShellPage, options: BatchOpenOptions): Result<Opened> {
		const { kind, transcriptionOptions, isDictation = false } = options;
		if (kind !== "note" && kind !== "meeting") return { success: false, error: "Invalid recording kind" };
		const noteId = Number.isInteger(options.noteId) ? Number(options.noteId) || null : null;
		if (isDictation) this.needs.batchRecordings.requireRoom(); // its window can do without the disk
		const noteTitle = noteId === null ? undefined : this.needs.databaseManager.getNote(noteId)?.title;
		const opened = this.needs.batchRecordings.openSession({ kind, noteId, noteTitle, transcriptionOptions });
		const { token } = opened;
		const capture = new Disposables();
		const recording: PageRecording = {
			page,
			noteId,
			options: transcriptionOptions,
			capture,
			refused: new Map(),
			lostAt: [],
			isOffered: isDictation,
			dropped: new AbortController(),
		};
		this.recordings.set(token, recording);
		capture.add(() => this.needs.systemAudio.leave(token));
		capture.add(
			onPageGone(page, () => {
				recording.isOffered = false;
				if (!this.isEnding)
					inBackground(this.log, "Transcribing a recording without its window", this.transcribe({ token }));
			}),
		);
		this._beginLive(noteId, opened, options);
		return opened;
	}

	/** It is only looked at: the recording doesn't depend on it. */
	private _beginLive(
		noteId: number | null,
		{ token, ...files }: Opened,
		{ kind, live }: BatchOpenOptions,
	): void {
		if (!live) return;
		attempt(this.log, { failure: "No live transcript", scope }, () =>
			this.needs.liveCallTranscriber.beginBatch({ token, noteId, kind, live, ...files }),
		);
	}

	/** Its words go into another note, also after a crash. */
	move(token: string, noteId: number): Result<object> {
		const recording = this.recordings.get(token);
		if (!recording || recording.transcribed) return INVALID_TOKEN;
		recording.noteId = noteId;
		const noteTitle = this.needs.databaseManager.getNote(noteId)?.title;
		this.needs.batchRecordings.remember(token, { noteId, noteTitle });
		return { success: true };
	}

	/** Answers false when there is no such recording any more. */
	transcribeRunning(token: string, running: RunningTranscript): boolean {
		const recording = this.recordings.get(token);
		if (!recording || recording.transcribed) return false;
		this.needs.batchRecordings.remember(token, { isStreamed: true }); // before its note gets the first lines of it
		recording.running = running;
		return true;
	}

	write({ token, source, buffer }: BatchAudio): void {
		const written = this.needs.batchRecordings.writeChunk(token, source, buffer);
		const recording = this.recordings.get(token);
		recording?.running?.hear(source, buffer);
		if (recording && !recording.transcribed)
			this._followLoss(token, recording, source, written.success ? null : written.error);
	}
	/** Tells of its beginning and its end: each piece between them would say the same. */
	private _followLoss(
		token: string,
		{ page, refused, lostAt }: PageRecording,
		source: CaptureSource,
		error: string | null,
	): void {
		const wasLosing = refused.size > 0;
		const timestamp = Date.now();
		if (error !== null) {
			if (!refused.has(source)) lostAt.push({ source, timestamp });
			refused.set(source, timestamp);
		} else if (timestamp - (refused.get(source) ?? timestamp) > STORED_AGAIN_MS) refused.delete(source);
		if (wasLosing === refused.size > 0) return;
		if (error !== null) this.log.error("A part of a recording is lost", { error }, scope);
		sendEvent(page, "batch-recording-error", { token, lost: "storage", error });
	}

	async startSystemCapture(token: string): Promise<Result<SystemCapture>> {
		const recording = this.recordings.get(token);
		if (!recording || recording.transcribed) return INVALID_TOKEN;
		try {
			const { armed } = await this.needs.systemAudio.listen(
				token,
				(buffer) => this.write({ token, source: "system", buffer }),
				(lost) => {
					const error = lost && errorMessage(lost);
					sendEvent(recording.page, "batch-recording-error", { token, lost: "systemAudio", error });
				},
			);
			const { mode, strategy } = await this.needs.systemAudioPlan.getSystemAudioAccess();
			return {
				success: true,
				systemAudioMode: mode,
				systemAudioStrategy: strategy,
				systemAudioArmed: armed,
			};
		} catch (error) {
			this.log.error("Batch system audio capture failed", { error: errorMessage(error) }, scope);
			return { success: false, error: errorMessage(error) };
		}
	}
	stopSystemCapture(token: string): Promise<void> {
		return this.needs.systemAudio.leave(token);
	}

	/** The user doesn't want it. One that is transcribed already only loses its words: it can be tried again. */
	async discard(token: string): Promise<Result<ClosedBatchSession>> {
		const recording = this.recordings.get(token);
		if (!recording) return INVALID_TOKEN;
		if (recording.transcribed) {
			recording.dropped.abort();
			return { success: false, error: CANCELLED_MESSAGE };
		}
		await this._stopCapture(recording);
		recording.running?.discard();
		const discarded = await this.needs.batchRecordings.discardSession(token);
		this._finish(token, recording);
		return discarded;
	}

	/** Whoever asks twice gets one answer, and the note gets its lines once. */
	async transcribe(asked: BatchTranscribeOptions): Promise<Transcribed> {
		const recording = this.recordings.get(asked.token);
		if (!recording) return INVALID_TOKEN;
		recording.transcribed ??= this._transcribeOnce(recording, asked);
		return recording.transcribed;
	}
	private async _transcribeOnce(
		recording: PageRecording,
		asked: BatchTranscribeOptions,
	): Promise<Transcribed> {
		const { batchRecordings, recordingTranscription } = this.needs;
		const { running } = recording;
		const { token, chunkSeconds } = asked;
		const latest = asked.transcriptionOptions ?? recording.options;
		// Who was to hear it as it ran decides who may hear what is missing, but not whether it is kept.
		const transcriptionOptions = running
			? { ...recording.options, persistRecording: latest.persistRecording }
			: latest;
		this.needs.liveCallTranscriber.markFinishing(token);
		let session: StoredSession | null = null;
		const endedAt = Date.now();
		try {
			await this._stopCapture(recording);
			if (running)
				attempt(this.log, "Failed to remember a recording's end", () =>
					batchRecordings.remember(token, { endedAt }),
				);
			const streamed = await running?.finish(endedAt);
			if (streamed && this.isEnding) return await new Promise<never>(() => {}); // its last words may be cut off
			if (streamed?.isStored && streamed.missing.length === 0) {
				await batchRecordings.discardSession(token);
				return {
					success: true,
					segments: streamed.segments,
					chunkErrors: [],
					transcriptionId: null,
					noteId: recording.noteId,
				};
			}
			const closed = await batchRecordings.closeSession(token);
			session = batchRecordings.takeSession(token);
			if (!session || !closed.success) return INVALID_TOKEN;
			if (closed.micBytes + closed.systemBytes > 0 && tracksOf(session).length === 0)
				throw new Error(`The recording is no longer in ${session.folder}`);
			session.endedAt = endedAt;
			if (streamed?.isStored) session.missing = streamed.missing;
			// What was heard at once needed no room on the disk.
			const isLost = ({ source, timestamp }: { source: CaptureSource; timestamp: number }) =>
				!streamed || streamed.missing.some((part) => part.source === source && part.to > timestamp);
			const lostAt = recording.lostAt.filter(isLost);
			if (lostAt.length > 0) session.lostAt = lostAt;
			const onProgress = (completed: number, total: number) =>
				sendEvent(recording.page, "batch-recording-progress", { token, completed, total });
			const heard = await recordingTranscription.transcribe(session, transcriptionOptions, {
				chunkSeconds,
				onProgress,
				signal: recording.dropped.signal,
				isOffered: recording.isOffered,
				streamed: streamed?.isStored ? undefined : streamed,
			});
			return { success: true, ...heard };
		} catch (error) {
			const failure = errorMessage(error);
			if (!recording.dropped.signal.aborted)
				return { success: false, error: failure, code: errorCode(error) };
			const transcriptionId = session?.transcriptionId ?? null; // it can be tried again
			return { success: true, segments: [], chunkErrors: [failure], transcriptionId, noteId: null };
		} finally {
			this._finish(token, recording);
		}
	}

	private async _stopCapture({ capture }: PageRecording): Promise<void> {
		await capture.dispose().catch((error: unknown) => {
			this.log.warn("A recording's capture didn't end well", { error: errorMessage(error) }, scope);
		});
	}
	private _finish(token: string, { noteId }: PageRecording): void {
		this.recordings.delete(token);
		this.needs.liveCallTranscriber.endBatch(token);
		if (noteId === null) return;
		attempt(this.log, "Failed to plan a recording's summary", () => {
			const hasWords = this.needs.databaseManager.getNote(noteId)?.transcript?.trim();
			if (hasWords) this.needs.autoBrewRunner.schedule(noteId, RECORDING_END_BREW_NET_DELAY_MS);
		});
	}

	/** The application ends: from now on the next start looks after them. */
	end(): void {
		this.isEnding = true;
		for (const { running } of this.recordings.values()) running?.end();
		this.needs.recordingTranscription.end();
	}
	async closeFiles(): Promise<void> {
		await Promise.all([...this.recordings.values()].map((recording) => this._stopCapture(recording)));
		await this.needs.batchRecordings.closeAll();
	}
}
