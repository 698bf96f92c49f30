import { createAnthropic } from "@ai-sdk/anthropic";
import { createGoogleGenerativeAI } from "@ai-sdk/google";
import { createOpenAI } from "@ai-sdk/openai";
import { createOpenAICompatible } from "@ai-sdk/openai-compatible";
import { extractReasoningMiddleware, type LanguageModel, type streamText, wrapLanguageModel } from "ai";
import { ENTERPRISE_PROVIDERS, isProvider } from "#config/providers.ts";
import { bridge } from "#renderer/app/bridge.ts";
import { getCloudModel, getOpenAiApiConfig } from "#utils/catalogue/cloudModels.ts";
import { settle } from "#utils/lib/settle.ts";
import { breakModelMarks } from "#utils/reasoning/modelMarks.ts";
import { questionAddress } from "#utils/reasoning/questionAddress.ts";
import type { Route } from "#utils/reasoning/routeOf.ts";
import { findRoute } from "./findRoute.ts";

export interface AgentModelConfig {
	/** A server in the user's network, this computer, or a provider. */
	route: "lan" | "local" | "provider";
	provider: string;
	model: string;
	lanUrl?: string;
	baseUrl?: string;
	disableThinking: boolean;
}
export interface AgentModelHandle {
	model: LanguageModel;
	temperature?: number;
	providerOptions?: Parameters<typeof streamText>[0]["providerOptions"];
}

const TEMPERATURE = 0.3;

type Server = Pick<Route, "base" | "key">;
const createChatModel = (name: string, { base, key }: Server, model: string, ask?: typeof fetch) =>
	createOpenAICompatible({ name, baseURL: base, fetch: ask, ...(key && { apiKey: key }) })(model);
/** Whatever it is sent: notes stand in questions, in results of tools and in what the model has said of them. */
const askOwnServer: typeof fetch = (url, init) =>
	fetch(url, typeof init?.body === "string" ? { ...init, body: breakModelMarks(init.body) } : init);
/** Servers that people run themselves may leave a model's thoughts in its answer. */
const createOwnModel = (server: Server, model: string): LanguageModel =>
	wrapLanguageModel({
		model: createChatModel("own", server, model, askOwnServer),
		middleware: extractReasoningMiddleware({ tagName: "think" }),
	});

function createProviderModel(provider: string, { base, key }: Server, model: string): LanguageModel {
	const access = { baseURL: base, apiKey: key };
	switch (provider) {
		case "openai":
			return createOpenAI(access)(model);
		case "anthropic":
			return createAnthropic(access)(model);
		case "gemini":
			return createGoogleGenerativeAI(access)(model);
		case "groq":
			return createChatModel(provider, { base, key }, model);
		case "openrouter":
			return createChatModel(provider, { base, key }, model.replace(/^openrouter\//, ""));
		case "custom":
			return createOwnModel({ base, key }, model);
		default:
			throw new Error(`Unsupported reasoning provider: ${provider}`);
	}
}

function providerOptionsOf({
	provider,
	model,
	disableThinking,
}: AgentModelConfig): AgentModelHandle["providerOptions"] {
	if (provider === "openai") return { openai: { store: false } };
	const known = getCloudModel(model);
	const thinksLess = known?.disableThinking || (disableThinking && known?.supportsThinking);
	return provider === "groq" && thinksLess ? { groq: { reasoningEffort: "none" } } : undefined;
}

async function findServer(...choice: Parameters<typeof findRoute>): Promise<Server> {
	const route = await findRoute(...choice);
	return { base: questionAddress(route).base, key: route.key };
}

/** A model that answers in a stream and calls tools, ready for all steps of one question. */
export async function createAgentModel(config: AgentModelConfig): Promise<AgentModelHandle> {
	const { route, provider, model, lanUrl, baseUrl } = config;
	if (ENTERPRISE_PROVIDERS.includes(provider)) {
		throw new Error("Chat is not yet supported with enterprise providers (Bedrock/Azure/Vertex).");
	}
	if (route === "lan") {
		if (!lanUrl?.trim()) throw new Error("No self-hosted server URL is set for chat.");
		return { model: createOwnModel(await findServer("lan", { lanUrl }), model), temperature: TEMPERATURE };
	}
	if (route === "local") {
		const started = await settle(bridge.llamaServerStart(model));
		if (!started.success || !started.port) {
			const { error, code } = started.success ? { error: "", code: undefined } : started;
			throw Object.assign(new Error(error || "Failed to start local model server"), { code });
		}
		const base = `http://127.0.0.1:${started.port}/v1`;
		return { model: createOwnModel({ base, key: "" }, model), temperature: TEMPERATURE };
	}
	if (!isProvider(provider)) throw new Error(`Unsupported reasoning provider: ${provider}`);
	const server = await findServer(provider, { baseUrl });
	return {
		model: createProviderModel(provider, server, model),
		temperature: getOpenAiApiConfig(model).supportsTemperature ? TEMPERATURE : undefined,
		providerOptions: providerOptionsOf(config),
	};
}
