import { CORVALEN_CLOUD_ROUTE_ENABLED } from "#config/productFeatures.ts";

/** Where work is done: on this computer, at a provider or server of the user's own, or in the maker's cloud. */
export type EngineRoute = "onDevice" | "ownProvider" | "talvenmarkCloud";

export const isRouteAvailable = (route: EngineRoute): boolean =>
	route !== "talvenmarkCloud" || CORVALEN_CLOUD_ROUTE_ENABLED;

/** Servers that the user names by their address. */
export const isOwnServer = (provider: string): boolean => provider === "custom" || provider === "lan";
/** People find one entry for all of them. */
export const entryOf = (provider: string): string => (isOwnServer(provider) ? "custom" : provider);
