import type { Dispatch, SetStateAction } from "react";
import type { MessageToolCall } from "#types/chat.ts";
import type { ToolCall } from "#utils/chat/toolArgs.ts";
import type { Message } from "./chatMessage.ts";

/** A little less than the time between two pictures on the screen. */
const FRAME_MS = 15;

type StepEnd = Pick<MessageToolCall, "result" | "metadata"> & { ok: boolean };

/** The message that is being written, with the steps behind it. */
export class AnswerOnScreen {
	private message: Message = { id: crypto.randomUUID(), role: "assistant", content: "", isStreaming: true };
	private pause: ReturnType<typeof setTimeout> | undefined;
	/** What is there to read by now, and not on the screen yet. */
	private words: (() => string) | null = null;

	constructor(private readonly setMessages: Dispatch<SetStateAction<Message[]>>) {
		setMessages((messages) => [...messages, this.message]);
	}
	get id(): string {
		return this.message.id;
	}
	get toolCalls(): MessageToolCall[] {
		return this.message.toolCalls ?? [];
	}

	update(change: Partial<Message>): void {
		if (!this.message.isStreaming) return; // what a stop has left behind still reports
		const content = this.words?.() ?? this.message.content;
		this.words = null;
		this.message = { ...this.message, content, ...change };
		const { message } = this;
		this.setMessages((messages) => {
			const index = messages.findIndex(({ id }) => id === message.id);
			return index < 0 ? messages : messages.with(index, message);
		});
	}
	/** The first word is drawn at once; of those that follow, many may come between two pictures, and only the last is read. */
	write(words: () => string): void {
		if (!this.message.isStreaming) return;
		this.words = words;
		if (this.pause === undefined) this._drawWords();
	}
	private _drawWords(): void {
		this.pause = undefined;
		if (!this.words) return;
		this.update({});
		this.pause = setTimeout(() => this._drawWords(), FRAME_MS);
	}
	startStep({ id, name, args }: ToolCall): void {
		const step: MessageToolCall = { id, name, arguments: JSON.stringify(args), status: "executing" };
		this.update({ toolCalls: [...this.toolCalls, step] });
	}
	endStep(id: string, { ok, ...end }: StepEnd): void {
		const status: MessageToolCall["status"] = ok ? "completed" : "error";
		const endOne = (step: MessageToolCall) => (step.id === id ? { ...step, ...end, status } : step);
		this.update({ toolCalls: this.toolCalls.map(endOne) });
	}
	dropSteps(calls: readonly Pick<ToolCall, "id">[]): void {
		this.update({ toolCalls: this.toolCalls.filter(({ id }) => !calls.some((call) => call.id === id)) });
	}
	/** Another answer comes in its place. */
	takeBack(): void {
		this.update({ isStreaming: false });
		this.setMessages((messages) => messages.filter(({ id }) => id !== this.id));
	}
	/** `stopped` is said of steps that are still running. */
	end(answer: Partial<Message>, stopped: string): void {
		const toolCalls = this.toolCalls.map(
			(step): MessageToolCall =>
				step.status === "executing" ? { ...step, status: "error", result: stopped } : step,
		);
		this.update({ ...answer, toolCalls, isStreaming: false });
	}
}
