/** How a service is spoken to. "enterprise" ones are reached through their own client, "account" through the maker's cloud. */
export type LanguageWire = "openai" | "chat" | "gemini" | "anthropic" | "local" | "account" | "enterprise";

interface OwnKey {
	/** Its members of the bridge and of the configuration are `get` and `save` before this. */
	member: string;
	variable: string;
	/** What templates of settings files hold where the key belongs. */
	placeholder?: string;
}
interface Provider {
	/** As people read it. */
	label: string;
	/** Where its requests go; without one, the user names the address or there is none. */
	base?: string;
	key?: OwnKey;
	/** As a language model, if it has any. */
	text?: {
		wire: LanguageWire;
		/** It may also be used without a key. */
		isKeyOptional?: true;
		/** Of the two forms of OpenAI's interface it knows the older one alone. */
		isOlderFormOnly?: true;
	};
	/** Whether it recognises recordings, and with which model unless another one fits, or that one has ended. */
	speech?: {
		defaultModel: string;
		/** A chosen model that doesn't match belongs to another provider. */
		fits: RegExp;
	};
	/** Always reached with the user's own key, whatever the account offers. */
	isAlwaysOwnKey?: true;
	/** For people: how its models are used, and where they make their key. */
	pages?: { docs: string; keys: string };
}

/** What was set when this build was made (`vite.config.ts`): a company may reach OpenAI through a gateway of its own. */
declare const BUILD_ADDRESSES: { openAi: string; transcription: string } | undefined;
const built = typeof BUILD_ADDRESSES === "undefined" ? { openAi: "", transcription: "" } : BUILD_ADDRESSES;
const OPENAI_BASE = built.openAi || "https://api.openai.com/v1";

/** Every service that words or sound can be sent to. Nothing else in the application names their addresses. */
export const PROVIDERS = {
	openai: {
		label: "OpenAI",
		base: OPENAI_BASE,
		key: { member: "OpenAIKey", variable: "OPENAI_API_KEY", placeholder: "your_openai_api_key_here" },
		text: { wire: "openai" },
		speech: { defaultModel: "gpt-4o-mini-transcribe", fits: /^gpt-(?!live).*transcribe|^gpt-4o|^whisper-1$/ },
		pages: { docs: "https://platform.openai.com/docs", keys: "https://platform.openai.com/api-keys" },
	},
	anthropic: {
		label: "Anthropic",
		base: "https://api.anthropic.com/v1",
		key: { member: "AnthropicKey", variable: "ANTHROPIC_API_KEY" },
		text: { wire: "anthropic" },
		pages: { docs: "https://docs.anthropic.com", keys: "https://console.anthropic.com/settings/keys" },
	},
	gemini: {
		label: "Gemini",
		base: "https://generativelanguage.googleapis.com/v1beta",
		key: { member: "GeminiKey", variable: "GEMINI_API_KEY" },
		text: { wire: "gemini" },
		pages: { docs: "https://ai.google.dev/gemini-api/docs", keys: "https://aistudio.google.com/app/apikey" },
	},
	groq: {
		label: "Groq",
		base: "https://api.groq.com/openai/v1",
		key: { member: "GroqKey", variable: "GROQ_API_KEY", placeholder: "your_groq_api_key_here" },
		text: { wire: "chat" },
		speech: { defaultModel: "whisper-large-v3-turbo", fits: /^whisper-large-v3/ },
		isAlwaysOwnKey: true,
		pages: { docs: "https://console.groq.com/docs", keys: "https://console.groq.com/keys" },
	},
	mistral: {
		label: "Mistral",
		base: "https://api.mistral.ai/v1",
		key: { member: "MistralKey", variable: "MISTRAL_API_KEY", placeholder: "your_mistral_api_key_here" },
		speech: { defaultModel: "voxtral-mini-latest", fits: /^voxtral-/ },
		isAlwaysOwnKey: true,
		pages: { docs: "https://docs.mistral.ai", keys: "https://console.mistral.ai/api-keys" },
	},
	openrouter: {
		label: "OpenRouter",
		base: "https://openrouter.ai/api/v1",
		key: {
			member: "OpenRouterKey",
			variable: "OPENROUTER_API_KEY",
			placeholder: "your_openrouter_api_key_here",
		},
		text: { wire: "openai", isOlderFormOnly: true },
		speech: { defaultModel: "google/gemini-3.8-flash", fits: /\// },
		isAlwaysOwnKey: true,
		pages: { docs: "https://openrouter.ai/docs", keys: "https://openrouter.ai/keys" },
	},
	/** These two recognise while somebody speaks. */
	assemblyai: { label: "AssemblyAI", base: "https://streaming.assemblyai.com/v3" },
	deepgram: { label: "Deepgram", base: "https://api.deepgram.com/v1" },
	/** A server of the user's choice. Its key belongs to the role or the recordings that name its address. */
	custom: {
		label: "Custom",
		text: { wire: "openai", isKeyOptional: true },
		speech: { defaultModel: "whisper-1", fits: /./ },
		isAlwaysOwnKey: true,
	},
	/** One in the user's own network. */
	lan: { label: "LAN", text: { wire: "chat", isKeyOptional: true } },
	local: { label: "Local", text: { wire: "local" } },
	orvasi: { label: "Corvalen Cloud", text: { wire: "account" } },
	bedrock: { label: "Amazon Bedrock", text: { wire: "enterprise" } },
	azure: { label: "Azure OpenAI", text: { wire: "enterprise" } },
	vertex: { label: "Google Vertex AI", text: { wire: "enterprise" } },
} as const satisfies Record<string, Provider>;

export type ProviderId = keyof typeof PROVIDERS;
/** Those that the user has a key of. */
export type KeyedProvider = {
	[Id in ProviderId]: (typeof PROVIDERS)[Id] extends { key: OwnKey } ? Id : never;
}[ProviderId];
type KeyOf<Id extends KeyedProvider> = (typeof PROVIDERS)[Id]["key"];
/** "openaiApiKey": the setting that holds a provider's key. */
export type KeySetting = `${KeyedProvider}ApiKey`;
export type KeyMember = KeyOf<KeyedProvider>["member"];
export type KeyVariable = KeyOf<KeyedProvider>["variable"];

export const isProvider = (name: string): name is ProviderId => Object.hasOwn(PROVIDERS, name);
export const findProvider = (name: string): Provider | undefined =>
	isProvider(name) ? PROVIDERS[name] : undefined;

const all: [ProviderId, Provider][] = Object.entries(PROVIDERS) as [ProviderId, Provider][];
export const KEYED_PROVIDERS = all.flatMap(([id, { key }]) => (key ? [id as KeyedProvider] : []));
export const keySettingOf = (provider: KeyedProvider): KeySetting => `${provider}ApiKey`;

/** Providers that are always reached with the user's own key. */
export const BYOK_CLOUD_PROVIDERS: readonly string[] = all.flatMap(([id, { isAlwaysOwnKey }]) =>
	isAlwaysOwnKey ? [id] : [],
);
/** Where recordings may be sent, in the order in which it is offered. */
export const SPEECH_PROVIDERS = all.flatMap(([id, { speech }]) => (speech ? [id] : []));
export const ENTERPRISE_PROVIDERS: readonly string[] = all.flatMap(([id, { text }]) =>
	text?.wire === "enterprise" ? [id] : [],
);

export const API_ENDPOINTS = {
	OPENAI_BASE: PROVIDERS.openai.base,
	/** Where dictation goes with the user's own key, unless the settings name another address. */
	TRANSCRIPTION_BASE: built.transcription || OPENAI_BASE,
};
