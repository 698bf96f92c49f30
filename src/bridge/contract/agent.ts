import { as, domain, event, send, signal } from "#bridge/define.ts";
import type { AgentMessage, AgentStepOptions, AgentStreamChunk, AgentStreamError } from "#types/chat.ts";

export const agent = domain({
	/** Its events carry no id: one stream at a time in a window. */
	startAgentStream: send(
		"cloud-agent-stream-start",
		as<(messages: AgentMessage[], options?: Partial<AgentStepOptions>) => void>(),
	),
	onAgentStreamChunk: event("cloud-agent-stream-chunk", as<AgentStreamChunk>()),
	onAgentStreamError: event("cloud-agent-stream-error", as<AgentStreamError>()),
	onAgentStreamEnd: signal("cloud-agent-stream-end"),
	/** Answered by `onAgentStepEvent`, under the id that the window chose. */
	startAgentStep: send(
		"cloud-agent-step-start",
		as<(streamId: string, messages: AgentMessage[], options: AgentStepOptions) => void>(),
	),
	cancelAgentStep: send("cloud-agent-step-cancel", as<(streamId: string) => void>()),
});
