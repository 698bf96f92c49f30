import { debugLogger } from "#helpers/app/debugLogger.ts";
import type { NoteChanges } from "#helpers/notes/noteChanges.ts";
import type { Recognise } from "#helpers/speech/recognise.ts";
import type { SpeechSettings } from "#helpers/speech/speechSettings.ts";
import type { AudioStorageManager } from "#helpers/store/audioStorageManager.ts";
import type { DatabaseManager } from "#helpers/store/databaseManager.ts";
import type { TranscriptReplaced } from "#helpers/store/recordings/recordingMoves.ts";
import type { TranscriptionJob, TranscriptionJobKind } from "#types/store.ts";
import { errorCode, errorMessage } from "#utils/lib/errorMessage.ts";
import type { Log } from "#utils/lib/log.ts";
import { normalizeProviderSttResult } from "#utils/speech/normalizeSttResult.ts";
import { speechChoice } from "#utils/speech/speechChoice.ts";
import type { RecordingChanges } from "./recordingChanges.ts";
import {
	CANCELLED_MESSAGE,
	type JobQueueNeeds,
	type JobResult,
	type JobSettings,
	type TranscriptionJobOutcome,
	TranscriptionJobQueue,
} from "./transcriptionJobQueue.ts";

const NO_AUDIO = "Audio file not found";
const scope = "audio-storage";

interface RetranscriptionNeeds extends Pick<JobQueueNeeds, "broadcast"> {
	recordingChanges: Pick<RecordingChanges, "changed">;
	noteChanges: Pick<NoteChanges, "changed" | "brewRewritten">;
	databaseManager: JobQueueNeeds["databaseManager"] &
		Pick<
			DatabaseManager,
			| "getActiveTranscriptionJobForTranscription"
			| "getTranscriptionById"
			| "updateTranscriptionText"
			| "updateTranscriptionStatus"
			| "updateTranscriptionAudio"
			| "replaceRecordingTranscriptInNote"
			| "transaction"
		>;
	audioStorageManager: Pick<AudioStorageManager, "getAudioPath" | "getAudioBuffer">;
	recognise: Recognise;
	speechSettings: Pick<SpeechSettings, "getSttNormalizeOptions">;
	log?: Pick<Log, "info" | "warn" | "error">;
}
interface QueuedJob {
	success: true;
	jobId: number;
	job: TranscriptionJob;
	/** It still waits. */
	queued: boolean;
}
type Refusal = { success: false; error: string };

/** Recognises stored recordings again, with the engine that the user has chosen now. */
export class Retranscription {
	readonly queue: TranscriptionJobQueue;
	private readonly log: Pick<Log, "info" | "warn" | "error">;

	constructor(private readonly needs: RetranscriptionNeeds) {
		this.log = needs.log ?? debugLogger;
		this.queue = new TranscriptionJobQueue({
			...needs,
			executeJob: (job, settings, signal) => this._executeRetranscribeJob(job, settings, signal),
		});
	}

	/** Answers at the end of the work. */
	async retry(transcriptionId: number, settings?: JobSettings) {
		const queued = this.enqueue(transcriptionId, settings, "retry");
		if (!queued.success) return queued;
		const { jobId } = queued;
		const { success, transcription, note, notice, error, code } = await this.queue.waitForJob(jobId);
		if (!success) return { success, jobId, error: error || "Retranscribe failed", code };
		const stored = transcription ?? this.needs.databaseManager.getTranscriptionById(transcriptionId);
		return { success, jobId, transcription: stored ?? undefined, note, notice };
	}

	/** One job for each recording: who asks meanwhile joins it. Nothing waits in here, so two requests can't both start one. */
	enqueue(
		transcriptionId: number,
		settings: JobSettings = {},
		kind: TranscriptionJobKind = "retranscribe",
	): QueuedJob | Refusal {
		const { databaseManager, audioStorageManager } = this.needs;
		if (!audioStorageManager.getAudioPath(transcriptionId)) return { success: false, error: NO_AUDIO };
		const active = this._activeJob(transcriptionId);
		if (active) return { success: true, jobId: active.id, job: active, queued: true };
		const noteId = databaseManager.getTranscriptionById(transcriptionId)?.note_id ?? null;
		const inserted = this.queue.enqueue({ transcriptionId, noteId, kind, settings });
		const job = databaseManager.getTranscriptionJobById(inserted.id) ?? inserted;
		return { success: true, jobId: job.id, job, queued: job.status === "queued" };
	}

