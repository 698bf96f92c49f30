import type { SyncStatus } from "./store.ts";

/** Conversations with the notes agent: stored rows, what a chat may read, and the agent's tools. */

export interface AgentConversationItem {
	id: number;
	title: string;
	created_at: string;
	updated_at: string;
	archived_at: string | null;
	cloud_id: string | null;
	note_id: number | null;
	client_conversation_id: string;
	sync_status: SyncStatus;
	deleted_at: string | null;
}
export type AgentMessageRole = "user" | "assistant" | "system";
export interface AgentMessageItem {
	id: number;
	conversation_id: number;
	role: AgentMessageRole;
	content: string;
	created_at: string;
	/** `AgentMessageMetadata` as JSON text. */
	metadata: string | null;
}
export interface ConversationWithMessages extends AgentConversationItem {
	/** Oldest first. */
	messages: AgentMessageItem[];
}

/** One conversation in a list. Those found by meaning carry every stored field, but no `last_message_role`. */
export interface ConversationPreview
	extends Pick<AgentConversationItem, "id" | "title" | "created_at" | "updated_at">,
		Partial<Omit<AgentConversationItem, "id" | "title" | "created_at" | "updated_at">> {
	message_count: number;
	last_message?: string | null;
	last_message_role?: AgentMessageRole | null;
}
export interface NoteConversation
	extends Pick<AgentConversationItem, "id" | "title" | "created_at" | "updated_at"> {
	message_count: number;
}
export interface ConversationChange {
	conversationId: number | null;
	change: "created" | "deleted" | "renamed" | "message" | "archived" | "unarchived";
}

/** What a chat may read, with the names that it shows. */
export type ChatScope =
	| { kind: "all" }
	| { kind: "workspace"; folderId: number; name: string }
	| { kind: "note"; noteId: number; title: string };
/** The same without names, as the main process enforces it. */
export type NotesAgentScope =
	| { kind: "all" }
	| { kind: "workspace"; folderId: number }
	| { kind: "note"; noteId: number }
	/** Those that a question has with it. */
	| { kind: "attached"; noteIds: number[] };

export interface ChatAttachment {
	noteId: number;
	title: string;
	part: "note" | "summary" | "transcript" | "live";
	/** Only on a summary: this one brew instead of all of them. */
	brewId?: number;
	/** Only beside `brewId`: the brew's name. */
	label?: string;
	/** A call that came by itself: it is read, but narrows no search as what somebody has chosen does. */
	isUnasked?: true;
}
/** Carries an open chat from the control panel to the pop-out and back. */
export interface ChatHandoff {
	/** Null for a new chat. */
	conversationId: number | null;
	scope: ChatScope;
	attachments: ChatAttachment[];
	/** What was typed there and not asked yet. */
	draft?: string;
	/** The window that had it still writes its answer. */
	isAnswering?: boolean;
}

export interface MessageToolCall {
	id: string;
	name: string;
	/** As JSON text. */
	arguments: string;
	status: "executing" | "completed" | "error";
	result?: string;
	metadata?: Record<string, unknown>;
}
export interface CallSource {
	seconds: number;
	speaker: "you" | "them" | null;
	text: string;
}
/** A note that an answer rests on. */
export interface NoteSource {
	id: number;
	title: string;
	/** What was looked for was said in one of its recordings. */
	isSpoken?: true;
}
/** Only the keys that have a value are stored. */
export interface AgentMessageMetadata {
	attachments?: ChatAttachment[];
	toolCalls?: MessageToolCall[];
	citations?: number[];
	sources?: NoteSource[];
	seenNoteIds?: number[];
	stopped?: true;
	grounding?: "unverified";
	callSources?: CallSource[];
	callSessionId?: string;
}

/** A tool as language models are told of it; `parameters` is a JSON schema. */
interface AgentToolSchema {
	name: string;
	description: string;
	parameters: Record<string, unknown>;
}
export interface NotesAgentToolSchema extends AgentToolSchema {
	readOnly: boolean;
}
export type NotesAgentToolResult = { ok: true; data: unknown } | { ok: false; error: string };
export interface NotesAgentToolContext {
	scope: NotesAgentScope;
	maxChars: number;
	/** What the user wants to know: texts that are too long are shown where they speak of it. */
	question?: string;
}

interface AgentToolCallPart {
	type: "tool-call";
	toolCallId: string;
	toolName: string;
	input: unknown;
}
interface AgentToolResultPart {
	type: "tool-result";
	toolCallId: string;
	toolName: string;
	output: { type: "text"; value: string };
}
/** A message as the cloud agent takes it. */
export type AgentMessage =
	| { role: "user"; content: string }
	| { role: "assistant"; content: string | ({ type: "text"; text: string } | AgentToolCallPart)[] }
	| { role: "tool"; content: AgentToolResultPart[] };
export interface AgentStepOptions {
	systemPrompt: string;
	tools?: AgentToolSchema[];
}

/** One line of the cloud agent's answer. */
export interface AgentStreamChunk {
	type: "content" | "tool_call" | "done";
	text?: string;
	id?: string;
	name?: string;
	/** As JSON text. */
	arguments?: string;
	finishReason?: string;
}
export interface AgentStreamError {
	error: string;
	code?: "AUTH_EXPIRED" | "SERVER_ERROR";
}
/** Chunks, then exactly one "end" or "error". */
export type AgentStepEvent = { streamId: string } & (
	| { kind: "chunk"; chunk: AgentStreamChunk }
	| ({ kind: "error" } & AgentStreamError)
	| { kind: "end"; cancelled?: boolean }
);

export interface WebSearchHit {
	title: string;
	url: string;
	text: string;
	publishedDate?: string;
}

export interface ChatPopoutState {
	pinned: boolean;
	visible: boolean;
	conversationId: number | null;
}
