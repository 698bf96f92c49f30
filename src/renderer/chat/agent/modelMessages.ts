import type { AgentMessage } from "#types/chat.ts";
import type { HarnessMessage } from "#utils/chat/harnessBudget.ts";

/** A conversation as models' servers and the maker's cloud take it. Results of one step travel as one message. */
export function toModelMessages(messages: readonly HarnessMessage[]): AgentMessage[] {
	const sent: AgentMessage[] = [];
	for (const message of messages) {
		if (message.role === "tool") {
			const { toolCallId, toolName, content } = message;
			const output = { type: "text" as const, value: content };
			const part = { type: "tool-result" as const, toolCallId, toolName, output };
			const last = sent.at(-1);
			if (last?.role === "tool") last.content.push(part);
			else sent.push({ role: "tool", content: [part] });
			continue;
		}
		const { role, content } = message;
		if (role === "user" || !message.toolCalls) {
			// A crash has kept the answer away: some models take no two messages of one side
			const last = sent.at(-1);
			if (last?.role === role && typeof last.content === "string") last.content += `\n\n${content}`;
			else sent.push({ role, content });
			continue;
		}
		const text = content.trim() ? [{ type: "text" as const, text: content }] : [];
		const calls = message.toolCalls.map(({ id, name, args }) => {
			return { type: "tool-call" as const, toolCallId: id, toolName: name, input: args };
		});
		sent.push({ role, content: [...text, ...calls] });
	}
	return sent;
}
