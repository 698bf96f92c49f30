import type { BridgeEvents } from "#bridge/appBridge.ts";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import type { SpeechWork } from "#helpers/speech/recognise.ts";
import type { DatabaseManager } from "#helpers/store/databaseManager.ts";
import type { JobFilter, NewJob } from "#helpers/store/recordings/jobs.ts";
import type { NoteItem, TranscriptionItem, TranscriptionJob, TranscriptionJobEngine } from "#types/store.ts";
import { attempt } from "#utils/lib/attempt.ts";
import { errorCode, errorMessage } from "#utils/lib/errorMessage.ts";
import type { Log } from "#utils/lib/log.ts";
import { readChoice, type SpeechChoice, writeChoice } from "#utils/speech/speechChoice.ts";
import { formatStoreTime } from "#utils/store/formatStoreTime.ts";

/** Jobs that run at once. */
const SLOTS: Record<TranscriptionJobEngine, number> = { local: 1, cloud: 2 };
/** Windows compare against it and stay silent. */
export const CANCELLED_MESSAGE = "Cancelled";
/** They know it, too: parts of the recording are missing. */
export const INCOMPLETE_NOTICE = "transcription_incomplete";
/** A failure whose error is written for people. */
export const EXPLAINED_NOTICE = "explained";
const scope = "transcription-jobs";

export interface JobResult {
	success: boolean;
	transcription?: TranscriptionItem;
	note?: NoteItem;
	notice?: string;
	error?: string;
	code?: string;
}
export interface TranscriptionJobOutcome extends JobResult {
	/** As it was stored in the end. */
	job?: TranscriptionJob;
}
/** Without a choice: nobody has said, or nobody can read, which engine it is for. */
type JobExecutor = (
	job: TranscriptionJob,
	choice: SpeechChoice | null,
	signal: AbortSignal,
) => Promise<JobResult>;
type QueuedWork = Pick<NewJob, "transcriptionId" | "noteId" | "kind"> & { choice: SpeechChoice };
export interface JobQueueNeeds {
	databaseManager: Pick<
		DatabaseManager,
		| "createTranscriptionJob"
		| "getTranscriptionJobById"
		| "listTranscriptionJobs"
		| "updateTranscriptionJob"
		| "claimNextTranscriptionJob"
		| "cancelQueuedTranscriptionJob"
		| "resetStuckTranscriptionJobs"
		| "resetStuckTranscriptions"
		| "clearAllSpeakerReviewHolds"
		| "pruneTranscriptionJobs"
	>;
	broadcast: <C extends keyof BridgeEvents>(channel: C, value: BridgeEvents[C]) => void;
	executeJob: JobExecutor;
	log?: Pick<Log, "info" | "error">;
}

const resolveJobEngine = ({ hearer }: SpeechChoice): TranscriptionJobEngine =>
	hearer.provider === "local" ? "local" : "cloud";
/** As rows have it. */
const rowOf = (choice: SpeechChoice) => ({ settings: writeChoice(choice), engine: resolveJobEngine(choice) });

/** Work on stored recordings, oldest first for each kind of engine. It outlives a restart, and every window sees it. */
export class TranscriptionJobQueue {
	/** Only what this run started: a row alone doesn't prove that anybody works on it. */
	private readonly running = new Map<
		number,
		{
			engine: TranscriptionJobEngine;
			abort: AbortController;
			isOffline?: boolean;
			/** It wants its slot back. */
			goOn?(): void;
		}
	>();
	/** Rows of recordings that transcribe themselves. */
	private readonly captures = new Set<number>();
	private readonly waiters = new Map<number, ((outcome: TranscriptionJobOutcome) => void)[]>();
	private readonly log: Pick<Log, "info" | "error">;
	private hasStarted = false;
	/** The newest job of earlier runs. */
	private lastLeft = 0;
	private isDraining = false;
	private isEnding = false;

	constructor(private readonly needs: JobQueueNeeds) {
		this.log = needs.log ?? debugLogger;
	}

	/** Takes up what the last run left. Comes after every request handler is there. */
	start(): void {
		if (this.hasStarted) return;
		this.hasStarted = true;
		const { databaseManager: store } = this.needs;
		const steps: [message: string, run: () => number][] = [
			["Reset stuck transcription jobs to queued", () => store.resetStuckTranscriptionJobs()],
			["Marked interrupted transcriptions as failed", () => store.resetStuckTranscriptions("Interrupted")],
			["Released stale speaker-labeling brew holds", () => store.clearAllSpeakerReviewHolds()],
			["Pruned old transcription job rows", () => store.pruneTranscriptionJobs()],
		];
		attempt(this.log, { failure: "Failed to reset stuck transcription jobs", scope }, () => {
			this.lastLeft = store.listTranscriptionJobs({ limit: 1 })[0]?.id ?? 0;
			for (const [message, run] of steps) {
				const count = run();
				if (count > 0) this.log.info(message, { count }, scope);
			}
		});
		this.drain();
	}

