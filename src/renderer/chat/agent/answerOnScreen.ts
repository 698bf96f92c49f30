import type { Dispatch, SetStateAction } from "react";
import type { MessageToolCall } from "#types/chat.ts";
import type { ToolCall } from "#utils/chat/toolArgs.ts";
import type { Message } from "./chatMessage.ts";

type StepEnd = Pick<MessageToolCall, "result" | "metadata"> & { ok: boolean };

/** The message that is being written, with the steps behind it. */
export class AnswerOnScreen {
	readonly id = crypto.randomUUID();
	toolCalls: MessageToolCall[] = [];

	constructor(private readonly setMessages: Dispatch<SetStateAction<Message[]>>) {
		setMessages((messages) => [
			...messages,
			{ id: this.id, role: "assistant", content: "", isStreaming: true },
		]);
	}

	update(change: Partial<Message>): void {
		this.setMessages((messages) => {
			const index = messages.findIndex(({ id }) => id === this.id);
			const message = messages[index];
			return message ? messages.with(index, { ...message, ...change }) : messages;
		});
	}
	private setSteps(toolCalls: MessageToolCall[]): void {
		this.toolCalls = toolCalls;
		this.update({ toolCalls });
	}
	startStep({ id, name, args }: ToolCall): void {
		const step: MessageToolCall = { id, name, arguments: JSON.stringify(args), status: "executing" };
		this.setSteps([...this.toolCalls, step]);
	}
	endStep(id: string, { ok, ...end }: StepEnd): void {
		const status = ok ? "completed" : "error";
		this.setSteps(this.toolCalls.map((step) => (step.id === id ? { ...step, ...end, status } : step)));
	}
	dropSteps(calls: readonly ToolCall[]): void {
		this.setSteps(this.toolCalls.filter(({ id }) => !calls.some((call) => call.id === id)));
	}
	/** What was still running when the answer ended. */
	stopSteps(result: string): void {
		const isRunning = ({ status }: MessageToolCall) => status === "executing";
		if (!this.toolCalls.some(isRunning)) return;
		this.setSteps(
			this.toolCalls.map((step) => (isRunning(step) ? { ...step, status: "error", result } : step)),
		);
	}
}
