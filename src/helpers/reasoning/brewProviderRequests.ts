/*
 * Asks a language model for one part of a summary, with one request function for each wire in the
 * table at the end. Each builds the body its provider expects, posts it, turns a refusal into a
 * `ServerFailure` and takes the model's thoughts out of the answer. Where a wish not to think was
 * sent and the form is refused, the same question goes out a second time without it. Whether an
 * answer was cut is handed to `markEnd`, except for Claude, where `askAnthropic` has seen to it
 * before the thoughts are taken out.
 */
import type { LanguageWire } from "#config/providers.ts";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import type { proxyFetch } from "#shell/messages/proxyFetch.ts";
import { getOpenAiApiConfig } from "#utils/catalogue/cloudModels.ts";
import { cutText } from "#utils/lib/cutText.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import {
	chatOptionsOf,
	geminiBody,
	geminiTexts,
	markEnd,
	messagesOf,
	outputTexts,
	readErrorText,
	readGeminiAnswer,
	readOpenAiAnswer,
} from "#utils/reasoning/providerWire.ts";
import { callsForOtherForm, questionAddress, urlOf } from "#utils/reasoning/questionAddress.ts";
import { suppressReasoning, withoutReasoningSuppression } from "#utils/reasoning/reasoningSuppression.ts";
import { stripReasoning } from "#utils/reasoning/reasoningText.ts";
import type { Route } from "#utils/reasoning/routeOf.ts";
import { isFormRefused, readRetryAfter, ServerFailure } from "#utils/reasoning/serverFailure.ts";
import { askAnthropic } from "./anthropic.ts";

const MAX_TOKENS = 4096;
const GEMINI_TOKENS = { fewest: 2000, most: 8192 };
const QUOTED_CHARS = 300;
/** It has answered, and said nothing: asked again, it would cost as much. */
const NO_CONTENT = 204;

/** One part of a summary, for a provider or for a server of the user's own. */
export interface BrewCall {
	route: Route;
	model: string;
	text: string;
	systemPrompt: string;
	temperature: number;
	disableThinking: boolean;
	fetch: typeof proxyFetch;
	/** Calls it off. */
	signal: AbortSignal;
}
type BrewRequest = (call: BrewCall) => Promise<string>;

interface Reply {
	status: number;
	isOk: boolean;
	/** Undefined when the body is no JSON. */
	json: unknown;
	text: string;
	/** What it asks for with a refusal. */
	pauseMs: number;
}
async function post({ fetch, signal }: BrewCall, url: string, headers: Record<string, string>, body: object) {
	const reply = await fetch(url, {
		method: "POST",
		headers: { "Content-Type": "application/json", ...headers },
		body: JSON.stringify(body),
		signal,
	});
	// Read as text and parsed afterwards, because a body can be read only once and one that is no
	// JSON may still be quoted in the failure.
	const text = await reply.text();
	const pauseMs = readRetryAfter(reply.headers.get("retry-after"));
	return { status: reply.status, isOk: reply.ok, json: parse(text), text, pauseMs };
}
/** Some servers don't know the wish not to think, and some models can't do without: they are asked once more without it. */
async function postModel(
	call: BrewCall,
	url: string,
	headers: Record<string, string>,
	body: object,
	plainBody?: object,
) {
	const reply = await post(call, url, headers, body);
	// Without a plain body there is nothing to leave out, so the refusal itself is returned and
	// `jsonOf` throws it. The second reply is final, whatever its status.
	if (!isFormRefused(reply.status) || !plainBody) return reply;
	const about = { provider: call.route.provider, model: call.model };
	debugLogger.warn("Provider rejected the reasoning parameters; retrying without them", about, "reasoning");
	return post(call, url, headers, plainBody);
}
function parse(text: string): unknown {
	try {
		return JSON.parse(text);
	} catch {
		return undefined;
	}
}
/**
 * Gives the parsed body of a good reply, which is undefined when that was no JSON; the readers
 * have to cope with it. A refusal is thrown with the best reason there is: the error text in the
 * JSON, then the start of a plain body, then label and status.
 */
function jsonOf({ isOk, json, text, status, pauseMs }: Reply, { label }: Route): unknown {
	if (isOk) return json;
	// A body that starts with "<" is taken for a web page and not quoted: "upstream timeout" is
	// shown as it is, "<html>..." with status 502 becomes "... API error: 502".
	const plain = json === undefined && !text.trimStart().startsWith("<") ? cutText(text, QUOTED_CHARS) : "";
	throw new ServerFailure(readErrorText(json) || plain || `${label} API error: ${status}`, status, pauseMs);
}

/** The answer becomes the user's text: thoughts are taken out, and nothing else is no summary. */
export function readCompletion(content: string, name: string): string {
	const { text, removedReasoning } = stripReasoning(content);
	if (text && removedReasoning) {
		// Measured against the trimmed content, so blanks around the answer don't count as
		// reasoning.
		const removed = content.trim().length - text.length;
		debugLogger.debug("Stripped inline reasoning from a brew completion", { name, removed }, "reasoning");
	}
	if (text) return text;
	throw new ServerFailure(
		removedReasoning
			? `${name} spent the whole reply on reasoning and returned no notes. Turn off thinking for this model in Settings, or choose a model that does not reason.`
			: `${name} returned empty response`,
		NO_CONTENT,
	);
}

