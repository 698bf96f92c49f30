/*
 * Puts a note and its instructions to the one provider that the preferences lead to, and returns
 * the text of the answer. There are four ways: the account's cloud, the local model, an enterprise
 * provider, and a route with a key for the rest. The first three pass their answer through
 * `readCompletion`, and failures reported as values become exceptions, so a caller has only
 * rejections to handle. Nothing is kept between calls; settings, keys and the token come in
 * through `needs`.
 */
import { findProvider, PROVIDERS } from "#config/providers.ts";
import { getApiUrl } from "#helpers/account/cloudAddresses.ts";
import { RUN_ID } from "#helpers/account/runId.ts";
import type { EnvironmentManager } from "#helpers/app/configuration/environmentManager.ts";
import type { TokenStore } from "#helpers/app/configuration/tokenStore.ts";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import { proxyFetch } from "#shell/messages/proxyFetch.ts";
import type { CloudReasonOptions, EnterpriseReasoningConfig } from "#types/reasoning.ts";
import type { NoteFormattingPreferences } from "#types/settings.ts";
import type { ShellApp } from "#types/shell.ts";
import { getOpenAiApiConfig } from "#utils/catalogue/cloudModels.ts";
import { readCompletion } from "#utils/reasoning/reasoningText.ts";
import { canRead, whoReads } from "#utils/reasoning/whoReads.ts";
import { askModel } from "#utils/reasoning/wires/askModel.ts";
import { cloudReason } from "./cloudReason.ts";
import { enterpriseReason } from "./enterpriseReason.ts";
import { findRoute, type KeyHolder } from "./findRoute.ts";
import type { LocalReasoningService } from "./localReasoningService.ts";

/**
 * Goes to all ways but the account's cloud, which is given a token limit instead.
 */
const TEMPERATURE = 0.3;
const CLOUD_MAX_TOKENS = 4096;

/**
 * Each name becomes a getter in `InferenceNeeds`: "AzureApiKey" asks for `getAzureApiKey`. A name
 * without such a getter in `EnvironmentManager` doesn't compile.
 */
type EnterpriseMember =
	| "BedrockRegion"
	| "BedrockProfile"
	| "BedrockAccessKeyId"
	| "BedrockSecretAccessKey"
	| "BedrockSessionToken"
	| "AzureEndpoint"
	| "AzureApiVersion"
	| "AzureApiKey"
	| "VertexProject"
	| "VertexLocation"
	| "VertexApiKey";
/**
 * Only the members in use are picked, so a test can pass plain objects. Without `fetch`, requests
 * go through `proxyFetch`.
 */
export interface InferenceNeeds {
	environmentManager: Pick<EnvironmentManager, `get${EnterpriseMember}`> & KeyHolder;
	localReasoning: Pick<LocalReasoningService, "processText">;
	tokenStore: Pick<TokenStore, "get">;
	app: Pick<ShellApp, "version">;
	fetch?: typeof proxyFetch;
}

/** One question about a note, to the provider of summaries and to nobody else. */
export async function processNoteFormatting(
	text: string,
	systemPrompt: string,
	preferences: NoteFormattingPreferences,
	needs: InferenceNeeds,
	signal?: AbortSignal,
): Promise<string> {
	const reader = whoReads(preferences);
	const { provider, model } = reader;
	// Has to come before the branches: it stops an incomplete choice before any of them sends the
	// note.
	if (!canRead(reader)) throw new Error("No AI model selected. Configure one in Settings.");
	debugLogger.debug("auto-brew inference", { provider, model: model || null }, "reasoning");
	if (provider === "orvasi") return askCloud(text, { model, systemPrompt }, needs);
	// A preference that was never set counts as true; only an explicit false lets the model think.
	const disableThinking = preferences.disableThinking !== false;
	// "summary" matters to the local queue: the question waits behind dictations, may be
	// interrupted by one, and has an hour instead of five minutes.
	const asked = { systemPrompt, temperature: TEMPERATURE, disableThinking, purpose: "summary" } as const;
	if (provider === "local") {
		// The model's name stands in for a provider's label in the error for an empty answer.
		const answer = await needs.localReasoning.processText(text, model, asked, signal);
		return readCompletion(answer, model);
	}
	// A provider that isn't in the table goes by its own id and has no engine, so it passes the
	// enterprise branch and goes on to `findRoute`.
	const { label = provider, text: engine } = findProvider(provider) ?? {};
	if (engine?.wire === "enterprise") {
		const config = enterpriseConfig(provider, preferences, needs);
		const { supportsTemperature } = getOpenAiApiConfig(model);
		const access = { ...config, ...asked, supportsTemperature };
		const answer = await enterpriseReason(text, model, access, signal);
		return readCompletion(textOf(answer), label);
	}
	// Takes the same `reader` that was checked above, so the route and the model come from one
	// reading of the preferences.
	const route = findRoute(reader, needs.environmentManager);
	const line = { fetch: needs.fetch ?? proxyFetch, log: debugLogger, signal };
	const question = { ...asked, separator: "", route, model, text };
	return (await askModel(question, line)).text;
}

/**
 * Turns a reported failure into an exception, so that `readCompletion` only ever gets text.
 */
const textOf = (answer: { success: true; text: string } | { success: false; error: string }): string => {
	if (answer.success) return answer.text;
	throw new Error(answer.error);
};

async function askCloud(text: string, options: CloudReasonOptions, needs: InferenceNeeds): Promise<string> {
	const answer = await cloudReason(text, options, {
		getApiUrl,
		// A function, so the token is read when the cloud asks for it.
		getToken: () => needs.tokenStore.get(),
		sessionId: RUN_ID,
		version: needs.app.version,
		task: { scope: "noteFormatting", maxTokens: CLOUD_MAX_TOKENS },
		fetch: needs.fetch ?? proxyFetch,
		log: debugLogger,
	});
	return readCompletion(textOf(answer), PROVIDERS.orvasi.label);
}

/** Windows tell what isn't secret; the rest, and what they leave empty, is in the configuration. */
function enterpriseConfig(
	provider: string,
	preferences: NoteFormattingPreferences,
	{ environmentManager: env }: InferenceNeeds,
): EnterpriseReasoningConfig {
	// Only these two have a single key. For "bedrock" the lookup finds nothing and `apiKey` is
	// empty; its credentials have fields of their own below.
	const keys: Partial<Record<string, string>> = {
		azure: env.getAzureApiKey(),
		vertex: env.getVertexApiKey(),
	};
	// `||` and not `??`, because a field left blank may arrive as an empty string, which must give
	// way to the configuration too.
	return {
		provider,
		apiKey: keys[provider] ?? "",
		bedrockRegion: preferences.bedrockRegion || env.getBedrockRegion(),
		bedrockProfile: preferences.bedrockProfile || env.getBedrockProfile(),
		bedrockAccessKeyId: env.getBedrockAccessKeyId(),
		bedrockSecretAccessKey: env.getBedrockSecretAccessKey(),
		bedrockSessionToken: env.getBedrockSessionToken(),
		azureEndpoint: preferences.azureEndpoint || env.getAzureEndpoint(),
		azureApiVersion: preferences.azureApiVersion || env.getAzureApiVersion(),
		vertexProject: preferences.vertexProject || env.getVertexProject(),
		vertexLocation: preferences.vertexLocation || env.getVertexLocation(),
	};
}
