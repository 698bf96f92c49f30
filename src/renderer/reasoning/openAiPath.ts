/*
 * Asks servers that take requests shaped like OpenAI's and turns their replies into finished text.
 * askOpenAi finds the route and the forms worth trying, goes through them in order within each
 * attempt, and remembers the one that answered. askChat sends a single chat request to servers
 * without the newer form. Both strip the model's reasoning from the reply and may give back the
 * caller's text when the reply is unusable.
 */
import { modelRegistry } from "#renderer/catalogue/modelRegistry.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { withRetry } from "#utils/lib/retry.ts";
import {
	chatOptionsOf,
	type ModelAnswer,
	markEnd,
	messagesOf,
	readErrorText,
	readOpenAiAnswer,
} from "#utils/reasoning/providerWire.ts";
import {
	callsForOtherForm,
	type EndpointType,
	questionAddress,
	urlOf,
} from "#utils/reasoning/questionAddress.ts";
import { stripReasoning } from "#utils/reasoning/reasoningText.ts";
import { ServerFailure } from "#utils/reasoning/serverFailure.ts";
import { askModel } from "./askServer.ts";
import { findEndpoints, rememberEndpoint } from "./endpoints.ts";
import { findRoute } from "./findRoute.ts";
import {
	isUnusable,
	logReasoning,
	type ReasoningCall,
	type ReasoningStrategy,
	retryingFor,
	suppressThinking,
} from "./reasoningCall.ts";

const MAX_TOKENS = 4096;

function requestOf(type: EndpointType, call: ReasoningCall) {
	const { text, model, provider, config, systemPrompt } = call;
	const { tokenParam, supportsTemperature } = chatOptionsOf(provider, model);
	const { maxTokens = MAX_TOKENS, temperature = 0.3 } = config;
	// The prefix belongs to this app's model names: "openrouter/a/b" is sent as "a/b".
	const id = provider === "openrouter" ? model.replace(/^openrouter\//, "") : model;
	const messages = messagesOf(systemPrompt, text);
	// The two forms name the same things differently: input and max_output_tokens in one, messages
	// and a token field that depends on the model in the other.
	const body: Record<string, unknown> =
		type === "responses"
			? { model: id, input: messages, store: false, max_output_tokens: maxTokens }
			: { model: id, messages, [tokenParam]: maxTokens };
	// Left out entirely for models that don't support it, even if the config sets one.
	if (supportsTemperature) body.temperature = temperature;
	return type === "chat" ? suppressThinking(body, call, modelRegistry.getLocalModel(model)) : { body };
}

async function askEndpoint(
	url: string,
	type: EndpointType,
	key: string,
	call: ReasoningCall,
): Promise<ModelAnswer> {
	const { signal, isCleanup } = call;
	const headers = { Authorization: `Bearer ${key}` };
	const request = requestOf(type, call);
	const reply = await askModel({ ...request, url, headers, label: "OpenAI", isLong: !isCleanup, signal });
	const answer = readOpenAiAnswer(reply.json);
	if (answer) return answer;
	const reason = readErrorText(reply.json);
	// The request itself succeeded, hence status 200, but the body held no answer. A reason found
	// in it is put after the model's name.
	throw new ServerFailure(call.model + (reason ? `: ${reason}` : " returned an empty response."), 200);
}

/** Servers that speak as OpenAI does, in either form. */
export const askOpenAi: ReasoningStrategy = async (call) => {
	const route = await findRoute(call.provider, call.config);
	const { base, types } = await findEndpoints(route);
	// A retry runs the whole loop again, starting with the first form.
	const attempt = async () => {
		for (const type of types) {
			const url = urlOf(base, type);
			try {
				const answer = await askEndpoint(url, type, route.key, call);
				// Only after a real answer, so that a failed request never settles the form.
				rememberEndpoint(base, type);
				return answer;
			} catch (error) {
				const status = error instanceof ServerFailure ? error.status : undefined;
				// The last form's error is final, and so is one that another form wouldn't cure,
				// such as a rejected key. Without this check the loop would hide the true cause
				// behind a second failure.
				if (type === types.at(-1) || !callsForOtherForm(status)) throw error;
				// These two say that the path or method doesn't exist here, so later calls go
				// straight to chat. Other statuses may pass and are not remembered.
				if (status === 404 || status === 405) rememberEndpoint(base, "chat");
				logReasoning("OPENAI_ENDPOINT_FALLBACK", { url, error: errorMessage(error) });
			}
		}
		throw new Error("No OpenAI endpoint responded");
	};
	const answer = await withRetry(attempt, retryingFor(call));
	// Stripped before the check for emptiness, because a reply of reasoning alone is not empty
	// until then.
	const { text, removedReasoning } = stripReasoning(answer.text);
	if (text && !isUnusable(answer, call)) return markEnd({ ...answer, text });
	// Unless the config says false outright, the caller's words come back unchanged, so a
	// dictation isn't lost to a silent model.
	if (call.config.echoInputOnEmpty !== false) return call.text;
	throw new Error(
		removedReasoning
			? `${call.model} spent the whole reply on reasoning and returned no notes. Turn off thinking for this model in Settings, or choose a model that does not reason.`
			: `${call.model} returned an empty response.`,
	);
};

/** Those that know the older form only: Groq, and servers in the user's own network. */
export const askChat: ReasoningStrategy = async (call) => {
	const { text, config, provider, systemPrompt } = call;
	const route = await findRoute(provider, config);
	const { key, label } = route;
	const body = {
		model: call.model || "default",
		messages: messagesOf(systemPrompt, text),
		temperature: config.temperature ?? 0.3,
		max_tokens: config.maxTokens ?? MAX_TOKENS,
	};
	const request = suppressThinking(body, call, modelRegistry.getLocalModel(call.model));
	// Only the base is taken from the address; the form is fixed, so nothing is probed or
	// remembered.
	const url = urlOf(questionAddress(route).base, "chat");
	// Without a key no header goes out at all, whereas askEndpoint sends a "Bearer" with nothing
	// behind it.
	const headers = key ? { Authorization: `Bearer ${key}` } : undefined;
	const { isCleanup, signal } = call;
	const question = { ...request, url, headers, label, isLong: !isCleanup, signal };
	const reply = await withRetry(() => askModel(question), retryingFor(call));
	const answer = readOpenAiAnswer(reply.json);
	if (!answer) throw new Error(`Invalid response structure from ${label} API`);
	// This comes before the check for empty text: an unusable answer is echoed, while one that is
	// empty only after stripping throws.
	if (isUnusable(answer, call)) return text;
	const stripped = stripReasoning(answer.text).text;
	if (!stripped) throw new Error(`${label} returned empty response`);
	return markEnd({ ...answer, text: stripped });
};
