/** Providers that are always reached with the user's own key. */
export const BYOK_CLOUD_PROVIDERS: readonly string[] = ["openrouter", "groq", "mistral", "custom"];
export const ENTERPRISE_PROVIDERS: readonly string[] = ["bedrock", "azure", "vertex"];

const OPENAI_BASE = "https://api.openai.com/v1";
export const API_ENDPOINTS = {
	OPENAI_BASE,
	/** Where dictation goes with the user's own key, unless the settings name another address. */
	TRANSCRIPTION_BASE: OPENAI_BASE,
};
