import type { conversations } from "#bridge/contract/conversations.ts";
import { fromPage, type HandlersOf } from "#bridge/define.ts";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import type { VectorIndex } from "#helpers/chat/semantic/vectorIndex.ts";
import type { DeletedNotes } from "#helpers/notes/deletedNotes.ts";
import type { DatabaseManager } from "#helpers/store/databaseManager.ts";
import { tellOthers } from "#helpers/windows/broadcast.ts";
import type { ConversationChange } from "#types/chat.ts";
import type { ShellPage, ShellWindows } from "#types/shell.ts";
import { inBackground } from "#utils/lib/inBackground.ts";

/** After so many messages a conversation's place in the index is brought up to date. */
const INDEX_EVERY = 3;

export interface ConversationsNeeds {
	databaseManager: DatabaseManager;
	deletedNotes: Pick<DeletedNotes, "tidyLog">;
	windows: Pick<ShellWindows, "broadcast">;
	vectorIndex: Pick<VectorIndex, "isReady" | "upsertConversationChunks" | "deleteConversationChunks">;
}

/** Chats with the notes agent, which can be open in two windows at once. */
export const conversationsHandlers = (hub: ConversationsNeeds) => {
	const { databaseManager: store } = hub;

	const tell = (sender: ShellPage, id: number, change: ConversationChange["change"]) => {
		const conversationId = Number.isInteger(Number(id)) && Number(id) > 0 ? Number(id) : null;
		tellOthers(hub.windows, sender, "agent-conversation-changed", { conversationId, change });
	};
	const changing = <A extends [id: number, ...rest: unknown[]], R>(
		change: ConversationChange["change"],
		run: (...args: A) => R,
	) =>
		fromPage((page, ...args: A) => {
			const answer = run(...args);
			tell(page, args[0], change);
			return answer;
		});

	return {
		getAgentConversations: store.getAgentConversations,
		getAgentConversation: store.getAgentConversation,
		getAgentMessages: store.getAgentMessages,
		getAgentConversationsWithPreview: store.getAgentConversationsWithPreview,
		searchAgentConversations: store.searchAgentConversations,
		getConversationsForNote: store.getConversationsForNote,
		updateAgentConversationCloudId: store.updateAgentConversationCloudId,

		createAgentConversation: fromPage((page, title, noteId) => {
			const conversation = store.createAgentConversation(title, noteId);
			tell(page, conversation.id, "created");
			return conversation;
		}),
		updateAgentConversationTitle: changing("renamed", store.updateAgentConversationTitle),
		archiveAgentConversation: changing("archived", store.archiveAgentConversation),
		unarchiveAgentConversation: changing("unarchived", store.unarchiveAgentConversation),
		deleteAgentConversation: changing("deleted", (id: number) => {
			const deleted = store.deleteAgentConversation(id);
			store.emptyDeletedConversation(id); // nothing brings it back
			hub.deletedNotes.tidyLog();
			inBackground(debugLogger, "Taking a chat out of the index", () =>
				hub.vectorIndex.deleteConversationChunks(id),
			);
			return deleted;
		}),
		addAgentMessage: changing("message", (...message: Parameters<typeof store.addAgentMessage>) => {
			const stored = store.addAgentMessage(...message);
			if (hub.vectorIndex.isReady()) {
				const conversation = store.getAgentConversation(stored.conversation_id);
				if (conversation && conversation.messages.length % INDEX_EVERY === 0) {
					inBackground(
						debugLogger,
						"Indexing a chat",
						hub.vectorIndex.upsertConversationChunks(conversation),
					);
				}
			}
			return stored;
		}),
	} satisfies Partial<HandlersOf<typeof conversations>>;
};
