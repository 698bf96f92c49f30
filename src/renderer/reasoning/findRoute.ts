import { type KeyedProvider, PROVIDERS, type ProviderId } from "#config/providers.ts";
import { getSettings } from "#renderer/settings/settingsStore.ts";
import type { InferenceScope } from "#types/inference.ts";
import type { ReasoningConfig } from "#types/reasoning.ts";
import { type Route, type RouteRefusal, routeOf } from "#utils/reasoning/routeOf.ts";
import { roleKey } from "#utils/settings/inferenceScopes.ts";
import { getApiKey } from "./apiKeys.ts";
import { INSECURE_ADDRESS, ServerFailure } from "./askServer.ts";

interface OwnServer {
	address: string;
	key: string;
}
/** The server that a role names, with the key that was typed beside it: keys of other roles are for other servers. */
export function findOwnServer(
	field: "cloudBaseUrl" | "remoteUrl",
	scopes: InferenceScope[],
): OwnServer | undefined {
	const settings = getSettings();
	const scope = scopes.find((scope) => {
		const address = settings[roleKey(scope, field)].trim();
		return address && address !== PROVIDERS.openai.base; // what the setting holds before anybody has chosen
	});
	if (!scope) return undefined;
	return { address: settings[roleKey(scope, field)], key: settings[roleKey(scope, "customApiKey")] };
}

const REFUSALS: Record<RouteRefusal, string> = {
	unknownProvider: "Unsupported reasoning provider",
	noAddress: "No server address is set for this model",
	insecureAddress: INSECURE_ADDRESS,
	providerAddress: "This address belongs to a provider of its own. Choose that provider instead",
	noKey: "API key not configured",
};

/** Where a call goes, and with which key. */
export async function findRoute(
	provider: ProviderId,
	{ lanUrl, baseUrl, customApiKey = "" }: ReasoningConfig,
): Promise<Route & { typedAddress: string }> {
	const [named, field] =
		provider === "lan" ? [lanUrl, "remoteUrl" as const] : [baseUrl, "cloudBaseUrl" as const];
	const server = named?.trim()
		? { address: named, key: customApiKey }
		: findOwnServer(field, ["dictationCleanup", "textAgent"]);
	const key = "key" in PROVIDERS[provider] ? await getApiKey(provider as KeyedProvider) : "";
	const route = routeOf({ provider, ownAddress: server?.address, ownKey: server?.key, keyOf: () => key });
	if (typeof route === "string") throw new ServerFailure(REFUSALS[route], 400);
	return { ...route, typedAddress: "base" in PROVIDERS[provider] ? "" : (server?.address.trim() ?? "") };
}
