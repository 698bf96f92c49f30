import type { TokenStore } from "#helpers/app/configuration/tokenStore.ts";
import { proxyFetch } from "#shell/messages/proxyFetch.ts";
import type { Failure } from "#types/result.ts";
import { getApiUrl } from "./cloudAddresses.ts";

export interface CloudAccess {
	tokenStore: Pick<TokenStore, "get">;
}
interface CloudQuestion {
	method?: string;
	/** Sent as JSON, null too; without one there is no body. */
	body?: unknown;
}

/** To the maker's cloud, under the account that is signed in. */
export async function sendToCloud(
	path: string,
	{ method = "GET", body }: CloudQuestion,
	{ tokenStore }: CloudAccess,
): Promise<Response> {
	const base = getApiUrl();
	if (!base) throw new Error("Corvalen API URL not configured");
	const token = tokenStore.get();
	if (!token) throw new Error("Not authenticated");
	// Anything else could name another host, which would get the token.
	if (!path.startsWith("/")) throw new Error('A path of the cloud begins with "/"');
	return proxyFetch(`${base}${path}`, {
		method: method.toUpperCase(),
		headers: {
			Authorization: `Bearer ${token}`,
			...(body !== undefined && { "Content-Type": "application/json" }),
		},
		...(body !== undefined && { body: JSON.stringify(body) }),
	});
}

/** The two refusals that windows branch on, whatever else the cloud says. */
export function findCloudRefusal(
	{ status }: Pick<Response, "status">,
	unavailable = "Request timed out",
): Failure<"AUTH_EXPIRED" | "SERVER_ERROR"> | null {
	if (status === 401) return { success: false, error: "Session expired", code: "AUTH_EXPIRED" };
	return status === 503 ? { success: false, error: unavailable, code: "SERVER_ERROR" } : null;
}

/** What the cloud says of a failure, in either of its two forms. */
export function cloudErrorOf(reply: unknown, status: number): string {
	const { error } = (reply instanceof Object ? reply : {}) as { error?: unknown };
	const said = error instanceof Object && "message" in error ? error.message : error;
	return typeof said === "string" && said ? said : `API error: ${status}`;
}
