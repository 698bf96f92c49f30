/*
 * Ties a conversation on the screen to one note and lists that note's other conversations. A
 * change of note empties the chat, reads the list and opens its first entry. A question creates a
 * conversation if none is open, then shows and stores the message before the agent gets it; the
 * agent's answer is stored through saveAssistantMessage.
 */
import { useCallback, useEffect, useState } from "react";
import { useTranslation } from "react-i18next";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import type { NoteConversation } from "#types/chat.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import type { Message } from "./chatMessage.ts";
import { useChatPersistence } from "./useChatPersistence.ts";
import { useNotesAgent } from "./useNotesAgent.ts";

interface EmbeddedChatOptions {
	noteId: number | null;
	noteTitle: string;
}
/** A chat about one note, which reads that note alone. Its latest conversation is open. */
export function useEmbeddedChat({ noteId, noteTitle }: EmbeddedChatOptions) {
	const { t } = useTranslation();
	const chat = useChatPersistence();
	const { messages, setMessages, conversationId, loadConversation, handleNewChat } = chat;
	const { agentState, pendingConfirm, sendToAI, cancelStream, answerConfirm } = useNotesAgent({
		setMessages,
		scope: { kind: "note", noteId: noteId ?? 0, title: noteTitle },
		onStreamComplete: chat.saveAssistantMessage,
	});
	// The list carries the note it was read for, so that one arriving late can be told from the
	// one on the screen.
	const [listed, setListed] = useState({ noteId, conversations: [] as NoteConversation[] });

	const startNewChat = useCallback(() => {
		// Not awaited: the stopped answer is stored under the conversation it was asked in,
		// whatever is open by then.
		void cancelStream();
		handleNewChat();
	}, [cancelStream, handleNewChat]);
	const switchConversation = useCallback(
		async (id: number) => {
			await cancelStream(); // what was written is stored before anything else is read
			await loadConversation(id);
		},
		[cancelStream, loadConversation],
	);
	// Both callbacks rest on members that are memoised once, so only another noteId runs this
	// again. An unstable callback would empty the chat on a render.
	useEffect(() => {
		let isCurrent = true;
		startNewChat(); // oxlint-disable-line react/set-state-in-effect -- another note was opened
		inBackground(logger, "Reading a note's chats", async () => {
			const found = noteId === null ? [] : await bridge.getConversationsForNote(noteId);
			if (!isCurrent) return;
			setListed({ noteId, conversations: found });
			if (found[0]) await switchConversation(found[0].id);
		});
		return () => {
			isCurrent = false;
		};
	}, [noteId, startNewChat, switchConversation]);

	const sendMessage = async (question: string) => {
		if (noteId === null) return;
		let id = conversationId;
		if (id === null) {
			id = await chat.createConversation(
				t("chat.harness.scope.note", { title: noteTitle || t("chat.untitled") }),
				noteId,
			);
			if (id === null) return;
			inBackground(logger, "Reading a note's chats", async () => {
				const conversations = await bridge.getConversationsForNote(noteId);
				// The note may have changed during the read; then the list shown is kept.
				setListed((shown) => (shown.noteId === noteId ? { noteId, conversations } : shown));
			});
		}
		const asked: Message = { id: crypto.randomUUID(), role: "user", content: question, isStreaming: false };
		setMessages((shown) => [...shown, asked]);
		void chat.saveUserMessage(id, question, []);
		// The messages of this render don't contain the new question yet, so it is appended by
		// hand.
		await sendToAI({ conversationId: id, question, history: [...messages, asked], attachments: [] });
	};

	return {
		messages,
		agentState,
		pendingConfirm,
		answerConfirm,
		sendMessage,
		cancelStream,
		noteConversations: listed.conversations,
		activeConversationId: conversationId,
		switchConversation,
		startNewChat,
	};
}
