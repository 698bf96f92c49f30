import { type KeyedProvider, PROVIDERS, type ProviderId } from "#config/providers.ts";
import { i18n } from "#renderer/app/i18n.ts";
import { getSettings } from "#renderer/settings/settingsStore.ts";
import type { InferenceScope } from "#types/inference.ts";
import type { ReasoningConfig } from "#types/reasoning.ts";
import { type Route, type RouteRefusal, routeOf } from "#utils/reasoning/routeOf.ts";
import { roleKey } from "#utils/settings/inferenceScopes.ts";
import { getApiKey } from "./apiKeys.ts";
import { ServerFailure } from "./askServer.ts";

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

const refuse = (refusal: RouteRefusal): never => {
	const reasons: Record<RouteRefusal, string> = {
		unknownProvider: "Unsupported reasoning provider",
		noAddress: i18n.t("modelErrors.address.missing"),
		insecureAddress: i18n.t("modelErrors.address.insecure"),
		providerAddress: i18n.t("modelErrors.address.ofProvider"),
		noKey: "API key not configured",
	};
	throw Object.assign(new ServerFailure(reasons[refusal], 400), { code: refusal });
};

/** Where a call goes, and with which key. */
export async function findRoute(
	provider: ProviderId,
	{ lanUrl, baseUrl, customApiKey = "" }: ReasoningConfig,
): Promise<Route & { typedAddress: string }> {
	const [named, field] =
		provider === "lan" ? [lanUrl, "remoteUrl" as const] : [baseUrl, "cloudBaseUrl" as const];
	const server =
		named === undefined
			? findOwnServer(field, ["dictationCleanup", "textAgent"])
			: { address: named, key: customApiKey };
	const key = "key" in PROVIDERS[provider] ? await getApiKey(provider as KeyedProvider) : "";
	const route = routeOf({ provider, ownAddress: server?.address, ownKey: server?.key, keyOf: () => key });
	if (typeof route === "string") return refuse(route);
	return { ...route, typedAddress: "base" in PROVIDERS[provider] ? "" : (server?.address.trim() ?? "") };
}
