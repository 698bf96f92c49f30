import type {
	AgentMessageItem,
	AgentMessageMetadata,
	CallSource,
	ChatAttachment,
	MessageToolCall,
	NoteSource,
} from "#types/chat.ts";
import { sanitizeAttachments } from "#utils/chat/attachments.ts";
import { sanitizeCallSources } from "#utils/chat/callTime.ts";
import { recordOf } from "#utils/chat/loose.ts";

/** What an answer carries beside its words. */
export interface AnswerExtras {
	/** Notes that it cites, in the order of their numbers. */
	citations: number[];
	sources: NoteSource[];
	/** Notes that the agent has seen for it: later answers may cite them too. */
	seenNoteIds: number[];
	stopped: boolean;
	callSources: CallSource[];
	callSessionId?: string;
	/** Nothing shows that a long answer comes from the notes. */
	grounding?: "unverified";
}
/** One message on the screen. */
export interface Message extends Partial<AnswerExtras> {
	/** A new one each time that it is loaded. */
	id: string;
	role: "user" | "assistant";
	content: string;
	isStreaming: boolean;
	toolCalls?: MessageToolCall[];
	attachments?: ChatAttachment[];
}

const MAX_SESSION_ID_CHARS = 200;
const someOf = <T>(list: T[] | undefined): T[] | undefined => (list?.length ? list : undefined);

/** What is stored with a message; null when it has nothing but its words. */
export function metadataOf(message: Partial<Message>): AgentMessageMetadata | null {
	const callSources = someOf(message.callSources);
	const fields: AgentMessageMetadata = {
		attachments: someOf(message.attachments),
		toolCalls: someOf(message.toolCalls),
		citations: someOf(message.citations),
		sources: someOf(message.sources),
		seenNoteIds: someOf(message.seenNoteIds),
		stopped: message.stopped || undefined,
		grounding: message.grounding,
		callSources,
		callSessionId: callSources && message.callSessionId,
	};
	const written = Object.entries(fields).filter(([, value]) => value !== undefined);
	return written.length > 0 ? Object.fromEntries(written) : null;
}

function parseMetadata(text: string | null): Record<string, unknown> {
	try {
		return recordOf(JSON.parse(text ?? ""));
	} catch {
		return {};
	}
}
const listOf = <T>(value: unknown): T[] | undefined => (Array.isArray(value) ? (value as T[]) : undefined);

export function toMessage({ role, content, metadata }: AgentMessageItem): Message {
	const stored = parseMetadata(metadata);
	const { callSessionId } = stored;
	const hasSession = typeof callSessionId === "string" && callSessionId.length <= MAX_SESSION_ID_CHARS;
	return {
		id: crypto.randomUUID(),
		role: role === "user" ? "user" : "assistant",
		content,
		isStreaming: false,
		toolCalls: listOf(stored.toolCalls),
		attachments: someOf(sanitizeAttachments(stored.attachments)),
		citations: listOf(stored.citations),
		sources: listOf(stored.sources),
		seenNoteIds: listOf(stored.seenNoteIds),
		stopped: stored.stopped === true || undefined,
		grounding: stored.grounding === "unverified" ? "unverified" : undefined,
		callSources: someOf(sanitizeCallSources(stored.callSources)),
		callSessionId: hasSession ? callSessionId : undefined,
	};
}
