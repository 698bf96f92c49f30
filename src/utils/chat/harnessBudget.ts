import {
	CHARS_PER_TOKEN,
	computeInputBudget,
	estimateTokens,
	resolveOutputReserve,
} from "#utils/reasoning/contextBudget.ts";
import type { ToolCall } from "./toolArgs.ts";

/** What a language model has heard and said so far in one turn. */
export type HarnessMessage =
	| { role: "user"; content: string }
	| { role: "assistant"; content: string; toolCalls?: ToolCall[] }
	| {
			role: "tool";
			toolCallId: string;
			toolName: string;
			content: string;
			/** Names the result when its text has gone. */
			label: string;
			elided?: boolean;
	  };
export interface ToolDescription {
	name: string;
	description: string;
	parameters: Record<string, unknown>;
}

/** Of each message, for what servers write around it. */
const FRAMING_TOKENS = 8;
const RESULT_SHARE = 0.3;
/** Of all results of one step. */
const STEP_SHARE = 0.6;
/** Less isn't worth a look. */
const MIN_RESULT_CHARS = 1200;
const MAX_RESULT_CHARS = 25_600;

export const messageTokenCost = (message: HarnessMessage): number => {
	const calls = message.role === "assistant" && message.toolCalls;
	return (
		estimateTokens(message.content) + FRAMING_TOKENS + (calls ? estimateTokens(JSON.stringify(calls)) : 0)
	);
};
const costOf = (messages: readonly HarnessMessage[]) =>
	messages.reduce((sum, message) => sum + messageTokenCost(message), 0);

interface ContextPlan {
	contextTokens: number;
	system: string;
	/** Null when the model is offered none. */
	tools: readonly ToolDescription[] | null;
	messages: readonly HarnessMessage[];
	/** From here on results keep their text. */
	protectFrom?: number;
}
interface FittedContext {
	/** All in tokens. */
	inputBudget: number;
	outputReserve: number;
	used: number;
	/** 0: whole; 1: without some results; 2: without the oldest questions; 3: it doesn't fit. */
	rung: 0 | 1 | 2 | 3;
	exhausted: boolean;
	/** The same records as before, unless their text has gone. */
	messages: HarnessMessage[];
}

/** Makes a conversation fit a model's window: the oldest gives way first, the last question and its steps never. */
export function fitAgentContext(plan: ContextPlan): FittedContext {
	const { contextTokens, system, tools, protectFrom = plan.messages.length } = plan;
	const outputReserve = resolveOutputReserve(contextTokens);
	const systemTokens = estimateTokens(system) + (tools ? estimateTokens(JSON.stringify(tools)) : 0);
	const inputBudget = computeInputBudget({
		contextTokens,
		systemPromptTokens: systemTokens,
		outputReserveTokens: outputReserve,
	});
	let messages = [...plan.messages];
	let used = costOf(messages);
	const end = (rung: FittedContext["rung"]): FittedContext => {
		return { inputBudget, outputReserve, used, rung, exhausted: rung === 3, messages };
	};
	if (used <= inputBudget) return end(0);

	for (const [index, message] of messages.slice(0, protectFrom).entries()) {
		if (message.role !== "tool" || message.elided) continue;
		const content = `[Result of ${message.label} removed to save space. Call the tool again if you still need it.]`;
		const elided = { ...message, content, elided: true };
		used += messageTokenCost(elided) - messageTokenCost(message);
		messages[index] = elided;
		if (used <= inputBudget) return end(1);
	}

	const isQuestion = ({ role }: HarnessMessage) => role === "user";
	while (used > inputBudget) {
		const next = messages.findIndex((message, index) => index > 0 && isQuestion(message));
		if (next < 0) return end(3);
		used -= costOf(messages.slice(0, next));
		messages = messages.slice(next);
	}
	return end(2);
}

/** How long one of a step's results may be. */
export function toolResultBudgetChars(inputBudget: number, used: number, calls = 1): number {
	const room = Math.max(0, inputBudget - used);
	const tokens = Math.min(room * RESULT_SHARE, (room * STEP_SHARE) / Math.max(1, calls));
	return Math.min(MAX_RESULT_CHARS, Math.max(MIN_RESULT_CHARS, Math.floor(tokens * CHARS_PER_TOKEN)));
}
