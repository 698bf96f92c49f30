import {
	findProvider,
	isProvider,
	type KeyedProvider,
	PROVIDERS,
	type ProviderId,
} from "#config/providers.ts";
import { isSecureEndpoint } from "#utils/app/secureEndpoint.ts";
import { isValidApiKey } from "#utils/dictation/isValidApiKey.ts";
import { normalizeBaseUrl } from "./baseUrl.ts";

export interface RouteChoice {
	provider: string;
	/** Of a server that the user has named, with the key that was typed for it. */
	ownAddress?: string;
	ownKey?: string;
	/** Beside that key an address of one of our providers is as good as any. */
	mayNameProvider?: boolean;
	keyOf(provider: KeyedProvider): string | undefined;
}
export interface Route {
	provider: ProviderId;
	label: string;
	/** Without a slash at its end. */
	base: string;
	/** What the user has typed for a server of their own; else empty. */
	typed: string;
	/** Empty where the server wants none. */
	key: string;
}
/** What keeps a request from leaving. */
export type RouteRefusal =
	"unknownProvider" | "noAddress" | "insecureAddress" | "loginInAddress" | "providerAddress" | "noKey";

/** Of those that can be chosen instead. */
const PROVIDER_HOSTS: readonly string[] = Object.values(PROVIDERS).flatMap((provider) =>
	"base" in provider && "text" in provider ? [new URL(provider.base).host] : [],
);

/**
 * The only place where an address and a key come together: a provider's key goes to that provider, the key typed for a
 * server of one's own to that server, and nothing takes another way because something is missing.
 */
export function routeOf({
	provider,
	ownAddress,
	ownKey,
	mayNameProvider,
	keyOf,
}: RouteChoice): Route | RouteRefusal {
	if (!isProvider(provider)) return "unknownProvider";
	const { label, base, key, text } = findProvider(provider) ?? { label: provider };
	if (base) {
		const own = key && keyOf(provider as KeyedProvider)?.trim();
		return isValidApiKey(own, provider) ? { provider, label, base, typed: "", key: own ?? "" } : "noKey";
	}
	const address = normalizeBaseUrl(ownAddress);
	// "localhost:8080" would be an address, too, of a protocol called "localhost"
	if (!/^https?:/i.test(address) || !URL.canParse(address)) return "noAddress";
	if (!isSecureEndpoint(address)) return "insecureAddress";
	const { username, password, host } = new URL(address);
	if (username || password) return "loginInAddress"; // addresses are shown, and travel to the account
	if (!mayNameProvider && PROVIDER_HOSTS.includes(host)) return "providerAddress";
	const ownRoute = {
		provider,
		label,
		base: address,
		typed: ownAddress?.trim() ?? "",
		key: ownKey?.trim() ?? "",
	};
	return ownRoute.key || text?.isKeyOptional ? ownRoute : "noKey";
}
