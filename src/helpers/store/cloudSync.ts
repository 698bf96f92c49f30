/*
 * Exchanges notes, folders, conversations and transcriptions with their cloud copies, using a
 * client id to recognise a row on both sides. One generic helper builds the shared operations for
 * a table, and the returned store adds the column mapping of each kind. Rows marked pending are
 * read for sending and then marked synced with their cloud id; rows from the cloud are upserted
 * and count as synced at once. Deletions are marked first and removed for good by a separate hard
 * delete. Where several tables change together, a transaction keeps them in step.
 */
import type { AgentConversationItem } from "#types/chat.ts";
import type {
	CloudConversation,
	CloudFolder,
	CloudMessage,
	CloudNote,
	CloudTranscription,
} from "#types/cloudSync.ts";
import type { NoteItem, TranscriptionItem, WorkspaceItem } from "#types/store.ts";
import { formatStoreTime } from "#utils/store/formatStoreTime.ts";
import { parseStoreTime } from "#utils/store/parseStoreTime.ts";
import type { MirroredPreferences } from "./preferences.ts";
import type { StoreContext } from "./storeContext.ts";

/**
 * Keys are column names and are put into the SQL text itself, so they must be literals of this
 * code and never names taken from cloud data. The values are bound as parameters.
 */
type Values = Record<string, string | number | null>;

export type CloudSyncStore = ReturnType<typeof cloudSyncStore>;

/**
 * What of the user's data has reached their account's cloud, and what came from there. A row is the same on every
 * device by its client id.
 */
