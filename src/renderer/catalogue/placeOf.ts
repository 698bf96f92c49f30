import type { TFunction } from "i18next";
import { findProvider } from "#config/providers.ts";
import { serverName } from "#utils/catalogue/ownServer.ts";

/** Where somebody hears or reads, for people: a server of the user's own by its address, a service by its name. */
export const placeOf = (who: { provider: string; address: string }, t: TFunction): string => {
	if (who.provider === "local") return t("studio.engine.local");
	return serverName(who.address) || (findProvider(who.provider)?.label ?? who.provider);
};
