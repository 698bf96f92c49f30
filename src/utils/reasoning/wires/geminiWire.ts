import { type ModelAnswer, recordOf, recordsIn } from "#utils/reasoning/providerWire.ts";
import type { ModelQuestion, ModelRequest } from "./modelRequest.ts";

const FEWEST_TOKENS = 2000;
const MOST_TOKENS = 8192;

export function geminiRequests(question: ModelQuestion): ModelRequest[] {
	const { route, model, systemPrompt = "", text, temperature = 0.3, disableThinking, separator } = question;
	const enough = Math.max(FEWEST_TOKENS, Math.min(text.length * 2, MOST_TOKENS));
	const { maxTokens: maxOutputTokens = enough } = question;
	const bodyWith = (thinking?: object) => ({
		contents: [{ parts: [{ text: `${systemPrompt}\n\n${text}` }] }],
		generationConfig: {
			temperature,
			maxOutputTokens,
			thinkingConfig: { ...thinking, includeThoughts: false },
		},
	});
	const bodies = disableThinking
		? { body: bodyWith({ thinkingBudget: 0 }), plainBody: bodyWith() }
		: { body: bodyWith() };
	const url = `${route.base}/models/${encodeURIComponent(model)}:generateContent`;
	return [
		{ url, headers: { "x-goog-api-key": route.key }, ...bodies, read: (reply) => read(reply, separator) },
	];
}

/** What it has said, without its thoughts. */
function read(reply: unknown, separator = "\n\n"): ModelAnswer {
	const [candidate] = recordsIn(recordOf(reply).candidates);
	const texts = recordsIn(recordOf(candidate?.content).parts).flatMap(({ thought, text }) =>
		!thought && typeof text === "string" ? (separator ? text.trim() : text) : [],
	);
	return {
		text: texts.filter(Boolean).join(separator),
		isCut: candidate?.finishReason === "MAX_TOKENS",
	};
}
