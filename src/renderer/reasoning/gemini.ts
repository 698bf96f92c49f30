import { withRetry } from "#utils/lib/retry.ts";
import { geminiBody, readGeminiAnswer } from "#utils/reasoning/providerWire.ts";
import { askServer, isWorthRetrying, refusalOf, withinLimit } from "./askServer.ts";
import { findRoute } from "./findRoute.ts";
import { isUnusable, type ReasoningStrategy } from "./reasoningCall.ts";

const FEWEST_TOKENS = 2000;
const MOST_TOKENS = 8192;

export const askGemini: ReasoningStrategy = async (call) => {
	const { text, model, config, systemPrompt } = call;
	const { base, key, label } = await findRoute(call.provider, config);
	const maxTokens = config.maxTokens ?? Math.max(FEWEST_TOKENS, Math.min(text.length * 2, MOST_TOKENS));
	const { temperature = 0.3, disableThinking } = config;
	const body = geminiBody({ systemPrompt, text, temperature, maxTokens, disableThinking });
	const url = `${base}/models/${encodeURIComponent(model)}:generateContent`;
	const ask = (signal: AbortSignal) => askServer(url, { headers: { "x-goog-api-key": key }, body, signal });
	const attempt = async () => {
		const reply = await withinLimit(!call.isCleanup, ask);
		if (!reply.isOk) throw refusalOf(reply, label);
		return reply;
	};
	const answer = readGeminiAnswer((await withRetry(attempt, { shouldRetry: isWorthRetrying })).json);
	if (isUnusable(answer, call)) return text;
	if (answer.text) return answer.text;
	throw new Error(
		answer.isCut
			? "Gemini reached token limit before generating response. Try a shorter input or increase max tokens."
			: "Gemini returned empty response",
	);
};
