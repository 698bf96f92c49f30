/*
 * Decides the address and key for a call before anything is sent to a model. findRoute gathers the
 * typed address, the key stored for it and the provider's key, and leaves the judgement to
 * routeOf. That returns either a route or the name of a refusal, which refuse turns into a thrown
 * error.
 */
import { type KeyedProvider, PROVIDERS, type ProviderId } from "#config/providers.ts";
import { bridge } from "#renderer/app/bridge.ts";
import { i18n } from "#renderer/app/i18n.ts";
import type { ReasoningConfig } from "#types/reasoning.ts";
import { isOwnServer } from "#utils/catalogue/presets/engineRoutes.ts";
import { type Route, type RouteRefusal, routeOf } from "#utils/reasoning/routeOf.ts";
import { ServerFailure } from "#utils/reasoning/serverFailure.ts";
import { getApiKey } from "./apiKeys.ts";

const refuse = (refusal: RouteRefusal): never => {
	const reasons: Record<RouteRefusal, string> = {
		unknownProvider: "Unsupported reasoning provider",
		noAddress: i18n.t("modelErrors.address.missing"),
		insecureAddress: i18n.t("modelErrors.address.insecure"),
		loginInAddress: i18n.t("modelErrors.address.login"),
		providerAddress: i18n.t("modelErrors.address.ofProvider"),
		noKey: "API key not configured",
	};
	// The refusal's name stays on the error as its code, so that the toast can give advice on it,
	// as for "noAddress".
	throw Object.assign(new ServerFailure(reasons[refusal], 400), { code: refusal });
};

/** Where a call goes, and with which key: what was typed for a server comes only with that server's address. */
export async function findRoute(
	provider: ProviderId,
	{ lanUrl, baseUrl }: Pick<ReasoningConfig, "lanUrl" | "baseUrl">,
): Promise<Route> {
	const isOwn = isOwnServer(provider);
	// Trimmed, and empty for a provider that isn't one's own server: a baseUrl left over in the
	// config has no effect there.
	const ownAddress = (isOwn && (provider === "lan" ? lanUrl : baseUrl)?.trim()) || "";
	const ownKey = ownAddress && (await bridge.getServerKey("text", ownAddress));
	const key = "key" in PROVIDERS[provider] ? await getApiKey(provider as KeyedProvider) : "";
	const route = routeOf({ provider, ownAddress, ownKey, keyOf: () => key });
	return typeof route === "string" ? refuse(route) : route;
}
