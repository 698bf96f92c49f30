import { useMemo, useRef, useState } from "react";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import type { AgentMessageMetadata, ChatAttachment, MessageToolCall } from "#types/chat.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { type AnswerExtras, type Message, metadataOf, toMessage } from "./chatMessage.ts";

export type ChatLoad =
	| { outcome: "loaded"; messages: Message[] }
	/** It no longer exists: a new chat is open. */
	| { outcome: "gone" }
	/** The former conversation is still open. */
	| { outcome: "failed" }
	/** Something else was opened meanwhile. */
	| { outcome: "outdated" };

const report = (failure: string) => (error: unknown) => {
	logger.error(failure, { error: errorMessage(error) }, "agent");
	return null;
};

/** The messages on the screen and the conversation that they belong to: both change together. */
export function useChatPersistence() {
	const [messages, setMessages] = useState<Message[]>([]);
	const [conversationId, setConversationId] = useState<number | null>(null);
	const [isLoading, setIsLoading] = useState(false);
	/** What is open, what is being read, and a count by which slower loads know that they are late. */
	const opened = useRef({ id: null as number | null, readingId: null as number | null, count: 0 });

	const members = useMemo(() => {
		const open = (id: number | null) => {
			opened.current = { id, readingId: null, count: opened.current.count + 1 };
			setConversationId(id);
			setIsLoading(false);
		};
		const handleNewChat = () => {
			open(null);
			setMessages([]);
		};

		/** Answers null when it couldn't be created, or something else was opened meanwhile. */
		async function createConversation(title: string, noteId: number | null): Promise<number | null> {
			const { count } = opened.current;
			setIsLoading(true); // a second question would make another one
			const created = bridge.createAgentConversation(title, noteId);
			const conversation = await created.catch(report("A conversation could not be created"));
			if (count !== opened.current.count) return null;
			open(conversation?.id ?? null);
			return conversation?.id ?? null;
		}

		async function loadConversation(id: number): Promise<ChatLoad> {
			const count = ++opened.current.count;
			opened.current.readingId = id;
			setIsLoading(id !== opened.current.id); // one that is read again stays usable
			const reading = bridge.getAgentConversation(id).then((conversation) => ({ conversation }));
			const answer = await reading.catch(report("A conversation could not be read"));
			if (count !== opened.current.count) return { outcome: "outdated" };
			opened.current.readingId = null;
			setIsLoading(false);
			if (!answer) return { outcome: "failed" };
			if (!answer.conversation || answer.conversation.deleted_at) {
				handleNewChat();
				return { outcome: "gone" };
			}
			const messages = answer.conversation.messages.map(toMessage);
			open(id);
			setMessages(messages);
			return { outcome: "loaded", messages };
		}

		/** Answers whether it is stored. */
		async function save(
			id: number,
			role: Message["role"],
			text: string,
			metadata: AgentMessageMetadata | null,
		): Promise<boolean> {
			const { id: openId, readingId } = opened.current;
			if (id === openId && id === readingId) opened.current.count++; // what is being read lacks this message
			const saving = bridge.addAgentMessage(id, role, text, metadata);
			return (await saving.catch(report("A message could not be stored"))) !== null;
		}
		const saveUserMessage = (id: number, text: string, attachments: ChatAttachment[]) =>
			save(id, "user", text, metadataOf({ attachments }));
		const saveAssistantMessage = (
			id: number,
			text: string,
			toolCalls: MessageToolCall[],
			extras: AnswerExtras,
		) => save(id, "assistant", text, metadataOf({ ...extras, toolCalls }));

		return { handleNewChat, createConversation, loadConversation, saveUserMessage, saveAssistantMessage };
	}, []);

	return { messages, setMessages, conversationId, isLoading, ...members };
}
