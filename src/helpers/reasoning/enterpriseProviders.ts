import type { LanguageModel } from "ai";
import { proxyFetch } from "#shell/messages/proxyFetch.ts";
import type { EnterpriseConfig } from "#types/reasoning.ts";
import { isCutBy, type ModelAnswer } from "#utils/reasoning/providerWire.ts";

type Fetch = typeof globalThis.fetch;
/** The clients' requests keep to the same rules as all others: a redirect never takes a key along. */
const guardedFetch: Fetch = (address, { method, headers, body, signal } = {}) =>
	proxyFetch(address instanceof Request ? address.url : address.toString(), {
		method,
		headers: [...new Headers(headers)],
		body: body as string | Uint8Array<ArrayBuffer> | undefined,
		signal: signal ?? undefined,
	});

interface ModelChoice {
	provider: string;
	model: string;
	/** Of Azure or Vertex. */
	apiKey?: string;
	/** May hold more than this; only the chosen provider's own settings are read. */
	config: EnterpriseConfig;
	fetch?: Fetch;
}

type Client = (model: string) => LanguageModel;
/** Each sign-in takes a request or a program of its own. It holds until a question fails: the user may sign in anew. */
const signedIn = new Map<string, Client>();

/** A model in a company's own cloud. */
export async function getEnterpriseAIModel(choice: ModelChoice): Promise<LanguageModel> {
	const login = loginOf(choice);
	const client = signedIn.get(login) ?? (await createClient(choice));
	if (login) signedIn.set(login, client);
	return client(choice.model);
}

/** What the computer signs in with by itself; empty where the settings hold a key. */
function loginOf({ provider, apiKey, config }: ModelChoice): string {
	const { bedrockProfile, bedrockRegion, vertexProject, vertexLocation } = config;
	if (provider === "bedrock" && bedrockProfile) return `${provider} ${bedrockProfile} ${bedrockRegion}`;
	return provider === "vertex" && !apiKey ? `${provider} ${vertexProject} ${vertexLocation}` : "";
}

/** The large clients are loaded for those who use them. */
async function createClient(choice: ModelChoice): Promise<Client> {
	const { provider, apiKey = "", config, fetch = guardedFetch } = choice;
	if (provider === "bedrock") {
		const { createAmazonBedrock } = await import("@ai-sdk/amazon-bedrock");
		const region = config.bedrockRegion || "us-east-1";
		return createAmazonBedrock({ region, fetch, ...(await bedrockCredentials(config)) });
	}
	if (provider === "azure") {
		const { createAzure } = await import("@ai-sdk/azure");
		const endpoint = config.azureEndpoint?.replace(/\/+$/, "");
		if (!endpoint) throw new Error("No endpoint is set.");
		const apiVersion = config.azureApiVersion || "2024-10-21";
		const baseURL = `${endpoint}/openai`;
		return createAzure({ apiKey, baseURL, apiVersion, useDeploymentBasedUrls: true, fetch }).chat;
	}
	if (provider === "vertex") {
		const { createVertex } = await import("@ai-sdk/google-vertex");
		if (apiKey) return createVertex({ apiKey, fetch });
		const { vertexProject: project, vertexLocation } = config;
		return createVertex({ project, location: vertexLocation || "us-central1", fetch });
	}
	throw new Error(`Unsupported enterprise provider: ${provider}`);
}

/** Chosen ones hold, whatever the environment names. */
async function bedrockCredentials(config: EnterpriseConfig): Promise<object> {
	const { bedrockProfile: profile, bedrockAccessKeyId: accessKeyId } = config;
	const { bedrockSecretAccessKey: secretAccessKey, bedrockSessionToken } = config;
	if (profile) {
		const { fromNodeProviderChain } = await import("@aws-sdk/credential-providers");
		return { apiKey: "", credentialProvider: fromNodeProviderChain({ profile }) };
	}
	if (!accessKeyId || !secretAccessKey) return {};
	return { apiKey: "", accessKeyId, secretAccessKey, sessionToken: bedrockSessionToken || undefined };
}

interface Question extends ModelChoice {
	text: string;
	system?: string;
	maxTokens: number;
	/** Some models refuse any. */
	temperature?: number;
	timeoutMs: number;
	/** Calls it off. */
	signal?: AbortSignal;
}
export async function askEnterprise(question: Question): Promise<ModelAnswer> {
	const { text: prompt, system, maxTokens: maxOutputTokens, temperature, timeoutMs, signal } = question;
	const late = AbortSignal.timeout(timeoutMs);
	const [model, { generateText }] = await Promise.all([getEnterpriseAIModel(question), import("ai")]);
	globalThis.AI_SDK_LOG_WARNINGS = false;
	const answer = await generateText({
		model,
		system,
		prompt,
		maxOutputTokens,
		temperature,
		maxRetries: 0, // several would hide what went wrong
		abortSignal: signal ? AbortSignal.any([signal, late]) : late,
	}).catch((error: unknown) => {
		if (!signal?.aborted) signedIn.clear();
		throw error;
	});
	const text = answer.text.trim();
	return { text, isCut: isCutBy(answer.rawFinishReason, text) };
}
