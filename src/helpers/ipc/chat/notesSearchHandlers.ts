import type { conversations } from "#bridge/contract/conversations.ts";
import type { notes } from "#bridge/contract/notes.ts";
import type { HandlersOf } from "#bridge/define.ts";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import type { SearchThread } from "#helpers/chat/searchThread.ts";
import type { DatabaseManager } from "#helpers/store/databaseManager.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";

/** The notes agent's tools, and search by meaning: as long as nothing knows meanings, it finds words. */
export const notesSearchHandlers = (hub: {
	searchThread: Pick<SearchThread, "ask">;
	databaseManager: Pick<DatabaseManager, "searchNotes">;
}) =>
	({
		notesAgentToolSchemas: () => hub.searchThread.ask("toolSchemas"),
		notesAgentCallTool: async (name, args, context) => {
			try {
				return await hub.searchThread.ask("callTool", name, args, context);
			} catch (error) {
				debugLogger.error("Notes agent tool failed", { tool: name, error: errorMessage(error) }, "agent");
				return { ok: false, error: `${name} failed` };
			}
		},
		semanticSearchNotes: (query, limit = 5) => hub.databaseManager.searchNotes(query, limit),
		semanticReindexAll: () => ({ success: false, error: "Vector index not ready" }),
		semanticSearchConversations: (query, limit = 20) =>
			hub.searchThread.ask("searchConversations", query, limit),
	}) satisfies Partial<HandlersOf<typeof conversations> & HandlersOf<typeof notes>>;
