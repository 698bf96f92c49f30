/*
 * Carries conversations with their messages between the local store and the cloud. Whether pending
 * or asked for singly, a conversation takes the same steps: it is read by its id, sent, read again
 * and then marked. Pulling is left to the shared pull routine, which gets callbacks to list, find,
 * store and remove.
 */
import type { ConversationWithMessages } from "#types/chat.ts";
import { isAsSent, pull, type SyncNeeds, tryEach } from "./syncSteps.ts";

const SYNC_BATCH_SIZE = 50;

/**
 * The messages go as the full list, not as a difference. Stored metadata is JSON text and leaves
 * as an object; text that can't be parsed throws before the request is made.
 */
const changedConversation = ({ title, updated_at, messages }: ConversationWithMessages) => ({
	title,
	updated_at,
	messages: messages.map(({ role, content, metadata }) => ({
		role,
		content,
		metadata: metadata && (JSON.parse(metadata) as object),
	})),
});
const newConversation = (conversation: ConversationWithMessages) => ({
	client_conversation_id: conversation.client_conversation_id || String(conversation.id),
	...changedConversation(conversation),
	created_at: conversation.created_at,
});

export function conversationSync({ bridge, cloud: { conversationsApi }, storage }: SyncNeeds) {
	const push = async (conversation: ConversationWithMessages): Promise<string> => {
		const { cloud_id } = conversation;
		if (!cloud_id) return (await conversationsApi.create(newConversation(conversation))).id;
		await conversationsApi.update(cloud_id, changedConversation(conversation));
		return cloud_id;
	};
	const pushAndMark = async ({ id }: { id: number }) => {
		const conversation = await bridge.getAgentConversation(id);
		if (!conversation) return;
		const cloudId = await push(conversation);
		// Read again because a message may be added during the request. Then the conversation
		// isn't marked as synced, but a newly created one still gets its cloud id, so that the
		// next push updates it instead of creating a second.
		const isDone = isAsSent(conversation, await bridge.getAgentConversation(id));
		if (isDone) await bridge.markConversationSynced?.(id, cloudId);
		else if (!conversation.cloud_id) await bridge.updateAgentConversationCloudId(id, cloudId);
	};

	return {
		pushPendingConversations: async (): Promise<void> =>
			tryEach(await bridge.getPendingConversations?.(), "Conversation sync failed:", pushAndMark),
		pushConversationDeletes: async (): Promise<void> =>
			tryEach(
				await bridge.getPendingConversationDeletes?.(),
				"Conversation delete sync failed:",
				async (conversation) => {
					if (!conversation.cloud_id) return;
					// The cloud comes first: if it refuses, the local row stays and the deletion
					// isn't forgotten.
					await conversationsApi.delete(conversation.cloud_id);
					await bridge.hardDeleteConversation?.(conversation.id);
				},
			),
		pullConversations: (): Promise<void> =>
			pull(
				{
					kind: "conversations",
					pageSize: SYNC_BATCH_SIZE,
					failure: "Conversation pull failed:",
					list: async (page) => (await conversationsApi.list({ ...page, include: "messages" })).conversations,
					find: (row) => bridge.getConversationByClientId?.(row.client_conversation_id ?? ""),
					store: (row) => bridge.upsertConversationFromCloud?.(row, row.messages ?? []),
					remove: (id) => bridge.hardDeleteConversation?.(id),
				},
				storage,
			),
		pushConversation: (id: number): Promise<void> => pushAndMark({ id }),
	};
}
