import type { conversations } from "#bridge/contract/conversations.ts";
import type { notes } from "#bridge/contract/notes.ts";
import type { HandlersOf } from "#bridge/define.ts";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import type { SearchThread } from "#helpers/chat/searchThread.ts";
import type { VectorIndex } from "#helpers/chat/semantic/vectorIndex.ts";
import type { DatabaseManager } from "#helpers/store/databaseManager.ts";
import type { Broadcasting } from "#helpers/windows/broadcast.ts";
import type { ConversationPreview } from "#types/chat.ts";
import type { NoteItem } from "#types/store.ts";
import { fuseRanks } from "#utils/chat/fuseRanks.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";

/** A note must come nearer than this to count as a hit. */
const MIN_NOTE_SCORE = 0.3;
const MAX_INDEXED_NOTES = 100_000;

export interface NotesSearchNeeds extends Pick<Broadcasting, "broadcastToWindows"> {
	searchThread: Pick<SearchThread, "ask">;
	databaseManager: Pick<DatabaseManager, "searchNotes" | "getNote" | "getNotes" | "getAgentConversation">;
	vectorIndex: Pick<VectorIndex, "isReady" | "search" | "searchConversations" | "reindexAll">;
}

/** The notes agent's tools, and search by meaning: while the index isn't ready, words alone are searched for. */
export function notesSearchHandlers(hub: NotesSearchNeeds) {
	const { databaseManager: store, vectorIndex: index } = hub;

	const searchByBoth = async (query: string, limit: number): Promise<NoteItem[]> => {
		const byWords = store.searchNotes(query, 2 * limit);
		const byMeaning = await index.search(query, 2 * limit);
		const near = byMeaning.filter(({ score }) => score > MIN_NOTE_SCORE);
		const ranked = fuseRanks(
			byWords.map(({ id }) => id),
			near.map(({ noteId }) => noteId),
		);
		return ranked.slice(0, limit).flatMap((id) => {
			const note = byWords.find((found) => found.id === id) ?? store.getNote(id);
			return note && !note.deleted_at ? [note] : [];
		});
	};
	const findConversations = async (query: string, limit?: number): Promise<ConversationPreview[]> => {
		const hits = await index.searchConversations(query, limit);
		return hits.flatMap(({ conversationId }) => {
			const conversation = store.getAgentConversation(conversationId);
			if (!conversation || conversation.deleted_at) return [];
			const { messages } = conversation;
			const last_message = messages.at(-1)?.content;
			return [{ ...conversation, message_count: messages.length, last_message }];
		});
	};

	return {
		notesAgentToolSchemas: () => hub.searchThread.ask("toolSchemas"),
		notesAgentCallTool: async (name, args, context) => {
			try {
				return await hub.searchThread.ask("callTool", name, args, context);
			} catch (error) {
				debugLogger.error("Notes agent tool failed", { tool: name, error: errorMessage(error) }, "agent");
				return { ok: false, error: `${name} failed` };
			}
		},

		searchSaid: (query) => hub.searchThread.ask("searchSaid", query),
		semanticSearchNotes: async (query, limit = 5) => {
			if (!index.isReady()) return store.searchNotes(query, limit);
			try {
				return await searchByBoth(query, limit);
			} catch (error) {
				debugLogger.warn("Semantic search failed, falling back to FTS5", errorMessage(error), "agent");
				return store.searchNotes(query, limit);
			}
		},
		semanticReindexAll: async () => {
			if (!index.isReady()) return { success: false, error: "Vector index not ready" };
			let indexed = 0;
			await index.reindexAll(store.getNotes(null, MAX_INDEXED_NOTES), (done, total) => {
				indexed = done;
				hub.broadcastToWindows("semantic-reindex-progress", { done, total });
			});
			return { success: true, indexed };
		},
		semanticSearchConversations: async (query, limit?: number) => {
			const found = await findConversations(query, limit).catch(() => []); // words may still find some
			return found.length > 0 ? found : hub.searchThread.ask("searchConversations", query, limit ?? 20);
		},
	} satisfies Partial<HandlersOf<typeof conversations> & HandlersOf<typeof notes>>;
}
