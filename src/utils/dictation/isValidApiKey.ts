/** What templates of settings files hold where a key belongs. */
const PLACEHOLDER_KEYS = {
	openai: "your_openai_api_key_here",
	groq: "your_groq_api_key_here",
	mistral: "your_mistral_api_key_here",
	openrouter: "your_openrouter_api_key_here",
};
const isNamed = (provider: string): provider is keyof typeof PLACEHOLDER_KEYS =>
	Object.hasOwn(PLACEHOLDER_KEYS, provider);

export function isValidApiKey(key: string | null | undefined, provider = "openai"): boolean {
	if (!key?.trim()) return false;
	return key !== PLACEHOLDER_KEYS[isNamed(provider) ? provider : "openai"];
}
