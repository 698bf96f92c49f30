/*
 * Stores chats and their messages, and finds them again by recency, by note or by words. Writes to
 * the chat row mostly go through one builder of UPDATE statements, and lists with a preview share
 * one query that takes a condition. `updated_at` decides the order of the chat lists, so a write
 * that sets it moves the chat to the top. A chat marked as deleted stays out of the lists and the
 * search but can still be read by id; emptying it is a separate step, which also follows when a
 * message arrives after the deletion.
 */
import { randomUUID } from "node:crypto";
import type {
	AgentConversationItem,
	AgentMessageItem,
	AgentMessageMetadata,
	AgentMessageRole,
	ConversationPreview,
	ConversationWithMessages,
	NoteConversation,
} from "#types/chat.ts";
import type { ChatContextMessage } from "#types/store.ts";
import { joinFound } from "#utils/notes/joinFound.ts";
import { typedWords } from "#utils/notes/typedWords.ts";
import type { StoreContext } from "./storeContext.ts";

export type ConversationsStore = ReturnType<typeof conversationsStore>;

/** Chats with the notes agent. Deleting one only marks it; its messages stay with it. */
export const conversationsStore = (ctx: StoreContext) => {
	// Has no filter on deletion, which addAgentMessage relies on to notice that a chat is already
	// deleted.
	const find = (id: number) =>
		ctx.sql<AgentConversationItem>("SELECT * FROM agent_conversations WHERE id = ?").get(id) ?? null;
	/** Answers how many rows changed. `set` is one of the texts below. */
	const change = (failure: string, set: string) =>
		ctx.attempt(
			failure,
			"database",
			(id: number, ...values: (string | null)[]): number =>
				ctx.sql(`UPDATE agent_conversations SET ${set} WHERE id = ?`).run(...values, id).changes,
		);
	// Refers to the chat as `c`, so a query that uses this text must give its conversations that
	// alias.
	const messageCount =
		"(SELECT count(*) FROM agent_messages m WHERE m.conversation_id = c.id) AS message_count";

	/** The conversations are picked first, so that only theirs are the last messages that are looked up. */
	const previews = (condition: string, ...values: unknown[]) =>
		ctx
			.sql<ConversationPreview>(
				`SELECT c.id, c.title, c.created_at, c.updated_at, c.archived_at, c.cloud_id, ${messageCount},
					last.content AS last_message, last.role AS last_message_role
				FROM (SELECT * FROM agent_conversations c WHERE deleted_at IS NULL AND ${condition}
					ORDER BY updated_at DESC LIMIT ? OFFSET ?) c
				LEFT JOIN agent_messages last ON last.id = (SELECT m.id FROM agent_messages m
					WHERE m.conversation_id = c.id ORDER BY m.created_at DESC, m.id DESC LIMIT 1)
				ORDER BY c.updated_at DESC`,
			)
			.all(...values);

	// The id settles the order of messages with equal times, so a question and a quick answer
	// don't swap places.
	const getAgentMessages = ctx.attempt("Error getting agent messages", "database", (conversationId: number) =>
		ctx
			.sql<AgentMessageItem>("SELECT * FROM agent_messages WHERE conversation_id = ? ORDER BY created_at, id")
			.all(conversationId),
	);

	// The new title fills the first placeholder and the id the last, although callers pass the id
	// first.
	const rename = change("Error updating agent conversation title", "title = ?, updated_at = datetime('now')");
	// Leaves `updated_at` alone, so archiving and unarchiving don't move a chat in the lists.
	const archive = change("Error archiving agent conversation", "archived_at = datetime('now')");
	const unarchive = change("Error unarchiving agent conversation", "archived_at = NULL");
	const setCloudId = change("Error updating agent conversation cloud_id", "cloud_id = ?");
	// 'pending' puts the row among the deletions to report to the cloud, provided it has a cloud
	// id. Without it a chat already synced would be deleted here alone.
	const remove = change(
		"Error deleting agent conversation",
		"deleted_at = datetime('now'), updated_at = datetime('now'), sync_status = 'pending'",
	);

	// Clears just the title; the deletion mark, cloud id and sync state remain for reporting the
	// deletion.
	const empty = change("Error emptying agent conversation", "title = ''");
	/** Its row stays without a word: other computers have to hear of the deletion. */
	const emptyDeleted = (id: number): void =>
		ctx.transaction(() => {
			// Removes the messages for good, in one transaction with the title, so no half emptied
			// chat is left. It doesn't check that the chat is marked as deleted; that is up to the
			// caller.
			ctx.sql("DELETE FROM agent_messages WHERE conversation_id = ?").run(id);
			empty(id);
		});

	return {
		createAgentConversation: ctx.attempt(
			"Error creating agent conversation",
			"database",
			(title: string | null = "Untitled", noteId: number | null = null) =>
				ctx
					.sql<AgentConversationItem>(
						`INSERT INTO agent_conversations (title, note_id, client_conversation_id) VALUES (?, ?, ?)
						RETURNING *`,
					)
					.get(title ?? "Untitled", noteId, randomUUID()) as AgentConversationItem,
		),

		addAgentMessage: ctx.attempt(
			"Error adding agent message",
			"database",
			(
				conversationId: number,
				role: AgentMessageRole,
				content: string,
				metadata: AgentMessageMetadata | null = null,
			) =>
				ctx.transaction(() => {
					// RETURNING gives the stored row with its id and defaults. Null metadata stays
					// null, where stringifying it would store the text "null". A role that the
					// table's CHECK refuses raises an error and undoes the whole call.
					const message = ctx
						.sql<AgentMessageItem>(
							`INSERT INTO agent_messages (conversation_id, role, content, metadata) VALUES (?, ?, ?, ?)
							RETURNING *`,
						)
						.get(conversationId, role, content, metadata && JSON.stringify(metadata));
					// Wipes the message just inserted along with any others, so a late answer
					// leaves no words in a deleted chat. The row in `message` was read before that
					// and can still be returned. emptyDeleted opens its own transaction inside
					// this one.
					if (find(conversationId)?.deleted_at) emptyDeleted(conversationId); // an answer that ends later
					// Moves the chat to the top of the lists, as a new message counts as a change.
					ctx
						.sql("UPDATE agent_conversations SET updated_at = datetime('now') WHERE id = ?")
						.run(conversationId);
					return message as AgentMessageItem;
				}),
		),

		/** Finds archived and deleted ones too. */
		getAgentConversation: ctx.attempt(
			"Error getting agent conversation",
			"database",
			(id: number): ConversationWithMessages | null => {
				// An unknown id gives null, and then the messages aren't queried.
				const conversation = find(id);
				return conversation && { ...conversation, messages: getAgentMessages(id) };
			},
		),
		getAgentMessages,

		getAgentConversations: ctx.attempt(
			"Error getting agent conversations",
			"database",
			(limit: number = 50) =>
				ctx
					.sql<AgentConversationItem>(
						"SELECT * FROM agent_conversations WHERE deleted_at IS NULL ORDER BY updated_at DESC LIMIT ?",
					)
					.all(limit),
		),

		/** Either the active ones or the archived ones. */
		getAgentConversationsWithPreview: ctx.attempt(
			"Error getting agent conversations with preview",
			"database",
			(limit: number = 50, offset: number = 0, includeArchived: boolean = false) =>
				previews(`archived_at IS ${includeArchived ? "NOT NULL" : "NULL"}`, limit, offset),
		),

		/** All words must occur, as in notes; one may stand in the title and another in a message. Whoever types a title wants that chat. */
		searchAgentConversations: ctx.attempt(
			"Error searching agent conversations",
			"database",
			(query: string | null, limit: number = 20) => {
				// The words travel as a JSON array in one parameter, so the SQL stays the same for
				// any number of words and json_each turns them into rows.
				const words = JSON.stringify(typedWords(query ?? ""));
				// Reads as "there is no word that the title lacks". The bracket after NOT EXISTS
				// is left open on purpose: the first search closes it at once, the second adds a
				// further condition before closing it. With no words at all there is nothing to
				// lack, so each unarchived, undeleted chat matches.
				const isMissing =
					"archived_at IS NULL AND NOT EXISTS (SELECT 1 FROM json_each(?) word WHERE NOT says(c.title, word.value)";
				// Values are bound in the order of their placeholders: the words inside the
				// condition, then LIMIT, then OFFSET.
				const titled = previews(`${isMissing})`, words, limit, 0);
				// A full page of title matches makes the costlier look through the messages
				// needless.
				if (titled.length === limit) return titled;
				// Now a word is lacking only if neither the title nor any message says it. For
				// "yes chat", a chat titled "Chat 1" with a message "Yes" matches here but not
				// above.
				const said = previews(
					`${isMissing} AND NOT EXISTS (SELECT 1 FROM agent_messages m
						WHERE m.conversation_id = c.id AND says(m.content, word.value)))`,
					words,
					limit,
					0,
				);
				// Chats from the first search meet this wider condition too, so both lists can
				// hold the same chat. Title matches are passed first, as they have to come before
				// newer chats that merely mention the words.
				return joinFound(titled, said, limit);
			},
		),

		getConversationsForNote: ctx.attempt(
			"Error getting conversations for note",
			"database",
			(noteId: number, limit: number = 20) =>
				ctx
					.sql<NoteConversation>(
						`SELECT c.id, c.title, c.created_at, c.updated_at, ${messageCount} FROM agent_conversations c
						WHERE c.note_id = ? AND c.deleted_at IS NULL ORDER BY c.updated_at DESC LIMIT ?`,
					)
					.all(noteId, limit),
		),

		/** How the note's latest three conversations begin, interleaved by time. */
		getChatContextForNote: ctx.attempt(
			"Error getting chat context for note",
			"notes",
			(noteId: number, maxMessages: number = 40) =>
				ctx
					.sql<ChatContextMessage>(
						`SELECT role, content, created_at FROM agent_messages WHERE conversation_id IN (
							SELECT id FROM agent_conversations WHERE note_id = ? AND deleted_at IS NULL
							ORDER BY updated_at DESC LIMIT 3)
						ORDER BY created_at, id LIMIT ?`,
					)
					.all(noteId, maxMessages),
		),

		// Answers success even if no chat has this id; the count from `rename` is dropped. The
		// archive, unarchive and cloud id methods do the same.
		updateAgentConversationTitle: (id: number, title: string) => {
			rename(id, title);
			return { success: true as const };
		},
		archiveAgentConversation: (id: number) => {
			archive(id);
			return { success: true as const };
		},
		unarchiveAgentConversation: (id: number) => {
			unarchive(id);
			return { success: true as const };
		},
		updateAgentConversationCloudId: (id: number, cloudId: string | null) => {
			setCloudId(id, cloudId);
			return { success: true as const };
		},
		// Here the count is used, so an unknown id answers false. Deleting a chat twice answers
		// true again, as the UPDATE doesn't look at the earlier mark.
		deleteAgentConversation: (id: number) => ({ success: remove(id) > 0 }),
		emptyDeletedConversation: emptyDeleted,
	};
};
