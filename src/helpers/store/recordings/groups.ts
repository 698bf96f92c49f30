/*
 * Keeps groups of transcriptions: creates, lists, changes and closes them, and puts recordings
 * into them or takes them out. Deleting a group sets deleted_at, and the lists and changes here
 * pass over rows that have it. Updating, closing and deleting all go through `change`, which
 * answers with the row as it is afterwards. Creating a group first closes the active one, and a
 * recording belongs to a group by its group_id alone.
 */
import { randomUUID } from "node:crypto";
import { bindable, IN_LIST, idList, type StoreContext } from "#helpers/store/storeContext.ts";
import type { Saved } from "#types/result.ts";
import type { TranscriptionGroup, TranscriptionItem } from "#types/store.ts";
import type { GroupUpdates, GroupWithTranscriptions, StoredGroup } from "#types/storeResults.ts";

/**
 * These names are put into the text of the SQL, so no key of the given updates may get there
 * unless it is listed here.
 */
const editableColumns = [
	"title",
	"attributes",
	"ai_scope_instructions",
	"inference_scope",
	"auto_cleanup",
] as const satisfies (keyof GroupUpdates)[];

type GroupAnswer = Saved<"group", TranscriptionGroup>;

export type GroupsStore = ReturnType<typeof groupsStore>;

