import { randomUUID } from "node:crypto";
import { IN_LIST, idList, type StoreContext } from "#helpers/store/storeContext.ts";
import type { Flag, TranscriptionItem, TranscriptionStatus } from "#types/store.ts";
import type {
	PendingTranscriptionOptions,
	SaveTranscriptionOptions,
	StoredTranscription,
	TranscriptionOutcome,
} from "#types/storeResults.ts";

interface RecordingAudio {
	hasAudio: boolean | 0 | 1;
	audioDurationMs?: number | null;
	provider?: string | null;
	model?: string | null;
}

/** A recording without its words. */
interface RecordingFacts extends Pick<TranscriptionItem, "id" | "timestamp" | "audio_duration_ms"> {
	has_words: Flag;
	is_summarised: Flag | typeof ON_DEMAND;
}

/** In place of 1: no summary that comes by itself is about it, whatever is heard there later. */
const ON_DEMAND = 2;

/** Nobody waits for its words any more. */
export const HAS_ENDED = "(text <> '' OR status NOT IN ('pending', 'processing'))";
/** The note that its words stand in, and with which it goes: in the transcript, or in the text where they were pasted. */
export const OWNER = "coalesce(note_id, pasted_note_id)";

export type TranscriptionsStore = ReturnType<typeof transcriptionsStore>;

