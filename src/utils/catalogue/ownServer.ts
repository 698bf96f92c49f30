import { API_ENDPOINTS } from "#config/providers.ts";
import { normalizeBaseUrl } from "#utils/reasoning/baseUrl.ts";

/** Whether the user has named a server; what the setting holds before that is the first provider's address. */
export const hasOwnAddress = (address: string | undefined): boolean => {
	const named = address?.trim() ?? "";
	return named !== "" && !Object.values(API_ENDPOINTS).includes(named);
};

/** For people. Other versions may have stored anything under an address. */
export const serverName = (address: string): string =>
	(URL.canParse(address) && new URL(address).host) || address;

/** Whether the key typed for one address is meant for the other. */
export const isSameServer = (one: string, other: string): boolean => originOf(one) === originOf(other);
export const originOf = (address: string): string => {
	const base = normalizeBaseUrl(address);
	return URL.canParse(base) ? new URL(base).origin : base;
};
