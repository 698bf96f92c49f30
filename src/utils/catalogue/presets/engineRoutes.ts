import { CORVALEN_CLOUD_ROUTE_ENABLED } from "#config/productFeatures.ts";
import { ENTERPRISE_PROVIDERS } from "#config/providers.ts";
import type { InferenceMode } from "#types/inference.ts";

/** Where work is done: on this computer, at a provider or server of the user's own, or in the maker's cloud. */
export type EngineRoute = "onDevice" | "ownProvider" | "talvenmarkCloud";

export const isRouteAvailable = (route: EngineRoute): boolean =>
	route !== "talvenmarkCloud" || CORVALEN_CLOUD_ROUTE_ENABLED;

/** The settings that say so together. */
interface RouteFields {
	mode: InferenceMode;
	provider: string;
	cloudMode?: string;
}

/** Servers that the user names by their address. */
export const isOwnServer = (provider: string): boolean => provider === "custom" || provider === "lan";
/** People find one entry for all of them. */
export const entryOf = (provider: string): string => (isOwnServer(provider) ? "custom" : provider);

/** "local" and the maker's cloud are routes of their own, no providers. */
export const ownProviderOf = (provider: string): string =>
	["local", "orvasi"].includes(provider) ? "" : provider;

function ownProviderMode(provider: string): InferenceMode {
	if (isOwnServer(provider)) return "self-hosted";
	return ENTERPRISE_PROVIDERS.includes(provider) ? "enterprise" : "providers";
}

/** What the settings become on a route; null: the route can't be taken. `wanted` are providers, the first choice first. */
export function routeFields(route: EngineRoute, ...wanted: string[]): RouteFields | null {
	if (route === "onDevice") return { mode: "local", provider: "local" };
	if (route !== "ownProvider") return null;
	const provider = wanted.map(ownProviderOf).find(Boolean) ?? "openai";
	return { mode: ownProviderMode(provider), provider, cloudMode: "byok" };
}

export function routeOfFields({ mode, provider, cloudMode }: RouteFields): EngineRoute {
	if (mode === "local" || provider === "local") return "onDevice";
	return cloudMode === "orvasi" || provider === "orvasi" ? "talvenmarkCloud" : "ownProvider";
}
