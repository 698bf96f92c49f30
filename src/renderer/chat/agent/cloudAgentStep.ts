import { bridge } from "#renderer/app/bridge.ts";
import { EventQueue } from "#renderer/reasoning/eventQueue.ts";
import type { AgentStepEvent } from "#types/chat.ts";
import type { AgentStepFunction } from "./agentLoop.ts";
import { toModelMessages } from "./modelMessages.ts";

/** Asks the maker's cloud, through the main process. */
export const createCloudAgentStep = (): AgentStepFunction =>
	async function* step({ system, messages, tools, signal }) {
		const streamId = crypto.randomUUID();
		const events = new EventQueue<AgentStepEvent | null>();
		const unsubscribe = bridge.onAgentStepEvent((event) => {
			if (event.streamId === streamId) events.put(event);
		});
		const cancel = () => {
			bridge.cancelAgentStep(streamId);
			events.put(null);
		};
		signal.addEventListener("abort", cancel);
		try {
			const options = { systemPrompt: system, ...(tools && { tools }) };
			bridge.startAgentStep(streamId, toModelMessages(messages), options);
			while (true) {
				const event = await events.take();
				if (signal.aborted || !event || event.kind === "end") return;
				if (event.kind === "error") {
					throw Object.assign(new Error(event.error), event.code && { code: event.code });
				}
				const { type, text, id = "", name, arguments: args = "", finishReason } = event.chunk;
				if (type === "content" && text) yield { type: "text", text };
				if (type === "tool_call" && name) yield { type: "tool_call", id, name, args };
				if (type === "done") yield { type: "finish", reason: finishReason };
			}
		} finally {
			unsubscribe();
			signal.removeEventListener("abort", cancel);
		}
	};
