import { type KeyedProvider, PROVIDERS } from "#config/providers.ts";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { SecureCache } from "./secureCache.ts";

const cache = new SecureCache<string>();
/** How often a provider's key has changed. */
const changes = new Map<string, number>();

/** The key that the user has stored for a provider, and for nobody else. */
export async function getApiKey(provider: KeyedProvider): Promise<string> {
	const cached = cache.get(provider);
	if (cached) return cached;
	const changesBefore = changes.get(provider);
	const key = await bridge[`get${PROVIDERS[provider].key.member}`]().catch((error: unknown) => {
		logger.warn("API_KEY_LOOKUP_FAILED", { provider, error: errorMessage(error) }, "reasoning");
		return "";
	});
	if (!key) {
		const name = provider.charAt(0).toUpperCase() + provider.slice(1);
		throw new Error(`${name} API key not configured`);
	}
	// It may have been replaced while the answer was on its way.
	if (changes.get(provider) === changesBefore) cache.set(provider, key);
	return key;
}

/** After the user has changed it. */
export function clearApiKeyCache(provider: string): void {
	changes.set(provider, (changes.get(provider) ?? 0) + 1);
	cache.delete(provider);
}