export const groupsStore = (ctx: StoreContext) => {
	// Has no condition on deleted_at, since deleteGroup answers with the row it has just marked.
	// The row comes without transcription_count.
	const bare = (id: number | bigint) =>
		ctx
			.sql<TranscriptionGroup>("SELECT * FROM transcription_groups WHERE id = ?")
			.get(id) as TranscriptionGroup;
	// Ends within its WHERE, so that callers can add "AND ..." or an ORDER BY. Deleted recordings
	// are not counted, and a group without any has 0.
	const counted = `SELECT g.*, (SELECT count(*) FROM transcriptions t
		WHERE t.group_id = g.id AND t.deleted_at IS NULL) AS transcription_count
		FROM transcription_groups g WHERE g.deleted_at IS NULL`;
	const live = "SELECT * FROM transcriptions WHERE deleted_at IS NULL";

	/** Changes a live group; `set` is one of the fixed texts of this file. */
	const change = (id: number, set: string, ...values: unknown[]): GroupAnswer => {
		// The values fill the placeholders of `set` in their order, and the id comes last, as in
		// the statement.
		const { changes } = ctx
			.sql(
				`UPDATE transcription_groups SET ${set}, updated_at = datetime('now') WHERE id = ? AND deleted_at IS NULL`,
			)
			.run(...values, id);
		// No change means that the id is unknown or its group already deleted; both get the same
		// answer.
		return changes > 0 ? { success: true, group: bare(id) } : { success: false, error: "Group not found" };
	};
	// Status and closing time are set together, for closeGroup and for the group that createGroup
	// closes.
	const close = "status = 'completed', closed_at = datetime('now')";

	// Stands outside the returned object because getGroupById calls it too.
	const getGroupTranscriptions = ctx.attempt(
		"Error getting group transcriptions",
		"database",
		(groupId: number) =>
			ctx.sql<TranscriptionItem>(`${live} AND group_id = ? ORDER BY timestamp DESC`).all(groupId),
	);

	return {
		/** Closes the group that was open: one at most is. */
		createGroup: ctx.attempt(
			"Error creating transcription group",
			"database",
			(title: string | null = null): StoredGroup => {
				// Both steps belong in one transaction: if the insert failed after a closing that
				// stayed, no group would be open.
				const id = ctx.transaction(() => {
					ctx
						.sql(
							`UPDATE transcription_groups SET ${close}, updated_at = datetime('now')
							WHERE status = 'active' AND deleted_at IS NULL`,
						)
						.run();
					// No status is given here, so the new row gets the default of the table.
					return ctx
						.sql("INSERT INTO transcription_groups (title, client_group_id) VALUES (?, ?)")
						.run(title, randomUUID()).lastInsertRowid;
				});
				// The row id may be a bigint, which the answer doesn't allow.
				return { id: Number(id), success: true as const, group: bare(id) };
			},
		),

		getActiveGroup: ctx.attempt(
			"Error getting active group",
			"database",
			() =>
				ctx
					.sql<TranscriptionGroup>(`${counted} AND status = 'active' ORDER BY created_at DESC LIMIT 1`)
					.get() ?? null,
		),

		getGroups: ctx.attempt("Error getting groups", "database", (limit: number = 50) =>
			ctx.sql<TranscriptionGroup>(`${counted} ORDER BY created_at DESC LIMIT ?`).all(limit),
		),

		getGroupById: ctx.attempt(
			"Error getting group by id",
			"database",
			(id: number): GroupWithTranscriptions | null => {
				const group = ctx.sql<TranscriptionGroup>(`${counted} AND id = ?`).get(id);
				// An unknown or deleted group gives null, and its recordings are not read.
				return group ? { ...group, transcriptions: getGroupTranscriptions(id) } : null;
			},
		),

		updateGroup: ctx.attempt(
			"Error updating group",
			"database",
			(id: number, updates: GroupUpdates): GroupAnswer => {
				// Undefined means "leave it", null is a value like others: { title: null,
				// auto_cleanup: undefined } changes the title alone. Keys that aren't listed are
				// passed over, and missing updates end in the error below.
				const columns = editableColumns.filter((column) => updates?.[column] !== undefined);
				if (columns.length === 0) return { success: false, error: "No valid fields to update" };
				const values = columns.map((column) => bindable(updates[column]));
				// A title and an inference_scope give "title = ?, inference_scope = ?". Names and
				// values both follow `columns`, so they can't get out of step.
				return change(id, columns.map((column) => `${column} = ?`).join(", "), ...values);
			},
		),

		closeGroup: ctx.attempt("Error closing group", "database", (id: number) => change(id, close)),

		/** Its recordings keep their group. */
		deleteGroup: ctx.attempt("Error deleting group", "database", (id: number) =>
			change(id, "deleted_at = datetime('now')"),
		),

		assignTranscriptionToGroup: ctx.attempt(
			"Error assigning transcription to group",
			"database",
			(transcriptionId: number, groupId: number | null = null) => {
				// A null group takes the recording out of its group. SQLite counts rows that
				// matched, even if the value was the same, so assigning the same group twice
				// succeeds both times.
				const { changes } = ctx
					.sql("UPDATE transcriptions SET group_id = ? WHERE id = ? AND deleted_at IS NULL")
					.run(groupId, transcriptionId);
				if (changes === 0) return { success: false as const, error: "Transcription not found" };
				// Read after the update, so that the answer has the new group_id.
				const transcription = ctx.sql<TranscriptionItem>(`${live} AND id = ?`).get(transcriptionId);
				return { success: true as const, transcription: transcription as TranscriptionItem };
			},
		),

		assignTranscriptionsToGroup: ctx.attempt(
			"Error assigning transcriptions to group",
			"database",
			(ids: readonly number[], groupId: number | null = null): number =>
				Array.isArray(ids) && ids.length > 0
					? ctx
							.sql(`UPDATE transcriptions SET group_id = ? WHERE deleted_at IS NULL AND id ${IN_LIST}`)
							.run(groupId, idList(ids)).changes
					: 0,
		),

		getGroupTranscriptions,

		getLatestTranscriptionForGroup: ctx.attempt(
			"Error getting latest transcription for group",
			"database",
			(groupId: number) =>
				ctx
					.sql<Pick<TranscriptionItem, "timestamp">>(
						`SELECT timestamp FROM transcriptions WHERE group_id = ? AND deleted_at IS NULL
						ORDER BY timestamp DESC LIMIT 1`,
					)
					.get(groupId) ?? null,
		),

		getTranscriptionsWithoutGroup: ctx.attempt(
			"Error getting ungrouped transcriptions",
			"database",
			(limit: number = 50) =>
				ctx.sql<TranscriptionItem>(`${live} AND group_id IS NULL ORDER BY timestamp DESC LIMIT ?`).all(limit),
		),

		getLastTranscriptionTimestamp: ctx.attemptOr(
			"Error getting last transcription timestamp",
			"database",
			() => null,
			() =>
				ctx
					.sql<{ last: string | null }>(
						"SELECT max(timestamp) AS last FROM transcriptions WHERE deleted_at IS NULL",
					)
					.get()?.last ?? null,
		),
	};
};
