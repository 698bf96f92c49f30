import { type Dispatch, type SetStateAction, useEffect, useMemo, useRef, useState } from "react";
import type { ChatAttachment, ChatScope, MessageToolCall } from "#types/chat.ts";
import type { AnswerExtras, Message } from "./chatMessage.ts";
import { runChatTurn } from "./runChatTurn.ts";

export type AgentState = "idle" | "thinking" | "streaming" | "tool-executing";
/** A call that waits for the user's yes. `args` are as the model gave them. */
export interface PendingToolConfirm {
	callId: string;
	name: string;
	args: Record<string, unknown>;
}
export interface AgentActivity {
	agentState: AgentState;
	/** What a tool is doing, in words; empty while none runs. */
	toolStatus: string;
	activeToolName: string;
}
export interface ChatQuestion {
	conversationId: number;
	question: string;
	/** Everything on the screen, the question included. */
	history: Message[];
	attachments: ChatAttachment[];
}

interface NotesAgentOptions {
	setMessages: Dispatch<SetStateAction<Message[]>>;
	scope: ChatScope;
	/** Once for each question, also when another conversation is open by then or the screen has gone. */
	onStreamComplete(
		conversationId: number,
		content: string,
		toolCalls: MessageToolCall[],
		extras: AnswerExtras,
	): unknown;
}

const IDLE: AgentActivity = { agentState: "idle", toolStatus: "", activeToolName: "" };

/** Answers questions from the user's notes, one at a time. */
export function useNotesAgent(options: NotesAgentOptions) {
	const [activity, setActivity] = useState(IDLE);
	const [pendingConfirm, setPendingConfirm] = useState<PendingToolConfirm | null>(null);
	const latest = useRef(options);
	latest.current = options;

	const members = useMemo(() => {
		let running: { controller: AbortController; ended: Promise<void> } | null = null;
		let answer: ((isAllowed: boolean) => void) | null = null;

		const answerConfirm = (isAllowed: boolean) => {
			setPendingConfirm(null);
			answer?.(isAllowed);
			answer = null;
		};
		/** Ends with the answer stored as far as it was written. */
		const cancelStream = async () => {
			running?.controller.abort();
			answerConfirm(false);
			await running?.ended;
		};
		const sendToAI = async (question: ChatQuestion) => {
			await cancelStream();
			const controller = new AbortController();
			const { scope, setMessages, onStreamComplete } = latest.current;
			const ended = runChatTurn(
				{ ...question, scope, signal: controller.signal },
				{
					setMessages,
					onActivity: (change) => setActivity((activity) => ({ ...activity, ...change })),
					confirm: (call) =>
						new Promise<boolean>((resolve) => {
							answer = resolve;
							setPendingConfirm(call);
						}),
				},
			).then(async ({ content, toolCalls, extras }) => {
				running = null;
				setActivity(IDLE);
				await onStreamComplete(question.conversationId, content, toolCalls, extras);
			});
			running = { controller, ended };
			await ended;
		};
		return { sendToAI, cancelStream, answerConfirm };
	}, []);

	useEffect(() => () => void members.cancelStream(), [members]);
	return { ...activity, pendingConfirm, ...members };
}
