/*
 * Keeps the queue of transcription jobs in one SQLite table and moves its rows through queued and
 * processing to an ended state. A job is inserted as queued or directly as processing, claimed per
 * engine with the lowest id first, and then updated column by column as the work goes on. Two SQL
 * fragments are shared, so that what counts as active and how a job is marked failed read the same
 * wherever they are used. The reset queues whatever is still processing, so it belongs before the
 * first claim of a run: later it would take running jobs along.
 */
import type { StoreContext } from "#helpers/store/storeContext.ts";
import type { TranscriptionJob, TranscriptionJobEngine, TranscriptionJobKind } from "#types/store.ts";

/** How often a job that a start found unfinished is tried again. */
const MAX_JOB_ATTEMPTS = 3;
const TRANSCRIPTION_JOB_RETENTION_DAYS = 30;

/**
 * These names go into the SQL text of an update, while the values are bound, so nothing but this
 * list can name a column. The attempts aren't in it: here only the reset writes them.
 */
const updatableColumns = [
	"status",
	"progress_current",
	"progress_total",
	"error_message",
	"notice",
	"started_at",
	"finished_at",
	"settings_json",
	"engine",
] as const;
type JobUpdates = Partial<Pick<TranscriptionJob, (typeof updatableColumns)[number]>>;

export interface NewJob {
	transcriptionId?: number | null;
	noteId?: number | null;
	kind?: TranscriptionJobKind;
	engine?: TranscriptionJobEngine;
	settings?: object | null;
	status?: TranscriptionJob["status"];
	progressTotal?: number;
}
export interface JobFilter {
	noteId?: number | null;
	transcriptionId?: number | null;
	activeOnly?: boolean;
	limit?: number;
}

export type JobsStore = ReturnType<typeof jobsStore>;

