import { z } from "zod";
import { errorMessage } from "#utils/lib/errorMessage.ts";

export interface ChatMessage {
	role: "system" | "user" | "assistant";
	content: string;
}
export interface InferenceOptions {
	temperature?: number;
	max_tokens?: number;
	/** Only exactly false lets the model think. */
	disableThinking?: boolean;
}

export const requestBody = (
	messages: ChatMessage[],
	{ temperature = 0.7, max_tokens = 512, disableThinking }: InferenceOptions,
): object => ({
	messages,
	temperature,
	max_tokens,
	stream: false,
	// Templates that think by default would put the answer where the thoughts belong.
	...(disableThinking !== false && { chat_template_kwargs: { enable_thinking: false } }),
});

const text = z.string().catch("");
const replySchema = z.object({
	choices: z.array(z.object({ message: z.object({ content: text, reasoning_content: text }) })).catch([]),
});

/** The answer. Thoughts never stand in for it, unless they were asked for. */
export function readReply(body: string, { disableThinking }: InferenceOptions): string {
	let reply: unknown;
	try {
		reply = JSON.parse(body);
	} catch (error) {
		throw new Error(`Failed to parse llama-server response: ${errorMessage(error)}`);
	}
	const { content = "", reasoning_content = "" } =
		replySchema.safeParse(reply).data?.choices[0]?.message ?? {};
	return (content || (disableThinking === false ? reasoning_content : "")).trim();
}
