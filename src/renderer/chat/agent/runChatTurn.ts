import type { Dispatch, SetStateAction } from "react";
import type { ChatScope, MessageToolCall } from "#types/chat.ts";
import type { AnswerExtras, Message } from "./chatMessage.ts";
import type { AgentActivity, ChatQuestion, PendingToolConfirm } from "./useNotesAgent.ts";

export interface TurnScreen {
	setMessages: Dispatch<SetStateAction<Message[]>>;
	onActivity(change: Partial<AgentActivity>): void;
	confirm(call: PendingToolConfirm): Promise<boolean>;
}
export interface FinishedTurn {
	content: string;
	toolCalls: MessageToolCall[];
	extras: AnswerExtras;
}

/** Never fails: what went wrong is the answer. */
export function runChatTurn(
	_question: ChatQuestion & { scope: ChatScope; signal: AbortSignal },
	_screen: TurnScreen,
): Promise<FinishedTurn> {
	return Promise.reject(new Error("The agent isn't built yet"));
}
