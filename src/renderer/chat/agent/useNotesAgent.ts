import { type Dispatch, type SetStateAction, useEffect, useMemo, useState } from "react";
import { onPageLeft } from "#renderer/app/onPageLeft.ts";
import type { ChatScope, MessageToolCall } from "#types/chat.ts";
import type { AnswerExtras, Message } from "./chatMessage.ts";
import { type AgentState, type ChatTurn, type PendingToolConfirm, runChatTurn } from "./chatTurn.ts";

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
type Question = Omit<ChatTurn, "scope" | "signal">;

/** Answers questions from the user's notes, one at a time. */
export function useNotesAgent(options: NotesAgentOptions) {
	const [agentState, setAgentState] = useState<AgentState>("idle");
	const [pendingConfirm, setPendingConfirm] = useState<PendingToolConfirm | null>(null);

	const { ask, cancelStream, answerConfirm, follow } = useMemo(() => {
		let running: { controller: AbortController; ended: Promise<void> } | null = null;
		let isLeft = false;
		let answer: ((isAllowed: boolean) => void) | null = null;

		const answerConfirm = (isAllowed: boolean) => {
			setPendingConfirm(null);
			answer?.(isAllowed);
			answer = null;
		};
		const confirm = (call: PendingToolConfirm, signal: AbortSignal) =>
			new Promise<boolean>((resolve) => {
				answer = resolve;
				setPendingConfirm(call);
				// The turn may go on with another model, whose own question must not take this one's yes
				signal.addEventListener("abort", () => answerConfirm(false), { once: true });
			});
		/** Ends when the answer is on its way into the store, as far as it was written. */
		const cancelStream = async () => {
			running?.controller.abort();
			answerConfirm(false);
			await running?.ended;
		};
		const ask = async (question: Question, { scope, setMessages, onStreamComplete }: NotesAgentOptions) => {
			await cancelStream();
			const controller = new AbortController();
			if (isLeft) controller.abort(); // nobody would see what the agent asks
			const answerQuestion = async () => {
				const turn = { ...question, scope, signal: controller.signal };
				const { content, toolCalls, extras } = await runChatTurn(turn, {
					setMessages,
					setAgentState,
					confirm,
				});
				running = null;
				answerConfirm(false); // a question whose turn has ended would promise what nobody does any more
				setAgentState("idle");
				onStreamComplete(question.conversationId, content, toolCalls, extras);
			};
			running = { controller, ended: answerQuestion() };
			await running.ended;
		};
		/** The screen, until it is left. */
		const follow = () => {
			isLeft = false;
			const stop = onPageLeft(() => void cancelStream()); // which unmounts nothing
			return () => {
				stop();
				isLeft = true;
				void cancelStream();
			};
		};
		return { ask, cancelStream, answerConfirm, follow };
	}, []);

	useEffect(follow, [follow]);
	const sendToAI = (question: Question) => ask(question, options);
	return { agentState, pendingConfirm, sendToAI, cancelStream, answerConfirm };
}
