/*
 * Declares what a window can ask about agent conversations: storing, listing, searching and
 * archiving them, and running the tools and steps that feed them. A message is added under a
 * `conversationId`, so the conversation has to be created before its first message. Lists for
 * display use previews, and the full messages are fetched by id. Events of a running step come in
 * on a channel shared by its streams, which is why the receiver sorts them by `streamId`.
 */
import { as, domain, event, request } from "#bridge/define.ts";
import type {
	AgentConversationItem,
	AgentMessageItem,
	AgentMessageMetadata,
	AgentMessageRole,
	AgentStepEvent,
	ConversationPreview,
	ConversationWithMessages,
	NoteConversation,
	NotesAgentToolContext,
	NotesAgentToolResult,
	NotesAgentToolSchema,
	WebSearchHit,
} from "#types/chat.ts";
import type { Result } from "#types/result.ts";

/**
 * Shared by delete, archive and unarchive, so a changed signature changes all three. Title and
 * cloud id updates take a second argument and write out their own.
 */
const change = as<(id: number) => { success: boolean }>();
/**
 * One shape for both searches, by words and by meaning, so a caller can swap them without handling
 * the answer differently.
 */
const search = as<(query: string, limit?: number) => ConversationPreview[]>();

/**
 * Conversations have two kinds of id: the numeric `id` used throughout here, and the text
 * `cloudId`, which `updateAgentConversationCloudId` attaches to the numeric one.
 */
export const conversations = domain({
	/** Only of the steps that this window started; it keeps those of its own `streamId`. */
	onAgentStepEvent: event("cloud-agent-step-event", as<AgentStepEvent>()),
	agentWebSearch: request(
		"agent-web-search",
		as<(query: string, numResults?: number) => Result<{ results?: WebSearchHit[] }>>(),
	),
	agentOpenNote: request("agent-open-note", as<(noteId: number, isSpoken?: boolean) => Result>()),
	notesAgentToolSchemas: request("notes-agent-tool-schemas", as<() => NotesAgentToolSchema[]>()),
	/** The window fills the context; what the model says goes into `args` alone. */
	notesAgentCallTool: request(
		"notes-agent-call-tool",
		as<
			(name: string, args: Record<string, unknown>, context: NotesAgentToolContext) => NotesAgentToolResult
		>(),
	),

	createAgentConversation: request(
		"db-create-agent-conversation",
		as<(title?: string, noteId?: number | null) => AgentConversationItem>(),
	),
	getAgentConversations: request(
		"db-get-agent-conversations",
		as<(limit?: number) => AgentConversationItem[]>(),
	),
	getAgentConversation: request(
		"db-get-agent-conversation",
		as<(id: number) => ConversationWithMessages | null>(),
	),
	deleteAgentConversation: request("db-delete-agent-conversation", change),
	updateAgentConversationTitle: request(
		"db-update-agent-conversation-title",
		as<(id: number, title: string) => { success: boolean }>(),
	),
	addAgentMessage: request(
		"db-add-agent-message",
		as<
			(
				conversationId: number,
				role: AgentMessageRole,
				content: string,
				metadata?: AgentMessageMetadata | null,
			) => AgentMessageItem
		>(),
	),
	getAgentMessages: request("db-get-agent-messages", as<(conversationId: number) => AgentMessageItem[]>()),
	/** The archived ones instead of the active ones, when asked for. */
	getAgentConversationsWithPreview: request(
		"db-get-agent-conversations-with-preview",
		as<(limit?: number, offset?: number, includeArchived?: boolean) => ConversationPreview[]>(),
	),
	searchAgentConversations: request("db-search-agent-conversations", search),
	getConversationsForNote: request(
		"db-get-conversations-for-note",
		as<(noteId: number, limit?: number) => NoteConversation[]>(),
	),
	archiveAgentConversation: request("db-archive-agent-conversation", change),
	unarchiveAgentConversation: request("db-unarchive-agent-conversation", change),
	updateAgentConversationCloudId: request(
		"db-update-agent-conversation-cloud-id",
		as<(id: number, cloudId: string) => { success: boolean }>(),
	),
	/** By meaning; by words while the index isn't ready. */
	semanticSearchConversations: request("db-semantic-search-conversations", search),
});
