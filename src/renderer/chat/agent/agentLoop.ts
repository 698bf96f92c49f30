import type { HarnessMessage, ToolDescription } from "#utils/chat/harnessBudget.ts";
import type { ToolArgs, ToolCall } from "#utils/chat/toolArgs.ts";
import type { ModelErrorInput } from "#utils/reasoning/modelErrorGuidance.ts";

/** What the agent's loop asks of models and tools, and what it tells the screen. */

export interface ToolContext {
	signal: AbortSignal;
	/** How long the result may be. */
	maxChars: number;
}
/** Why a call wasn't run. */
export type CallGuard = "repeat" | "call_limit" | "write_limit" | "declined" | "unknown_tool";
export interface AgentToolOutcome {
	ok: boolean;
	/** For the model. */
	content: string;
	/** For the user. */
	display: string;
	/** Notes that the result shows: the answer may cite them. */
	noteIds?: number[];
	metadata?: Record<string, unknown>;
	guard?: CallGuard;
}
export interface AgentToolSpec extends ToolDescription {
	readOnly: boolean;
	/** It changes nothing, but tells somebody else what it looks for: the user decides each time. */
	asksFirst?: boolean;
	/** The arguments as they will be stored: the step, the question to the user and `execute` get the same. */
	clean?(args: ToolArgs): ToolArgs;
	/** Why the call can't work: then nobody is asked. */
	objection?(args: ToolArgs): AgentToolOutcome | null;
	execute(args: ToolArgs, context: ToolContext): Promise<AgentToolOutcome>;
}

/** What the model is told of them. */
export const describeTools = (tools: readonly AgentToolSpec[]): ToolDescription[] =>
	tools.map(({ name, description, parameters }) => ({ name, description, parameters }));

export type ModelStepEvent =
	| { type: "text"; text: string }
	/** `args`: a record or JSON text. */
	| { type: "tool_call"; id: string; name: string; args: unknown }
	| { type: "finish"; reason: string | undefined };
/** Asks the model once. */
export type AgentStepFunction = (request: {
	system: string;
	messages: HarnessMessage[];
	tools: ToolDescription[] | null;
	signal: AbortSignal;
	maxOutputTokens: number;
}) => AsyncIterable<ModelStepEvent>;

export type AgentLoopEvent =
	| { type: "budget"; inputBudget: number; used: number; rung: number; toolResultMaxChars: number }
	| { type: "step"; step: number; withTools: boolean }
	/** `text`: the whole answer so far. */
	| { type: "text"; delta: string; text: string }
	| { type: "tool_call"; call: ToolCall }
	| { type: "confirm_required"; call: ToolCall }
	| ({ type: "tool_result"; callId: string; name: string } & Pick<
			AgentToolOutcome,
			"ok" | "display" | "guard" | "metadata"
	  >)
	/** The model no longer sees what this call has answered. */
	| { type: "result_gone"; call: ToolCall }
	/** The step starts again: what it has said and called so far counts no more. */
	| { type: "retry"; reason: "context_overflow"; contextTokens: number; calls: ToolCall[] };

export interface AgentLoopResult {
	messages: HarnessMessage[];
	text: string;
	citations: number[];
	/** Notes that tools have shown in this turn. */
	seenNoteIds: number[];
	stopReason: "done" | "cancelled" | "context_exhausted" | "error";
	error?: ModelErrorInput;
	/** Why the model has stopped, as its service says: "length" where it had more to say than it may at once. */
	ending?: string;
	steps: number;
}