	private _activeJob(transcriptionId: number): TranscriptionJob | null {
		const { databaseManager } = this.needs;
		const job = databaseManager.getActiveTranscriptionJobForTranscription(transcriptionId);
		// A capture works on its own row, outside the queue.
		const isOrphan = job?.status === "processing" && job.kind !== "initial" && !this.queue.isRunning(job.id);
		if (!job || !isOrphan) return job;
		this.queue.discardOrphan(job.id);
		return null;
	}

	private async _executeRetranscribeJob(
		job: TranscriptionJob,
		settings: JobSettings,
		signal: AbortSignal,
	): Promise<JobResult> {
		const id = job.transcription_id;
		if (!id) return { success: false, error: "Missing transcription_id" };
		if (signal.aborted) return { success: false, error: CANCELLED_MESSAGE };
		const audio = this.needs.audioStorageManager.getAudioBuffer(id);
		if (!audio) return { success: false, error: NO_AUDIO };
		try {
			const answer = await this.needs.recognise(audio, speechChoice(settings), {
				context: "noteRecording",
				signal,
				onProgress: (done, total) => this.queue.reportProgress(job.id, done, total),
			});
			if (signal.aborted) return { success: false, error: CANCELLED_MESSAGE };
			const normalized = normalizeProviderSttResult(
				answer,
				this.needs.speechSettings.getSttNormalizeOptions(),
			);
			if (!normalized.success) return { success: false, error: normalized.message, code: normalized.code };
			return this._store(id, job, normalized.text, normalized.uncutText ?? normalized.text);
		} catch (error) {
			const about = {
				transcriptionId: id,
				jobId: job.id,
				error: errorMessage(error),
				code: errorCode(error),
			};
			this.log.error("Retranscribe job failed", about, scope);
			return { success: false, error: about.error, code: about.code };
		}
	}

	/** The row and its words in the note change together: the note's are found by what the row said before. */
	private _store(id: number, job: TranscriptionJob, text: string, rawText: string): JobResult {
		const { databaseManager } = this.needs;
		const before = databaseManager.getTranscriptionById(id);
		if (!before || before.deleted_at) throw new Error("Recording not found");
		const audioDurationMs = before.audio_duration_ms;
		const audio = { hasAudio: 1, audioDurationMs, provider: "local", model: null } as const;
		const noteId = before.note_id ?? job.note_id;
		const replaced = databaseManager.transaction(() => {
			databaseManager.updateTranscriptionText(id, text, rawText);
			databaseManager.updateTranscriptionStatus(id, "completed");
			databaseManager.updateTranscriptionAudio(id, audio);
			if (!noteId || !before.text.trim()) return null;
			return databaseManager.replaceRecordingTranscriptInNote(noteId, before.text, text, id);
		});
		const transcription = databaseManager.getTranscriptionById(id) ?? before;
		this.needs.recordingChanges.changed(transcription);
		return { success: true, transcription, ...this._followNote(replaced, job) };
	}

	private _followNote(
		replaced: TranscriptReplaced | null,
		job: TranscriptionJob,
	): Pick<TranscriptionJobOutcome, "note" | "notice"> {
		if (!replaced) return {};
		if ("skippedNoteTranscript" in replaced) {
			const notice = replaced.reason;
			this.log.info("Retranscribe left note transcript unchanged", { jobId: job.id, notice }, scope);
			return { notice };
		}
		const { note } = replaced;
		if (!replaced.success || !note) return {};
		this.needs.noteChanges.changed(note);
		this.needs.noteChanges.brewRewritten(note);
		return { note };
	}
}