export const transcriptionsStore = (ctx: StoreContext) => {
	const find = (id: number) =>
		ctx.sql<TranscriptionItem>("SELECT * FROM transcriptions WHERE id = ?").get(id) ?? null;

	const saveTranscription = ctx.attempt(
		"Error saving transcription",
		"database",
		(
			text: string,
			rawText: string | null = null,
			options: SaveTranscriptionOptions & { timestamp?: string } = {},
		): StoredTranscription => {
			const { lastInsertRowid } = ctx
				.sql(
					`INSERT INTO transcriptions (text, raw_text, status, error_message, error_code, provider, model,
						client_transcription_id, group_id, note_id, timestamp)
						VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, coalesce(?, CURRENT_TIMESTAMP))`,
				)
				.run(
					text,
					rawText,
					options.status ?? "completed",
					options.errorMessage ?? null,
					options.errorCode ?? null,
					options.provider ?? null,
					options.model ?? null,
					options.clientTranscriptionId ?? randomUUID(),
					options.groupId ?? null,
					options.noteId ?? null,
					options.timestamp ?? null,
				);
			const id = Number(lastInsertRowid);
			return { id, success: true as const, transcription: find(id) as TranscriptionItem };
		},
	);

	const updateTranscriptionText = ctx.attempt(
		"Error updating transcription text",
		"database",
		(id: number, text: string, rawText: string | null) => {
			// Other words want another summary.
			ctx
				.sql(
					`UPDATE transcriptions SET text = ?, raw_text = ?,
						is_summarised = iif(is_summarised = ${ON_DEMAND}, ${ON_DEMAND}, is_summarised AND text = ?)
					WHERE id = ?`,
				)
				.run(text, rawText, text, id);
			return { success: true as const };
		},
	);

	/** A status written alone clears message and code. */
	const updateTranscriptionStatus = ctx.attempt(
		"Error updating transcription status",
		"database",
		(id: number, status: TranscriptionStatus, message: string | null = null, code: string | null = null) => {
			ctx
				.sql("UPDATE transcriptions SET status = ?, error_message = ?, error_code = ? WHERE id = ?")
				.run(status, message, code, id);
			return { success: true as const };
		},
	);

	/**
	 * Answers how many rows changed. What has reached the cloud stays as a tombstone, so that its deletion can be reported
	 * there. `which` is one of the fixed conditions below.
	 */
	const remove = (which: string, ...values: unknown[]): number =>
		ctx.transaction(() => {
			const entombed = ctx
				.sql(
					`UPDATE transcriptions SET deleted_at = datetime('now'), sync_status = 'pending'
					WHERE ${which} AND deleted_at IS NULL AND cloud_id IS NOT NULL`,
				)
				.run(...values);
			const deleted = ctx
				.sql(`DELETE FROM transcriptions WHERE ${which} AND cloud_id IS NULL`)
				.run(...values);
			return entombed.changes + deleted.changes;
		});

	return {
		saveTranscription,
		/** The row of a recording that has just ended: its audio is safe before any engine runs. */
		createPendingTranscription: (links: PendingTranscriptionOptions = {}) =>
			saveTranscription("", null, { ...links, status: "processing" }),

		finalizeTranscription: ctx.attempt(
			"Error finalizing transcription",
			"database",
			(id: number, outcome: TranscriptionOutcome = {}) => {
				const text = outcome.text ?? "";
				ctx.transaction(() => {
					updateTranscriptionText(id, text, outcome.rawText ?? text);
					updateTranscriptionStatus(
						id,
						outcome.status ?? "completed",
						outcome.errorMessage ?? null,
						outcome.errorCode ?? null,
					);
					ctx
						.sql(
							"UPDATE transcriptions SET provider = coalesce(?, provider), model = coalesce(?, model) WHERE id = ?",
						)
						.run(outcome.provider ?? null, outcome.model ?? null, id);
				});
				return { success: true as const, transcription: find(id) };
			},
			(id) => ({ id }),
		),
		updateTranscriptionText,
		updateTranscriptionStatus,
		/** Somebody has struck some of it out: nothing in it is new, and nowhere else are the former words. */
		shortenTranscription: ctx.attempt(
			"Error shortening a transcription",
			"database",
			(id: number, text: string): void => {
				ctx.sql("UPDATE transcriptions SET text = :text, raw_text = :text WHERE id = :id").run({ id, text });
			},
		),

		updateTranscriptionAudio: ctx.attempt(
			"Error updating transcription audio",
			"database",
			(id: number, { hasAudio, audioDurationMs, provider, model }: RecordingAudio) => {
				ctx
					.sql(
						`UPDATE transcriptions SET has_audio = ?, audio_duration_ms = ?, provider = ?, model = ?
						WHERE id = ?`,
					)
					.run(hasAudio ? 1 : 0, audioDurationMs ?? null, provider ?? null, model ?? null, id);
				return { success: true as const };
			},
		),

		clearAudioFlags: ctx.attempt(
			"Error clearing audio flags",
			"database",
			(ids?: readonly (number | string)[] | null) => {
				if (ids?.length)
					ctx.sql(`UPDATE transcriptions SET has_audio = 0 WHERE id ${IN_LIST}`).run(idList(ids));
				return { success: true as const };
			},
		),

		/** Only these recordings still have sound. */
		clearAudioFlagsExcept: ctx.attempt("Error clearing audio flags", "database", (ids: readonly number[]) =>
			ctx
				.sql<TranscriptionItem>(
					`UPDATE transcriptions SET has_audio = 0 WHERE has_audio = 1 AND id NOT ${IN_LIST} RETURNING *`,
				)
				.all(idList(ids)),
		),

		getTranscriptions: ctx.attempt("Error getting transcriptions", "database", (limit: number = 50) =>
			ctx
				.sql<TranscriptionItem>(
					"SELECT * FROM transcriptions WHERE deleted_at IS NULL ORDER BY timestamp DESC, id DESC LIMIT ?",
				)
				.all(limit),
		),

		/** Finds deleted recordings too. */
		getTranscriptionById: ctx.attempt("Error getting transcription by id", "database", find),

		hasLocalData: ctx.attemptOr(
			"Error checking local data",
			"database",
			() => false,
			() =>
				["transcriptions", "notes"].some((table) =>
					ctx.sql(`SELECT 1 FROM ${table} WHERE deleted_at IS NULL LIMIT 1`).get(),
				),
		),

		/** Recordings that the last run left in the middle. */
		resetStuckTranscriptions: (message = "Interrupted"): number =>
			ctx
				.sql(
					`UPDATE transcriptions SET status = 'failed', error_message = ?
					WHERE status = 'processing' AND deleted_at IS NULL`,
				)
				.run(message).changes,

		deleteTranscription: ctx.attempt("Error deleting transcription", "database", (id: number) => ({
			success: remove("id = ? AND deleted_at IS NULL", id) > 0,
			id,
		})),

		deleteTranscriptions: ctx.attempt(
			"Error deleting transcriptions",
			"database",
			(ids: readonly number[]): number =>
				Array.isArray(ids) && ids.length > 0 ? remove(`id ${IN_LIST}`, idList(ids)) : 0,
		),

		/** Of these notes; deleted ones too, but none that is still being recognised. */
		getEndedRecordings: ctx.attempt(
			"Error getting recordings of notes",
			"database",
			(noteIds: readonly number[]): number[] =>
				ctx
					.sql<{ id: number }>(`SELECT id FROM transcriptions WHERE ${OWNER} ${IN_LIST} AND ${HAS_ENDED}`)
					.all(idList(noteIds))
					.map(({ id }) => id),
		),
		/** Those that went out of sight with a deleted note, or with any. Answers which. */
		showRecordingsOfDeletedNotes: ctx.attempt(
			"Error getting recordings of deleted notes",
			"database",
			(noteId: number | null = null): number[] =>
				ctx
					.sql<{ id: number }>(
						`UPDATE transcriptions SET deleted_at = NULL
						WHERE deleted_at > '' AND ${OWNER} = coalesce(?, ${OWNER}) AND EXISTS (
							SELECT 1 FROM notes n WHERE n.id = ${OWNER} AND n.deleted_at = transcriptions.deleted_at
						) RETURNING id`,
					)
					.all(noteId)
					.map(({ id }) => id),
		),

		/**
		 * What no screen shows: dictations into other programs, or into notes that are gone, without sound. With `days`, only
		 * older ones. What an account has brought here belongs to its other computers, too.
		 */
		findUnseenDictations: ctx.attempt(
			"Error looking for old dictations",
			"database",
			(kept: readonly number[], days: number | null = null): number[] =>
				ctx
					.sql<{ id: number }>(
						`SELECT id FROM transcriptions
						WHERE cloud_id IS NULL AND deleted_at IS NULL AND id NOT ${IN_LIST}
							AND NOT EXISTS (SELECT 1 FROM notes n WHERE n.id = note_id AND n.deleted_at IS NULL)
							AND (:days IS NULL OR timestamp < datetime('now', '-' || :days || ' days'))`,
					)
					.all(idList(kept), { days: days === null ? null : String(days) })
					.map(({ id }) => id),
		),
		/** It goes with the note that got its words. */
		tieTranscriptionToNote: ctx.attempt(
			"Error tying a dictation to a note",
			"database",
			(id: number, noteId: number): void => {
				ctx.sql("UPDATE transcriptions SET pasted_note_id = ? WHERE id = ?").run(noteId, id);
			},
		),

		clearTranscriptions: ctx.attempt("Error clearing transcriptions", "database", () => ({
			cleared: remove("true"),
			success: true as const,
		})),

		markTranscriptionsInvalid: ctx.attempt(
			"Error marking transcriptions invalid",
			"database",
			(ids: readonly number[], invalid: unknown = true): number =>
				Array.isArray(ids) && ids.length > 0
					? ctx
							.sql(`UPDATE transcriptions SET is_invalid = ? WHERE deleted_at IS NULL AND id ${IN_LIST}`)
							.run(invalid ? 1 : 0, idList(ids)).changes
					: 0,
		),

		/** Newest first, those marked invalid included. */
		getTranscriptionsForNote: ctx.attempt(
			"Error getting transcriptions for note",
			"database",
			(noteId: number) =>
				ctx
					.sql<TranscriptionItem>(
						`SELECT * FROM transcriptions WHERE note_id = ? AND deleted_at IS NULL
						ORDER BY timestamp DESC, id DESC`,
					)
					.all(noteId),
		),

		/** The same without their words, which may be as long as a book. */
		getRecordingTimes: ctx.attempt("Error getting transcriptions for note", "database", (noteId: number) =>
			ctx
				.sql<RecordingFacts>(
					`SELECT id, timestamp, audio_duration_ms, text <> '' AS has_words, is_summarised FROM transcriptions
					WHERE note_id = ? AND deleted_at IS NULL ORDER BY timestamp DESC, id DESC`,
				)
				.all(noteId),
		),

		/** A summary has read them: the next one that comes by itself begins behind them. `isRead` false: it has new words to read. */
		markSummarised: ctx.attempt(
			"Error marking recordings",
			"database",
			(ids: readonly number[], isRead = true) => {
				ctx
					.sql(
						`UPDATE transcriptions SET is_summarised = ? WHERE id ${IN_LIST} AND (? OR is_summarised <> ${ON_DEMAND})`,
					)
					.run(Number(isRead), idList(ids), Number(isRead));
			},
		),

		/** Also those whose words are still to come, or are heard anew one day. */
		markAllSummarised: ctx.attempt("Error marking recordings", "database", () => {
			ctx
				.sql(`UPDATE transcriptions SET is_summarised = ${ON_DEMAND} WHERE is_summarised <> ${ON_DEMAND}`)
				.run();
		}),

		/** The last day's words in them are in no summary yet. Those of uploads are the note's text, and wait for none. */
		findNotesToSummarise: ctx.attempt("Error looking for missing summaries", "database", () =>
			ctx
				.sql<{ id: number }>(
					`SELECT DISTINCT n.id FROM transcriptions t JOIN notes n ON n.id = t.note_id
					WHERE t.deleted_at IS NULL AND t.timestamp > datetime('now', '-1 day')
						AND NOT t.is_summarised AND t.text <> '' AND n.deleted_at IS NULL AND n.auto_generate_brews = 1
						AND octet_length(n.transcript) > 2`,
				)
				.all()
				.map(({ id }) => id),
		),

		linkTranscriptionToNote: ctx.attempt(
			"Error linking transcription to note",
			"database",
			(transcriptionId: number, noteId: number | null) => {
				ctx.sql("UPDATE transcriptions SET note_id = ? WHERE id = ?").run(noteId, transcriptionId);
				return { success: true as const };
			},
		),
	};
};
