import { findProvider, PROVIDERS } from "#config/providers.ts";

export function isValidApiKey(key: string | null | undefined, provider = "openai"): boolean {
	if (!key?.trim()) return false;
	return key !== (findProvider(provider)?.key?.placeholder ?? PROVIDERS.openai.key.placeholder);
}
