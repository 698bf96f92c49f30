import type { HarnessMessage } from "#utils/chat/harnessBudget.ts";
import { type ToolCall, toolCallKey } from "#utils/chat/toolArgs.ts";
import type { AgentToolOutcome, AgentToolSpec } from "./agentLoop.ts";

/** Of one turn. */
const MAX_CALLS = 24;
const MAX_CHANGES = 2;

const REFUSALS = {
	repeat: {
		content:
			"You already made this exact call in this turn and its result is above. Use it instead of calling again.",
		display: "Repeated call skipped",
	},
	call_limit: {
		content: "The tool call limit for this turn is reached. Answer now with what you have.",
		display: "Tool call limit reached",
	},
	write_limit: {
		content: `At most ${MAX_CHANGES} changes to notes are allowed per turn. Ask the user to continue in a new message.`,
		display: "Change limit reached",
	},
};
export const refuse = (guard: keyof typeof REFUSALS): AgentToolOutcome => ({
	ok: false,
	...REFUSALS[guard],
	guard,
});

/** Keeps a model from calling tools for ever, and from changing more than the user can follow. */
export class CallGuards {
	private calls = 0;
	private changes = 0;
	/** Calls that worked, with the message that holds the result. */
	private readonly answered = new Map<string, { call: ToolCall; result: HarnessMessage }>();

	get mayCall(): boolean {
		return this.calls < MAX_CALLS;
	}

	/** Null: the call may run. Every one that is let through counts, whatever becomes of it. */
	check(call: ToolCall, tool: AgentToolSpec | undefined): AgentToolOutcome | null {
		if (this.answered.has(toolCallKey(call.name, call.args))) return refuse("repeat");
		if (++this.calls > MAX_CALLS) return refuse("call_limit");
		if (tool && !tool.readOnly && ++this.changes > MAX_CHANGES) return refuse("write_limit");
		return null;
	}
	remember(call: ToolCall, result: HarnessMessage): void {
		this.answered.set(toolCallKey(call.name, call.args), { call, result });
	}
	/** Notes may have changed: what was read of them may be read again. */
	forgetLookups(tools: ReadonlyMap<string, AgentToolSpec>): void {
		for (const [key, { call }] of this.answered) {
			if (tools.get(call.name)?.readOnly) this.answered.delete(key);
		}
	}
	/** Results that the model no longer sees may be asked for again. Answers their calls. */
	forgetGone(transcript: readonly HarnessMessage[]): ToolCall[] {
		const visible = new Set(transcript);
		const gone = [...this.answered].filter(([, { result }]) => !visible.has(result));
		for (const [key] of gone) this.answered.delete(key);
		return gone.map(([, { call }]) => call);
	}
}