/**
 * An empty key gives no header at all, not one with an empty token.
 */
const bearer = (key: string): Record<string, string> => (key ? { Authorization: `Bearer ${key}` } : {});

/** A gateway may answer 200 and say only there that it refuses. */
function readAnswer(json: unknown, { label }: Route): string {
	const answer = readOpenAiAnswer(json);
	if (answer) {
		// The joined output texts come first; `answer.text` counts only when they are empty. If
		// nothing but thoughts is left, `readCompletion` throws and no end is marked.
		const text = readCompletion(outputTexts(json).join("\n") || answer.text, label);
		return markEnd({ ...answer, text });
	}
	const reason = readErrorText(json);
	throw new ServerFailure(label + (reason ? `: ${reason}` : " returned an empty response."), 200);
}

const askResponses: BrewRequest = async (call) => {
	const { route, model, temperature } = call;
	// Spreading `false` adds no field, so a model that doesn't support a temperature gets a body
	// without one.
	const body = {
		model,
		input: messagesOf(call.systemPrompt, call.text),
		store: false,
		max_output_tokens: MAX_TOKENS,
		...(getOpenAiApiConfig(model).supportsTemperature && { temperature }),
	};
	const url = urlOf(questionAddress(route).base, "responses");
	return readAnswer(jsonOf(await post(call, url, bearer(route.key), body), route), route);
};

const askCompletions: BrewRequest = async (call) => {
	const { route, model, temperature } = call;
	const { tokenParam, supportsTemperature } = chatOptionsOf(route.provider, model);
	// For OpenRouter a leading "openrouter/" is cut off the model's name: "openrouter/a/b" is sent
	// as "a/b". The name of the token limit's field depends on provider and model.
	const body = {
		model: route.provider === "openrouter" ? model.replace(/^openrouter\//, "") : model,
		messages: messagesOf(call.systemPrompt, call.text),
		[tokenParam]: MAX_TOKENS,
		...(supportsTemperature && { temperature }),
	};
	// Works on `body` itself, so it must come before the plain body is derived and before the body
	// is sent. An empty list means that nothing was added, and then there is no second try.
	const suppressed = call.disableThinking ? suppressReasoning(body, route.provider) : [];
	const plainBody = suppressed.length > 0 ? withoutReasoningSuppression(body) : undefined;
	const url = urlOf(questionAddress(route).base, "chat");
	return readAnswer(jsonOf(await postModel(call, url, bearer(route.key), body, plainBody), route), route);
};

const askOpenAi: BrewRequest = async (call) => {
	const { types } = questionAddress(call.route);
	const isOpenAi = call.route.provider === "openai"; // of others only who is asked for the newer form by its address
	// Others go straight to the chat form when it is the last one listed for their address. If
	// they are asked in the newer form, they get no second try in the other.
	if (!isOpenAi && types.at(-1) === "chat") return askCompletions(call);
	try {
		return await askResponses(call);
	} catch (error) {
		// Only a server's refusal with a fitting status leads to the chat form. Being called off
		// or losing the network is no `ServerFailure` and is thrown on.
		if (!isOpenAi || !(error instanceof ServerFailure && callsForOtherForm(error.status))) throw error;
		debugLogger.debug("The newer way to OpenAI failed", errorMessage(error), "reasoning");
		return askCompletions(call);
	}
};

/** Groq, and servers in the user's own network. */
const askChat: BrewRequest = async (call) => {
	const { route, model, temperature } = call;
	const messages = messagesOf(call.systemPrompt, call.text);
	const body = { model: model || "default", messages, temperature, max_tokens: MAX_TOKENS };
	const reply = await post(call, urlOf(questionAddress(route).base, "chat"), bearer(route.key), body);
	return readAnswer(jsonOf(reply, route), route);
};

const askGemini: BrewRequest = async (call) => {
	const { route, text, model } = call;
	const { fewest, most } = GEMINI_TOKENS;
	// Twice the text's characters, kept between 2000 and 8192: 500 characters give 2000, 3000 give
	// 6000, 5000 give 8192.
	const request = { ...call, maxTokens: Math.max(fewest, Math.min(most, text.length * 2)) };
	// Needed only if the first body asks not to think; otherwise both would be the same and a
	// refusal would just be repeated.
	const plainBody = call.disableThinking ? geminiBody({ ...request, disableThinking: false }) : undefined;
	const url = `${route.base}/models/${encodeURIComponent(model)}:generateContent`;
	const headers = { "x-goog-api-key": route.key };
	const json = jsonOf(await postModel(call, url, headers, geminiBody(request), plainBody), route);
	const { isCut } = readGeminiAnswer(json);
	return markEnd({ text: readCompletion(geminiTexts(json).join(""), route.label), isCut });
};

/**
 * The route is spread last, so its fields win over those of the same name in the call; key and
 * base come from it.
 */
const askClaude: BrewRequest = async ({ route, ...call }) =>
	readCompletion(await askAnthropic({ ...call, ...route }), route.label);

/**
 * Partial: a wire without an entry gives undefined, which the caller has to check before calling.
 */
export const BREW_REQUESTS: Partial<Record<LanguageWire, BrewRequest>> = {
	openai: askOpenAi,
	chat: askChat,
	gemini: askGemini,
	anthropic: askClaude,
};
