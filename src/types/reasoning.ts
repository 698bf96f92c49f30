import type { CloudSttReport } from "./speech.ts";

/** Calls to language models that the main process makes for a window. */
export interface EnterpriseConfig {
	bedrockRegion?: string;
	bedrockProfile?: string;
	bedrockAccessKeyId?: string;
	bedrockSecretAccessKey?: string;
	bedrockSessionToken?: string;
	azureEndpoint?: string;
	azureApiVersion?: string;
	vertexProject?: string;
	vertexLocation?: string;
}
export type EnterpriseProvider = "bedrock" | "azure" | "vertex";

/**
 * Who dictates waits for tidied words, and who asks for an answer; nobody sits and waits for a summary. An empty reply
 * fails there, while the others get their text back.
 */
export type Purpose = "cleanup" | "answer" | "summary";

export interface ReasoningConfig {
	provider?: string;
	/** Of a self-hosted server. */
	lanUrl?: string;
	systemPrompt?: string;
	temperature?: number;
	maxTokens?: number;
	disableThinking?: boolean;
	/** Without one it is a question that somebody wants answered. */
	purpose?: Purpose;
	/** Of a server that the user has named. */
	baseUrl?: string;
	/** Names a question that the main process asks, so that it can be called off. */
	questionId?: string;
}
export interface EnterpriseReasoningConfig extends ReasoningConfig, EnterpriseConfig {
	apiKey?: string;
	/** False: none is sent. */
	supportsTemperature?: boolean;
	timeoutMs?: number;
}

/** The cloud builds the prompt from these, and keeps the figures of the dictation. */
export interface CloudReasonOptions extends CloudSttReport {
	/** Empty: the cloud chooses. */
	model?: string;
	agentName?: string | null;
	customDictionary?: string[];
	customPrompt?: string;
	systemPrompt?: string;
	language?: string;
	locale?: string;
	audioSizeBytes?: number;
	audioFormat?: string;
	clientTotalMs?: number;
}
export interface CloudReasonAnswer {
	text: string;
	model?: string;
	provider?: string;
	/** How the cloud chose its prompt. */
	promptMode?: string;
	matchType?: string;
}