	/** Engines end as well now: what they no longer answer is no failure, and the next start goes on with it. */
	end(): void {
		this.isEnding = true;
		attempt(this.log, { failure: "Failed to leave transcription jobs to the next start", scope }, () => {
			for (const id of [...this.running.keys(), ...this.captures])
				this.needs.databaseManager.updateTranscriptionJob(id, { status: "queued" }); // a crash would count as a try
		});
	}

	/** The job may run already when this returns: who reports its state reads the row again. */
	enqueue({ choice, ...job }: QueuedWork): TranscriptionJob {
		const row = this.needs.databaseManager.createTranscriptionJob({ ...job, ...rowOf(choice) });
		this._emit(row);
		this.drain();
		return row;
	}

	/** Somebody asks again before its turn has come: their engine counts. */
	change(jobId: number, choice: SpeechChoice): TranscriptionJob | null {
		const { settings, engine } = rowOf(choice);
		const changes = { settings_json: JSON.stringify(settings), engine };
		const row = this.needs.databaseManager.updateTranscriptionJob(jobId, changes);
		this._emit(row);
		this.drain();
		return row && this.needs.databaseManager.getTranscriptionJobById(jobId);
	}

	list(filter: JobFilter = {}): TranscriptionJob[] {
		return this.needs.databaseManager.listTranscriptionJobs(filter);
	}
	/** Whether somebody works on it now. */
	isRunning(jobId: number): boolean {
		return this.running.has(jobId) || this.captures.has(jobId);
	}

	/** Starts as many jobs as there are free slots. */
	drain(): void {
		if (this.isDraining || this.isEnding) return;
		this.isDraining = true;
		attempt(this.log, { failure: "Failed to start queued transcription jobs", scope }, () => {
			for (const engine of ["local", "cloud"] as const) {
				while (this._countRunning(engine) < SLOTS[engine]) {
					const job = this.needs.databaseManager.claimNextTranscriptionJob(engine);
					if (job) this._startJob(job);
					else if (!this._giveBack(engine)) break;
				}
			}
		});
		this.isDraining = false;
	}
	/** A slot, to the oldest job that was offline. */
	private _giveBack(engine: TranscriptionJobEngine): boolean {
		const returning = [...this.running.values()].find((entry) => entry.engine === engine && entry.goOn);
		returning?.goOn?.();
		return returning !== undefined;
	}
	private _countRunning(engine: TranscriptionJobEngine): number {
		return [...this.running.values()].filter((entry) => entry.engine === engine && !entry.isOffline).length;
	}
	/**
	 * For what earlier runs have left, maybe before there is a network: it waits, but nobody waits for its slot, and it goes on
	 * once there is one again. Undefined for work that somebody has asked for since.
	 */
	whenOffline({ id, kind }: TranscriptionJob): SpeechWork["onOffline"] {
		const entry = this.running.get(id);
		if (!entry || (kind !== "initial" && id > this.lastLeft)) return undefined;
		return async (mayBeBack) => {
			entry.isOffline = true;
			this.drain();
			await mayBeBack;
			if (entry.abort.signal.aborted) return;
			await new Promise<void>((resolve) => {
				entry.goOn = () => {
					entry.isOffline = false;
					entry.goOn = undefined;
					resolve();
				};
				this.drain();
			});
		};
	}

	private _startJob(job: TranscriptionJob): void {
		this._emit(job);
		const abort = new AbortController();
		this.running.set(job.id, { engine: job.engine, abort });
		void this._runJob(job, abort.signal).finally(() => {
			this.running.delete(job.id);
			this.drain();
		});
	}

	private async _runJob(job: TranscriptionJob, signal: AbortSignal): Promise<void> {
		let result: JobResult;
		try {
			result = await this.needs.executeJob(job, readStored(job.settings_json), signal);
		} catch (error) {
			const code = errorCode(error);
			const message = errorMessage(error) || "Transcription job failed";
			result = { success: false, error: message, ...(code !== undefined && { code }) };
		}
		if (this.isEnding && !result.success && !signal.aborted) return;
		// Work that is called off fails in any way, or is done all the same.
		if (signal.aborted) result = { success: false, error: CANCELLED_MESSAGE };
		this._finish(job.id, result);
	}
	private _finish(jobId: number, result: JobResult, failure = "Transcription job crashed"): void {
		const { databaseManager: store } = this.needs;
		const ended = attempt(this.log, { failure, scope, about: { jobId } }, () => {
			const stored = store.updateTranscriptionJob(jobId, {
				status: result.success ? "completed" : "failed",
				progress_current: 1,
				progress_total: 1,
				finished_at: formatStoreTime(new Date()),
				error_message: result.success ? null : result.error || "Job failed",
				notice: result.notice ?? null,
			});
			this._emit(stored);
			this._settleWaiters(jobId, { ...result, ...(stored && { job: stored }) });
		});
		if (!ended) return;
		// The next start finds the row as it was. Nobody waits that long.
		this._settleWaiters(jobId, ended);
		attempt(this.log, { failure, scope }, () => {
			const row = store.getTranscriptionJobById(jobId);
			this._emit(row && { ...row, status: "failed", error_message: ended.error });
		});
	}

