/*
 * Answers reasoning calls through the bridge to the main process, without a request of the
 * renderer's own. askMain builds the strategies for Anthropic, local and enterprise models, which
 * differ in the bridge member, the fallback message and the access data they add. askAccount asks
 * cloudReason instead, inside withSessionRefresh, with options drawn from the settings. Either way
 * textOf turns the answer into plain text or a thrown error, so callers see failures only as
 * rejections.
 */
import { withSessionRefresh } from "#renderer/account/withSessionRefresh.ts";
import { bridge } from "#renderer/app/bridge.ts";
import { getSettings } from "#renderer/settings/settingsStore.ts";
import type { EnterpriseReasoningConfig, ReasoningConfig } from "#types/reasoning.ts";
import type { Failure } from "#types/result.ts";
import { getOpenAiApiConfig } from "#utils/catalogue/cloudModels.ts";
import type { ReasoningCall, ReasoningStrategy } from "./reasoningCall.ts";

type Answer = { success: true; text: string } | (Failure & { retryable?: boolean });
function textOf(answer: Answer, otherwise: string): string {
	if (answer.success) return answer.text;
	const { error, code, retryable } = answer;
	// The code is added only when there is one, while retryable is copied even if undefined. Both
	// travel on the error because callers get nothing else of the failed answer.
	throw Object.assign(new Error(error || otherwise), { ...(code && { code }), retryable });
}

/** What the main process needs of a call. Addresses and keys of other servers stay here. */
const configOf = ({ config }: ReasoningCall): ReasoningConfig => {
	const { systemPrompt, temperature, maxTokens, disableThinking, purpose } = config;
	return { systemPrompt, temperature, maxTokens, disableThinking, purpose };
};

/** What each of them is reached with. None gets to know the others' secrets. */
function enterpriseAccess(provider: string): EnterpriseReasoningConfig {
	const settings = getSettings();
	if (provider === "azure") {
		const { azureEndpoint, azureApiVersion, azureApiKey } = settings;
		return { azureEndpoint, azureApiVersion, apiKey: azureApiKey };
	}
	if (provider === "vertex") {
		const { vertexProject, vertexLocation, vertexApiKey } = settings;
		return { vertexProject, vertexLocation, apiKey: vertexApiKey };
	}
	// Reached by every provider other than "azure" and "vertex", so a new enterprise provider
	// without its own branch would be sent the Bedrock login.
	const { bedrockRegion, bedrockProfile, bedrockAccessKeyId } = settings;
	const { bedrockSecretAccessKey, bedrockSessionToken } = settings;
	const login = { bedrockAccessKeyId, bedrockSecretAccessKey, bedrockSessionToken };
	return { bedrockRegion, bedrockProfile, ...login, apiKey: "" };
}

/** What is called off here ends in the main process as well. */
const askMain =
	(
		member: "processAnthropicReasoning" | "processLocalReasoning" | "processEnterpriseReasoning",
		otherwise: string,
		accessOf: (call: ReasoningCall) => EnterpriseReasoningConfig = () => ({}),
	): ReasoningStrategy =>
	async (call) => {
		const { text, model, agentName, signal } = call;
		// The same id goes out in the config and in cancelReasoning; that is how an abort names
		// the one question it means.
		const questionId = crypto.randomUUID();
		const callOff = () => void bridge.cancelReasoning(questionId);
		signal?.addEventListener("abort", callOff, { once: true });
		// Later spreads win: access data overrides the call's config, and nothing can override the
		// id.
		const config = { ...configOf(call), ...accessOf(call), questionId };
		const answer = await bridge[member](text, model, agentName, config);
		// The signal may outlive this question, and an abort after the answer must not cancel an
		// id that is already done.
		signal?.removeEventListener("abort", callOff);
		return textOf(answer, otherwise);
	};
export const askAnthropic = askMain("processAnthropicReasoning", "Anthropic reasoning failed");
export const askLocal = askMain("processLocalReasoning", "Local reasoning failed");
export const askEnterprise = askMain(
	"processEnterpriseReasoning",
	"Enterprise reasoning failed",
	({ provider, model }) => {
		const { supportsTemperature } = getOpenAiApiConfig(model);
		return { provider, supportsTemperature, ...enterpriseAccess(provider) };
	},
);

/** From these the maker's cloud builds its prompt for tidying up. */
export function accountOptions() {
	const { customPrompts, customDictionary, preferredLanguage, uiLanguage } = getSettings();
	const spoken = { language: preferredLanguage || "auto", locale: uiLanguage || "en" };
	// An empty cleanup prompt becomes undefined, so it doesn't count as a prompt of the user's.
	return { customDictionary, customPrompt: customPrompts.cleanup || undefined, ...spoken };
}
export const askAccount: ReasoningStrategy = async ({ text, model, agentName, config }) => {
	// For a cleanup this is false, and spreading false adds nothing. For other purposes the call's
	// own system prompt goes along, and customPrompt is set to undefined to blot out the cleanup
	// prompt from accountOptions.
	const own = config.purpose !== "cleanup" && {
		systemPrompt: config.systemPrompt,
		customPrompt: undefined,
	};
	const options = { ...accountOptions(), ...own };
	return withSessionRefresh(async () => {
		const answer = await bridge.cloudReason(text, { ...options, model, agentName });
		// Unwrapped inside the callback, so that a failed answer reaches withSessionRefresh as a
		// thrown error and not as an ordinary result.
		return textOf(answer, "Corvalen cloud reasoning failed");
	});
};
