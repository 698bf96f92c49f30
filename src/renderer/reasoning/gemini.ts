/*
 * Asks Gemini's generateContent method and returns the answer's text. The route is found once,
 * before the retries, so a refused address fails without any request. An unusable answer gives the
 * caller's text back, and an empty one throws.
 */
import { withRetry } from "#utils/lib/retry.ts";
import { geminiBody, markEnd, readGeminiAnswer } from "#utils/reasoning/providerWire.ts";
import { askModel } from "./askServer.ts";
import { findRoute } from "./findRoute.ts";
import { isUnusable, type ReasoningStrategy, retryingFor } from "./reasoningCall.ts";

const FEWEST_TOKENS = 2000;
const MOST_TOKENS = 8192;

export const askGemini: ReasoningStrategy = async (call) => {
	const { text, model, config, systemPrompt } = call;
	const { base, key, label } = await findRoute(call.provider, config);
	// Twice the text's length, held between the two limits: 300 characters give 600, raised to
	// 2000; 3000 give 6000; 5000 give 10000, cut to 8192. A limit set in the config is taken as it
	// is.
	const maxTokens = config.maxTokens ?? Math.max(FEWEST_TOKENS, Math.min(text.length * 2, MOST_TOKENS));
	const { temperature = 0.3, disableThinking } = config;
	const request = { systemPrompt, text, temperature, maxTokens };
	const question = {
		url: `${base}/models/${encodeURIComponent(model)}:generateContent`,
		headers: { "x-goog-api-key": key },
		body: geminiBody({ ...request, disableThinking }),
		plainBody: disableThinking ? geminiBody(request) : undefined,
		label,
		isLong: !call.isCleanup,
		signal: call.signal,
	};
	const reply = await withRetry(() => askModel(question), retryingFor(call));
	const answer = readGeminiAnswer(reply.json);
	if (isUnusable(answer, call)) return text;
	if (answer.text) return markEnd(answer);
	throw new Error(
		answer.isCut
			? "Gemini reached token limit before generating response. Try a shorter input or increase max tokens."
			: "Gemini returned empty response",
	);
};