	/**
	 * A recording that is transcribed by whoever made it shows in the same lists. It waits for nobody and takes no slot;
	 * after a crash the queue takes it up, with the engine that it was made for. Null: it goes on without a row.
	 */
	_beginCaptureTranscriptionJob(
		recording: Pick<NewJob, "transcriptionId" | "noteId">,
		choice: SpeechChoice,
	): number | null {
		if (!recording.transcriptionId) return null;
		const failure = "Failed to open capture transcription job";
		const opened = attempt(this.log, { failure, scope }, () => {
			const begun = { kind: "initial", status: "processing", progressTotal: 1 } as const;
			const about = { ...recording, ...begun, ...rowOf(choice) };
			const row = this.needs.databaseManager.createTranscriptionJob(about);
			this.captures.add(row.id);
			this._emit(row);
			return row;
		});
		return "id" in opened ? opened.id : null;
	}
	/** Answers a retry, too, that was asked for meanwhile. */
	_endCaptureTranscriptionJob(jobId: number | null, success: boolean, error = "Transcription failed"): void {
		if (jobId === null) return;
		this.captures.delete(jobId);
		const result = success ? { success } : { success, error };
		this._finish(jobId, result, "Failed to close capture transcription job");
	}

	reportProgress(jobId: number, current: number, total: number): void {
		if (!Number.isFinite(current) || !Number.isFinite(total) || total <= 0) return;
		const progress_total = Math.round(total);
		const progress_current = Math.min(progress_total, Math.max(0, Math.round(current)));
		attempt(this.log, { failure: "Failed to record transcription job progress", scope }, () => {
			const progress = { progress_current, progress_total };
			this._emit(this.needs.databaseManager.updateTranscriptionJob(jobId, progress));
		});
	}

	/** Any number of callers may wait for one job. */
	async waitForJob(jobId: number): Promise<TranscriptionJobOutcome> {
		const job = this.needs.databaseManager.getTranscriptionJobById(jobId);
		if (!job) return { success: false, error: "Job not found" };
		if (job.status === "completed") return { success: true, job };
		if (job.status === "failed") return { success: false, job, error: job.error_message || "Job failed" };
		return new Promise((resolve) => {
			this.waiters.set(jobId, [...(this.waiters.get(jobId) ?? []), resolve]);
		});
	}
	/** Also for rows that somebody else closes. */
	_settleWaiters(jobId: number, outcome: TranscriptionJobOutcome): void {
		const waiting = this.waiters.get(jobId) ?? [];
		this.waiters.delete(jobId);
		for (const answer of waiting) answer(outcome);
	}

	cancel(jobId: number) {
		const running = this.running.get(jobId);
		if (running?.abort.signal.aborted) {
			return { success: true as const, cancelling: true, alreadyRequested: true };
		}
		if (running) {
			this.log.info("Cancelling running transcription job", { jobId }, scope);
			running.abort.abort();
			running.goOn?.();
			return { success: true as const, cancelling: true };
		}
		const result = this.needs.databaseManager.cancelQueuedTranscriptionJob(jobId);
		if (result.success) this._announceFailure(result.job);
		return result;
	}

	/** A row that says "processing" though nobody works on it. */
	discardOrphan(jobId: number): void {
		this.log.info("Discarding orphaned transcription job", { jobId }, scope);
		const end = {
			status: "failed",
			finished_at: formatStoreTime(new Date()),
			error_message: "Interrupted",
		} as const;
		const job = this.needs.databaseManager.updateTranscriptionJob(jobId, end);
		if (job) this._announceFailure(job);
	}
	private _announceFailure(job: TranscriptionJob): void {
		this._emit(job);
		this._settleWaiters(job.id, { success: false, job, error: job.error_message ?? undefined });
	}

	private _emit(job: TranscriptionJob | null): void {
		if (!job) return;
		attempt(this.log, { failure: "Failed to broadcast transcription job update", scope }, () =>
			this.needs.broadcast("transcription-job-updated", job),
		);
	}
}

function readStored(text: string | null): SpeechChoice | null {
	try {
		const settings: unknown = JSON.parse(text ?? "");
		return settings instanceof Object ? readChoice(settings) : null;
	} catch {
		return null; // captures of earlier versions have none
	}
}
