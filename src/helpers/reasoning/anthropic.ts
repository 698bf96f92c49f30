/*
 * Sends one user message with a system prompt and returns the text of the first content block, by
 * way of `wholeAnswer`, which is told whether the token limit cut it. A missing key or model
 * throws before anything is sent. A refusal or a reply without text becomes a `ServerFailure` with
 * the reply's status.
 */
import { z } from "zod";
import { PROVIDERS } from "#config/providers.ts";
import type { proxyFetch } from "#shell/messages/proxyFetch.ts";
import type { ReasoningConfig } from "#types/reasoning.ts";
import { readRetryAfter, ServerFailure } from "#utils/reasoning/serverFailure.ts";
import { wholeAnswer } from "./wholeAnswer.ts";

const FEWEST_TOKENS = 100;
const MOST_TOKENS = 4096;

/**
 * At least one block is needed and the first must have text; later blocks may be anything and are
 * ignored.
 */
const answerSchema = z.object({
	content: z.tuple([z.object({ text: z.string() })]).rest(z.unknown()),
	stop_reason: z.string().nullish(),
});
const errorSchema = z.object({ error: z.union([z.string(), z.object({ message: z.string() })]) });

interface AnthropicCall
	extends Pick<ReasoningConfig, "systemPrompt" | "maxTokens" | "temperature" | "echoInputOnEmpty"> {
	text: string;
	model: string;
	key: string;
	fetch: typeof proxyFetch;
	base?: string;
	/** Calls it off. */
	signal?: AbortSignal;
}

/** One question to Anthropic's Messages endpoint. */
export async function askAnthropic(call: AnthropicCall): Promise<string> {
	const { text, model, key, base = PROVIDERS.anthropic.base } = call;
	if (!key) throw new Error("Anthropic API key not configured");
	if (!model) throw new Error("No model specified for Anthropic API call");
	// Without `maxTokens` the limit is twice the text's characters, kept between 100 and 4096: 30
	// characters give 100, 500 give 1000, 3000 give 4096.
	const body = {
		model,
		messages: [{ role: "user", content: text }],
		system: call.systemPrompt ?? "",
		max_tokens: call.maxTokens || Math.max(FEWEST_TOKENS, Math.min(text.length * 2, MOST_TOKENS)),
		temperature: call.temperature || 0.3,
	};
	const headers = { "Content-Type": "application/json", "X-API-Key": key, "anthropic-version": "2023-06-01" };
	const reply = await call.fetch(`${base}/messages`, {
		method: "POST",
		headers,
		body: JSON.stringify(body),
		signal: call.signal,
	});
	if (!reply.ok) {
		const pauseMs = readRetryAfter(reply.headers.get("retry-after"));
		throw new ServerFailure(reasonIn(await reply.text(), reply), reply.status, pauseMs);
	}
	const answer = answerSchema.safeParse(await reply.json());
	if (!answer.success) throw new ServerFailure("Anthropic returned no text", reply.status);
	const { content, stop_reason } = answer.data;
	return wholeAnswer({ text: content[0].text.trim(), isCut: stop_reason === "max_tokens" }, text, call);
}

/**
 * `{"error":"busy"}` and `{"error":{"message":"busy"}}` both give "busy". A body that is no JSON
 * is given back whole, and JSON without a usable error falls back to the status.
 */
function reasonIn(body: string, { status, statusText }: Response): string {
	let record: unknown;
	try {
		record = JSON.parse(body);
	} catch {
		return body || statusText;
	}
	const { error } = errorSchema.safeParse(record).data ?? {};
	return (typeof error === "string" ? error : error?.message) || `Anthropic API error: ${status}`;
}