export const jobsStore = (ctx: StoreContext) => {
	const getTranscriptionJobById = (id: number): TranscriptionJob | null =>
		ctx.sql<TranscriptionJob>("SELECT * FROM transcription_jobs WHERE id = ?").get(id) ?? null;
	const active = "status IN ('queued', 'processing')";
	// Has no WHERE of its own; each use adds one. The message is the first placeholder, so it is
	// bound before the values of the added condition.
	const fail =
		"UPDATE transcription_jobs SET status = 'failed', finished_at = datetime('now'), error_message = ?";

	return {
		createTranscriptionJob: (job: NewJob = {}): TranscriptionJob => {
			// Whatever isn't processing starts as queued, even a job that is handed in as
			// completed.
			const status = job.status === "processing" ? "processing" : "queued";
			const { lastInsertRowid } = ctx
				.sql(
					`INSERT INTO transcription_jobs (transcription_id, note_id, kind, engine, settings_json, status,
						progress_current, progress_total, started_at)
					VALUES (?, ?, ?, ?, ?, ?, 0, ?, iif(? = 'processing', datetime('now'), NULL))`,
				)
				.run(
					job.transcriptionId ?? null,
					job.noteId ?? null,
					job.kind ?? "retranscribe",
					job.engine ?? "cloud",
					job.settings ? JSON.stringify(job.settings) : null,
					status,
					job.progressTotal ?? 0,
					status,
				);
			return getTranscriptionJobById(Number(lastInsertRowid)) as TranscriptionJob;
		},
		getTranscriptionJobById,

		listTranscriptionJobs: (filter: JobFilter = {}): TranscriptionJob[] => {
			// Null and undefined both mean no filter, so jobs without a note can't be asked for
			// this way. Each condition stays paired with its value, which keeps the placeholders
			// in step: noteId 7 with activeOnly gives two conditions, but binds only 7 and the
			// limit of 50.
			const wanted = [
				filter.noteId != null && { condition: "note_id = ?", value: filter.noteId },
				filter.transcriptionId != null && {
					condition: "transcription_id = ?",
					value: filter.transcriptionId,
				},
			].filter((part) => part !== false);
			const conditions = [
				...wanted.map(({ condition }) => condition),
				...(filter.activeOnly ? [active] : []),
			];
			// Without conditions the WHERE still needs an expression, so it gets a 1, which is
			// true for each row.
			return ctx
				.sql<TranscriptionJob>(
					`SELECT * FROM transcription_jobs WHERE ${conditions.join(" AND ") || "1"} ORDER BY id DESC LIMIT ?`,
				)
				.all(...wanted.map(({ value }) => value), filter.limit ?? 50);
		},

		updateTranscriptionJob: (id: number, updates: JobUpdates): TranscriptionJob | null => {
			// Undefined leaves a column alone, while null is written and clears it. If no column
			// is left, the statement is skipped, as an UPDATE with nothing to set is a syntax
			// error.
			const columns = updatableColumns.filter((column) => updates[column] !== undefined);
			if (columns.length > 0) {
				ctx
					.sql(
						`UPDATE transcription_jobs SET ${columns.map((column) => `${column} = ?`).join(", ")} WHERE id = ?`,
					)
					.run(...columns.map((column) => updates[column]), id);
			}
			return getTranscriptionJobById(id);
		},

		// Picks and marks the row in a single statement, so two callers can't get the same job.
		// With nothing queued for the engine, min(id) is NULL, no row matches and the answer is
		// null.
		claimNextTranscriptionJob: (engine: TranscriptionJobEngine): TranscriptionJob | null =>
			ctx
				.sql<TranscriptionJob>(
					`UPDATE transcription_jobs
					SET status = 'processing', started_at = datetime('now'), progress_current = 0, progress_total = 1
					WHERE id = (SELECT min(id) FROM transcription_jobs WHERE status = 'queued' AND engine = ?)
					RETURNING *`,
				)
				.get(engine) ?? null,

		/**
		 * What the last run left in the middle is tried again, but not for ever: it may be what ended that run. One that got on
		 * isn't; a long recording may take several evenings.
		 */
		resetStuckTranscriptionJobs: (): number =>
			ctx.transaction(() => {
				// Both failing statements have to come before the last one, which queues all that
				// is still processing. A labelling job fails at its first interruption, whatever
				// its attempts.
				ctx.sql(`${fail} WHERE status = 'processing' AND kind = 'diarize'`).run("Interrupted");
				// With a limit of 3, a job without progress is queued again at 0, 1 and 2 attempts
				// and fails at 3.
				ctx
					.sql(`${fail} WHERE status = 'processing' AND attempts >= ? AND progress_current = 0`)
					.run("Interrupted repeatedly", MAX_JOB_ATTEMPTS);
				// SQLite works out all new values from the old row, so the attempts still see the
				// progress that the same statement sets to 0. From 2 attempts a job goes to 3
				// without progress, and back to 0 with some. Only the queued jobs are counted in
				// the answer, not the failed ones.
				return ctx
					.sql(
						`UPDATE transcription_jobs SET status = 'queued', started_at = NULL, progress_current = 0,
							progress_total = 0, error_message = NULL, notice = NULL,
							attempts = iif(progress_current = 0, attempts + 1, 0)
						WHERE status = 'processing'`,
					)
					.run().changes;
			}),

		// The age is rounded down and is at least one day, so 0.5 becomes '-1 days'. A job that
		// ended without a finish time is dated by its creation.
		pruneTranscriptionJobs: (maxAgeDays = TRANSCRIPTION_JOB_RETENTION_DAYS): number =>
			ctx
				.sql(
					`DELETE FROM transcription_jobs WHERE status IN ('completed', 'failed')
					AND datetime(coalesce(nullif(finished_at, ''), created_at)) < datetime('now', '-' || ? || ' days')`,
				)
				.run(String(Math.max(1, Math.floor(maxAgeDays)))).changes,

		// The status is checked in the UPDATE itself, so a job that was claimed in the meantime
		// stays untouched. That case and an unknown id give the same error. A cancelled job is
		// stored as failed.
		cancelQueuedTranscriptionJob: (id: number) => {
			const { changes } = ctx.sql(`${fail} WHERE id = ? AND status = 'queued'`).run("Cancelled", id);
			return changes > 0
				? { success: true as const, job: getTranscriptionJobById(id) as TranscriptionJob }
				: { success: false as const, error: "Job not found or not cancellable" };
		},

		/** Recordings whose words are still to come, also as the last run has left them: their sound is all there is of them. */
		listUnheardRecordings: (): number[] =>
			ctx
				.sql<{ id: number }>(
					`SELECT transcription_id AS id FROM transcription_jobs WHERE ${active}
					UNION SELECT id FROM transcriptions WHERE status = 'processing'`,
				)
				.all()
				.map(({ id }) => id),

		/** A capture that does its own work counts. */
		getActiveTranscriptionJobForTranscription: (transcriptionId: number): TranscriptionJob | null =>
			ctx
				.sql<TranscriptionJob>(
					`SELECT * FROM transcription_jobs WHERE transcription_id = ? AND ${active} ORDER BY id DESC LIMIT 1`,
				)
				.get(transcriptionId) ?? null,
	};
};
