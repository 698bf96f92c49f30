/*
 * Decides where a question is sent and which key goes with it. routeOf makes the decision from the
 * provider, the user's own address and the stored keys, and answers with a route or the name of a
 * refusal. findRoute hands it the keys and turns a refusal into an error with a sentence for the
 * user.
 */
import { findProvider, type KeyMember, PROVIDERS } from "#config/providers.ts";
import type { EnvironmentManager } from "#helpers/app/configuration/environmentManager.ts";
import { findServerKey, type ServerKeyStore } from "#helpers/app/configuration/serverKeys.ts";
import { type Route, type RouteRefusal, routeOf } from "#utils/reasoning/routeOf.ts";
import type { TextReader } from "#utils/reasoning/whoReads.ts";

/**
 * Asks for the key getters and the server keys alone, so a small object is enough in place of the
 * whole manager.
 */
export type KeyHolder = Pick<EnvironmentManager, `get${KeyMember}`> & ServerKeyStore;

/** Where a question goes, and with which key. */
export function findRoute(
	{ provider, address }: Pick<TextReader, "provider" | "address">,
	keys: KeyHolder,
): Route {
	const route = routeOf({
		provider,
		ownAddress: address,
		ownKey: address && findServerKey(keys, "text", address),
		// A function, so a stored key is read only if routeOf asks for it.
		keyOf: (keyed) => keys[`get${PROVIDERS[keyed].key.member}`](),
	});
	// A string is the name of a refusal; a route is an object.
	if (typeof route !== "string") return route;
	const label = findProvider(provider)?.label ?? provider;
	// The Record type demands a sentence for each refusal, so a new one in routeOf doesn't compile
	// until it has its text here.
	const reasons: Record<RouteRefusal, string> = {
		unknownProvider: `Unsupported reasoning provider: ${provider}`,
		noAddress: `${label} URL not configured`,
		insecureAddress: "HTTPS required (HTTP allowed for local network only)",
		loginInAddress: "Leave name and password out of the address. A key has a field of its own.",
		providerAddress: "This address belongs to a provider of its own. Choose that provider instead.",
		noKey: `${label} API key not configured`,
	};
	throw new Error(reasons[route]);
}
