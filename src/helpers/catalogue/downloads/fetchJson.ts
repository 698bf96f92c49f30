/*
 * Fetches JSON with a limit of 30 seconds and returns it unchecked, as `unknown`; an unsuccessful
 * status becomes an error that carries it.
 */
import { httpError } from "./downloadError.ts";
import { httpGet } from "./httpGet.ts";

const TIMEOUT_MS = 30_000;

/** For lists of releases. */
export async function fetchJson(
	url: string,
	{ headers }: { headers?: Record<string, string> } = {},
): Promise<unknown> {
	const answer = await httpGet(url, { headers, signal: AbortSignal.timeout(TIMEOUT_MS) });
	if (answer.ok) return answer.json();
	// Nobody reads this body, so it is given up explicitly.
	await answer.body?.cancel();
	throw httpError(answer.status, `HTTP ${answer.status} fetching ${url}`);
}
