import { parseToolArgs, type ToolCall, takeToolArgs, toolCallKey } from "#utils/chat/toolArgs.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import type { AgentLoopEvent, AgentToolOutcome, AgentToolSpec } from "./agentLoop.ts";
import { type CallGuards, refuse } from "./callGuards.ts";
import { untilAborted } from "./untilAborted.ts";

export interface PendingCall extends ToolCall {
	argsError?: string;
}
/** A call as its tool will take it. `given` is what the model has written. */
export function readCall(
	id: string,
	name: string,
	given: unknown,
	tool: AgentToolSpec | undefined,
): PendingCall {
	const parsed = parseToolArgs(given);
	if (!tool || parsed.argsError) return { id, name, ...parsed };
	const taken = takeToolArgs(parsed.args, tool.parameters);
	return { id, name, ...taken, args: tool.clean?.(taken.args) ?? taken.args };
}

interface CallsOfStep {
	calls: readonly PendingCall[];
	tools: ReadonlyMap<string, AgentToolSpec>;
	guards: CallGuards;
	maxChars: number;
	signal: AbortSignal;
	confirm?: (call: ToolCall) => Promise<boolean>;
	onEvent(event: AgentLoopEvent): void;
}

const failed = (reason: string): AgentToolOutcome => ({
	ok: false,
	content: `Error: ${reason}`,
	display: reason,
});
const asksUser = (tool: AgentToolSpec | undefined) => Boolean(tool && (!tool.readOnly || tool.asksFirst));

/** Lookups run together; whatever asks the user runs after them, one at a time. Calls that a stop has cut off have no outcome. */
export async function runToolCalls(step: CallsOfStep): Promise<Map<PendingCall, AgentToolOutcome>> {
	const { calls, tools, guards, maxChars, signal, confirm, onEvent } = step;
	const outcomes = new Map<PendingCall, AgentToolOutcome>();
	const keys = calls.map(({ name, args }) => toolCallKey(name, args));
	const refused = new Map(
		calls.map((call, place) => {
			const tool = tools.get(call.name);
			// The same question again would look like one whose answer wasn't taken
			const isAskedAgain = asksUser(tool) && !call.argsError && keys.indexOf(keys[place]!) < place;
			return [call, isAskedAgain ? refuse("repeat") : guards.check(call, tool)];
		}),
	);

	async function runCall(call: PendingCall): Promise<AgentToolOutcome | null> {
		const tool = tools.get(call.name);
		if (call.argsError) return failed(call.argsError);
		if (!tool) {
			const content = `Error: unknown tool ${call.name}`;
			return { ok: false, content, display: "Unknown tool", guard: "unknown_tool" };
		}
		const objection = tool.objection?.(call.args);
		if (objection) return objection;
		if (asksUser(tool)) {
			const { id, name, args } = call;
			onEvent({ type: "confirm_required", call: { id, name, args } });
			const isAllowed = await confirm?.({ id, name, args }).catch(() => false);
			if (signal.aborted) return null;
			if (!isAllowed) {
				const content = "The user declined this action.";
				return { ok: false, content, display: "Declined", guard: "declined" };
			}
		}
		return tool
			.execute(call.args, { signal, maxChars })
			.catch((error: unknown) => failed(errorMessage(error) || "Tool failed"));
	}
	async function settle(call: PendingCall): Promise<void> {
		const outcome = refused.get(call) ?? (await runCall(call));
		if (!outcome) return;
		outcomes.set(call, outcome);
		const { ok, display, guard, metadata } = outcome;
		const more = { ...(guard && { guard }), ...(metadata && { metadata }) };
		onEvent({ type: "tool_result", callId: call.id, name: call.name, ok, display, ...more });
	}

	const inTurn = calls.filter((call) => asksUser(tools.get(call.name)));
	const together = calls.filter((call) => !inTurn.includes(call));
	await untilAborted(Promise.all(together.map(settle)), signal);
	for (const call of inTurn) {
		if (signal.aborted) break;
		await settle(call);
	}
	return outcomes;
}