export const cloudSyncStore = (
	ctx: StoreContext,
	preferences: Pick<MirroredPreferences, "defaultAutoGenerateBrews">,
) => {
	/** `what` names the rows in the log. */
	const synced = <Item>(table: string, clientId: string, what: string) => {
		// Gives back a function to call later, not the rows. Live rows and deleted ones are kept
		// apart by `condition`; a deleted row without a cloud id is in neither list, as the cloud
		// has nothing to delete.
		const select = (operation: string, condition: string) =>
			ctx.attempt(`Error getting pending ${operation}`, "database", () =>
				ctx.sql<Item>(`SELECT * FROM ${table} WHERE sync_status = 'pending' AND ${condition}`).all(),
			);
		// Deleted rows are found too, as `deleted_at` isn't checked.
		const find = (id: string) =>
			ctx.sql<Item>(`SELECT * FROM ${table} WHERE ${clientId} = ?`).get(id) as Item | undefined;
		const names = (values: Values) => Object.keys(values);
		return {
			pending: select(`${what}s`, "deleted_at IS NULL"),
			pendingDeletes: select(`${what} deletes`, "deleted_at IS NOT NULL AND cloud_id IS NOT NULL"),
			byClientId: ctx.attempt(
				`Error getting ${what} by client id`,
				"database",
				(id: string): Item | null => find(id) ?? null,
			),
			markSynced: ctx.attempt(`Error marking ${what} synced`, "database", (id: number, cloudId: string) => {
				// Takes the row out of both pending lists, whose queries ask for 'pending'. The
				// answer is success even when no row has this id.
				ctx.sql(`UPDATE ${table} SET sync_status = 'synced', cloud_id = ? WHERE id = ?`).run(cloudId, id);
				return { success: true as const };
			}),
			/** `first` is written only when the row is new here. */
			upsert: (id: string, values: Values, first: Values): Item => {
				// A null must not reach the insert: SQLite treats NULLs in a unique column as
				// different, so no conflict would be met, and find couldn't read the row back,
				// since nothing equals NULL.
				if (!id) throw new Error(`A ${what} from the cloud has no client id`);
				// The insert takes all of these columns, but the update takes those of `values`. A
				// note's `created_at` is in `first`, so a known note keeps its own.
				const all = { ...values, ...first, sync_status: "synced", [clientId]: id };
				// For `values` of { title, content } the update part reads "title =
				// excluded.title, content = excluded.content", where `excluded` is the row that
				// couldn't be inserted. ON CONFLICT needs a unique index on the client id column.
				ctx
					.sql(
						`INSERT INTO ${table} (${names(all).join(", ")})
						VALUES (${names(all)
							.map((name) => `:${name}`)
							.join(", ")})
						ON CONFLICT (${clientId}) DO UPDATE SET sync_status = 'synced',
							${names(values)
								.map((name) => `${name} = excluded.${name}`)
								.join(", ")}`,
					)
					.run(all);
				// Read back by client id, because callers need the local id and the columns that
				// the update left alone.
				return find(id) as Item;
			},
			// Removes the row itself, whatever its sync state, and answers false when there was
			// none. It has no error wrapper of its own; the methods that call it bring theirs.
			remove: (id: number): boolean => ctx.sql(`DELETE FROM ${table} WHERE id = ?`).run(id).changes > 0,
		};
	};
	// The table and column names below are fixed texts that end up in the SQL. The last argument
	// appears in error texts.
	const notes = synced<NoteItem>("notes", "client_note_id", "note");
	const folders = synced<WorkspaceItem>("folders", "client_folder_id", "folder");
	const conversations = synced<AgentConversationItem>(
		"agent_conversations",
		"client_conversation_id",
		"conversation",
	);
	const transcriptions = synced<TranscriptionItem>(
		"transcriptions",
		"client_transcription_id",
		"transcription",
	);

	// In the mappings `??` keeps 0 and empty text while `||` turns them into null or a default: a
	// diarization flag of 0 stays 0, a duration of 0 becomes null. The local folder id of a note
	// is stored as given, so the caller has to translate the cloud's folder before the call. A
	// missing time becomes the present one.
	return {
		getPendingNotes: notes.pending,
		getPendingNoteDeletes: notes.pendingDeletes,
		getNoteByClientId: notes.byClientId,
		markNoteSynced: notes.markSynced,
		upsertNoteFromCloud: ctx.attempt(
			"Error upserting note from cloud",
			"database",
			(note: CloudNote, localFolderId: number | null) =>
				notes.upsert(
					note.client_note_id,
					{
						cloud_id: note.id,
						title: note.title ?? null,
						content: note.content ?? null,
						enhanced_content: note.enhanced_content || null,
						enhancement_prompt: note.enhancement_prompt || null,
						enhanced_at_content_hash: note.enhanced_at_content_hash || null,
						transcript: note.transcript || null,
						participants: note.participants || null,
						calendar_event_id: note.calendar_event_id || null,
						folder_id: localFolderId,
						diarization_enabled: note.diarization_enabled ?? null,
						expected_speaker_count: note.expected_speaker_count ?? null,
						updated_at: toStoredTime(note.updated_at),
					},
					{
						note_type: note.note_type || "personal",
						source_file: note.source_file || null,
						audio_duration_seconds: note.audio_duration_seconds || null,
						auto_generate_brews: preferences.defaultAutoGenerateBrews,
						created_at: toStoredTime(note.created_at),
					},
				),
		),
		markNoteSyncError: ctx.attempt("Error marking note sync error", "database", (id: number) => {
			// An 'error' note is in neither pending list, so it isn't offered for sending again
			// until its status changes. An upsert from the cloud also ends this state by setting
			// 'synced'.
			ctx.sql("UPDATE notes SET sync_status = 'error' WHERE id = ?").run(id);
			return { success: true as const };
		}),
		hardDeleteNote: ctx.attempt("Error hard deleting note", "database", (id: number) => ({
			success: notes.remove(id),
			id,
		})),

		getPendingFolders: folders.pending,
		getPendingFolderDeletes: folders.pendingDeletes,
		getFolderByClientId: folders.byClientId,
		markFolderSynced: folders.markSynced,
		getFolderIdMap: ctx.attempt("Error getting folder id map", "database", () =>
			ctx.sql<WorkspaceItem>("SELECT * FROM folders WHERE deleted_at IS NULL").all(),
		),
		upsertFolderFromCloud: ctx.attempt(
			"Error upserting folder from cloud",
			"database",
			(folder: CloudFolder) =>
				folders.upsert(
					folder.client_folder_id,
					{
						cloud_id: folder.id,
						name: folder.name,
						sort_order: folder.sort_order || 0,
						updated_at: toStoredTime(folder.updated_at || folder.created_at),
					},
					{ is_default: folder.is_default ? 1 : 0, created_at: toStoredTime(folder.created_at) },
				),
		),
		/** Names the notes that went with it, so that what was made from them can go too. */
		hardDeleteFolder: ctx.attempt("Error hard deleting folder", "database", (id: number) =>
			ctx.transaction(() => {
				// The name has to be read before the folder's row is gone. An unknown id gives
				// null.
				const name = ctx.sql<{ name: string }>("SELECT name FROM folders WHERE id = ?").get(id)?.name ?? null;
				// RETURNING hands over the ids of the deleted notes, which couldn't be asked for
				// afterwards. Notes already marked as deleted go as well.
				const removed = ctx.sql<{ id: number }>("DELETE FROM notes WHERE folder_id = ? RETURNING id").all(id);
				// `success` speaks of the folder's row alone, not of its notes.
				return { success: folders.remove(id), id, noteIds: removed.map((note) => note.id), name };
			}),
		),

		getPendingConversations: conversations.pending,
		getPendingConversationDeletes: conversations.pendingDeletes,
		getConversationByClientId: conversations.byClientId,
		markConversationSynced: conversations.markSynced,
		/** The cloud's messages replace the local ones. */
		upsertConversationFromCloud: ctx.attempt(
			"Error upserting conversation from cloud",
			"database",
			(cloud: CloudConversation, messages: readonly CloudMessage[]) =>
				ctx.transaction(() => {
					// Runs inside the transaction, so a message that can't be stored undoes a new
					// or changed conversation too. A missing title becomes "Untitled" and
					// overwrites the local one.
					const conversation = conversations.upsert(
						cloud.client_conversation_id,
						{
							cloud_id: cloud.id ?? null,
							title: cloud.title ?? "Untitled",
							note_id: cloud.note_id ?? null,
							updated_at: toStoredTime(cloud.updated_at),
						},
						{ created_at: toStoredTime(cloud.created_at) },
					);
					// Messages hang on the local number of the conversation, which the upsert has
					// just returned, not on the cloud's id. An empty message list therefore leaves
					// the conversation without messages.
					ctx.sql("DELETE FROM agent_messages WHERE conversation_id = ?").run(conversation.id);
					// These defaults stand in for left out fields; an explicit null isn't replaced
					// and goes to the insert as it is. Inserting in list order gives rising ids,
					// which settle the order of messages with equal times.
					for (const { role = "user", content = "", metadata, created_at } of messages) {
						ctx
							.sql(
								`INSERT INTO agent_messages (conversation_id, role, content, metadata, created_at)
								VALUES (?, ?, ?, ?, ?)`,
							)
							.run(
								conversation.id,
								role,
								content,
								metadata ? JSON.stringify(metadata) : null,
								toStoredTime(created_at),
							);
					}
					return conversation;
				}),
		),
		hardDeleteConversation: ctx.attempt("Error hard deleting conversation", "database", (id: number) =>
			ctx.transaction(() => {
				// Both deletions share a transaction, so a failure of the second can't leave a
				// conversation stripped of its messages. The answer depends on the conversation's
				// row, not on how many messages went.
				ctx.sql("DELETE FROM agent_messages WHERE conversation_id = ?").run(id);
				return { success: conversations.remove(id) };
			}),
		),

		getPendingTranscriptions: transcriptions.pending,
		getPendingTranscriptionDeletes: transcriptions.pendingDeletes,
		getTranscriptionByClientId: transcriptions.byClientId,
		markTranscriptionSynced: transcriptions.markSynced,
		upsertTranscriptionFromCloud: ctx.attempt(
			"Error upserting transcription from cloud",
			"database",
			(cloud: CloudTranscription) =>
				transcriptions.upsert(
					cloud.client_transcription_id,
					{
						cloud_id: cloud.id,
						text: cloud.text ?? "",
						raw_text: cloud.raw_text || null,
						status: cloud.status || "completed",
					},
					{ created_at: toStoredTime(cloud.created_at) },
				),
		),
		hardDeleteTranscription: ctx.attempt("Error hard deleting transcription", "database", (id: number) => ({
			success: transcriptions.remove(id),
			id,
		})),
	};
};

/** The cloud writes ISO text. */
const toStoredTime = (time?: string | null): string =>
	formatStoreTime(time ? parseStoreTime(time) : new Date());
