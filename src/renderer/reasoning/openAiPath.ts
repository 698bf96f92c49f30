import { modelRegistry } from "#renderer/catalogue/modelRegistry.ts";
import { getOpenAiApiConfig } from "#utils/catalogue/cloudModels.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { withRetry } from "#utils/lib/retry.ts";
import { ensureV1Suffix } from "#utils/reasoning/baseUrl.ts";
import {
	type ModelAnswer,
	messagesOf,
	readErrorText,
	readOpenAiAnswer,
} from "#utils/reasoning/providerWire.ts";
import { stripReasoning } from "#utils/reasoning/reasoningText.ts";
import { askModel, isWorthRetrying, ServerFailure } from "./askServer.ts";
import { type Endpoint, findEndpoints, rememberEndpoint } from "./endpoints.ts";
import { findRoute } from "./findRoute.ts";
import {
	isUnusable,
	logReasoning,
	type ReasoningCall,
	type ReasoningStrategy,
	suppressThinking,
} from "./reasoningCall.ts";

const MAX_TOKENS = 4096;
const retrying = { shouldRetry: isWorthRetrying };

function requestOf({ type }: Endpoint, call: ReasoningCall) {
	const { text, model, provider, config, systemPrompt } = call;
	const { tokenParam, supportsTemperature } = getOpenAiApiConfig(model);
	const { maxTokens = MAX_TOKENS, temperature = 0.3 } = config;
	const id = provider === "openrouter" ? model.replace(/^openrouter\//, "") : model;
	const messages = messagesOf(systemPrompt, text);
	const body: Record<string, unknown> =
		type === "responses"
			? { model: id, input: messages, store: false, max_output_tokens: maxTokens }
			: { model: id, messages, [tokenParam]: maxTokens };
	if (supportsTemperature) body.temperature = temperature;
	return type === "chat" ? suppressThinking(body, call, modelRegistry.getLocalModel(model)) : { body };
}

async function askEndpoint(endpoint: Endpoint, key: string, call: ReasoningCall): Promise<ModelAnswer> {
	const headers = { Authorization: `Bearer ${key}` };
	const request = requestOf(endpoint, call);
	const isLong = !call.isCleanup;
	const reply = await askModel({ ...request, url: endpoint.url, headers, label: "OpenAI", isLong });
	const answer = readOpenAiAnswer(reply.json);
	if (answer) return answer;
	const reason = readErrorText(reply.json);
	const advice =
		" returned no completion (HTTP 200 with no choices). This usually means the provider rejected the request — for an OpenRouter :free model, most often the daily rate limit.";
	throw new ServerFailure(call.model + (reason ? `: ${reason}` : advice), 200);
}

/** Servers that speak as OpenAI does, in either form. */
export const askOpenAi: ReasoningStrategy = async (call) => {
	const { typedAddress, ...route } = await findRoute(call.provider, call.config);
	const { base, endpoints } = await findEndpoints(route, typedAddress);
	const attempt = async () => {
		for (const endpoint of endpoints) {
			try {
				const answer = await askEndpoint(endpoint, route.key, call);
				rememberEndpoint(base, endpoint.type);
				return answer;
			} catch (error) {
				const isTimeout = /timed out/.test(errorMessage(error));
				if (endpoint === endpoints.at(-1) || isTimeout) throw error;
				const status = error instanceof ServerFailure ? error.status : undefined;
				if (status === 404 || status === 405) rememberEndpoint(base, "chat");
				logReasoning("OPENAI_ENDPOINT_FALLBACK", { url: endpoint.url, error: errorMessage(error) });
			}
		}
		throw new Error("No OpenAI endpoint responded");
	};
	const answer = await withRetry(attempt, retrying);
	const { text, removedReasoning } = stripReasoning(answer.text);
	if (text && !isUnusable(answer, call)) return text;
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
	const { base, key, label } = await findRoute(provider, config);
	const body = {
		model: call.model || "default",
		messages: messagesOf(systemPrompt, text),
		temperature: config.temperature ?? 0.3,
		max_tokens: config.maxTokens ?? MAX_TOKENS,
	};
	const request = suppressThinking(body, call, modelRegistry.getLocalModel(call.model));
	const url = `${provider === "lan" ? ensureV1Suffix(base) : base}/chat/completions`;
	const headers = key ? { Authorization: `Bearer ${key}` } : undefined;
	const question = { ...request, url, headers, label, isLong: !call.isCleanup };
	const reply = await withRetry(() => askModel(question), retrying);
	const answer = readOpenAiAnswer(reply.json);
	if (!answer) throw new Error(`Invalid response structure from ${label} API`);
	if (isUnusable(answer, call)) return text;
	const stripped = stripReasoning(answer.text).text;
	if (!stripped) throw new Error(`${label} returned empty response`);
	return stripped;
};
