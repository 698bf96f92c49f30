import { z } from "zod";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import type { ChatMessage, ModelAnswer } from "#utils/reasoning/providerWire.ts";
import { readOpenAiAnswer } from "#utils/reasoning/wires/openAiWire.ts";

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

const thoughtsSchema = z.object({
	choices: z.tuple([z.object({ message: z.object({ reasoning_content: z.string() }) })]).rest(z.unknown()),
});

/** Thoughts never stand in for the answer, unless they were asked for. */
export function readReply(body: string, { disableThinking }: InferenceOptions): ModelAnswer {
	let reply: unknown;
	try {
		reply = JSON.parse(body);
	} catch (error) {
		throw new Error(`Failed to parse llama-server response: ${errorMessage(error)}`);
	}
	const answer = readOpenAiAnswer(reply, true) ?? { text: "", isCut: false };
	if (answer.text || disableThinking !== false) return answer;
	const thoughts = thoughtsSchema.safeParse(reply).data?.choices[0].message.reasoning_content ?? "";
	return { ...answer, text: thoughts.trim() };
}
