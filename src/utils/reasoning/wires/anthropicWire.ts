import { type ModelAnswer, recordOf, recordsIn } from "#utils/reasoning/providerWire.ts";
import type { ModelQuestion, ModelRequest } from "./modelRequest.ts";

const FEWEST_TOKENS = 100;
const MOST_TOKENS = 4096;

export function anthropicRequests(question: ModelQuestion): ModelRequest[] {
	const { route, model, systemPrompt: system = "", text, maxTokens, temperature } = question;
	if (!model) throw new Error("No model specified for Anthropic API call");
	const body = {
		model,
		messages: [{ role: "user", content: text }],
		system,
		max_tokens: maxTokens || Math.max(FEWEST_TOKENS, Math.min(text.length * 2, MOST_TOKENS)),
		temperature: temperature || 0.3,
	};
	const headers = { "X-API-Key": route.key, "anthropic-version": "2023-06-01" };
	return [{ url: `${route.base}/messages`, headers, body, read, mayBeMute: true }];
}

function read(reply: unknown): ModelAnswer | null {
	const { content, stop_reason } = recordOf(reply);
	const text = recordsIn(content)[0]?.text;
	return typeof text === "string" ? { text: text.trim(), isCut: stop_reason === "max_tokens" } : null;
}
