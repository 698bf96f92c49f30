import { getHostedAuthKey, getHostedAuthUrl } from "./cloudAddresses.ts";

const TIMEOUT_MS = 15_000;

interface HostedQuery {
	table: string;
	columns: string;
	/** Only rows with these values. */
	equals?: Record<string, string>;
	/** Only rows without these values. */
	differs?: Record<string, string>;
	/** A column; the lowest comes first. */
	order?: string;
}

/** Rows of a table that the hosted database shows to everybody; null where no database is set up. */
export async function readHostedTable(
	{ table, columns, equals = {}, differs = {}, order }: HostedQuery,
	env: NodeJS.ProcessEnv,
): Promise<Record<string, unknown>[] | null> {
	const address = getHostedAuthUrl(env);
	const key = getHostedAuthKey(env);
	if (!address || !key) return null;
	const query = new URLSearchParams({ select: columns });
	for (const [column, value] of Object.entries(equals)) query.set(column, `eq.${value}`);
	for (const [column, value] of Object.entries(differs)) query.set(column, `neq.${value}`);
	if (order) query.set("order", `${order}.asc`);
	const response = await fetch(`${address}/rest/v1/${table}?${query.toString()}`, {
		headers: { apikey: key, authorization: `Bearer ${key}` },
		signal: AbortSignal.timeout(TIMEOUT_MS),
	});
	const answer: unknown = await response.json().catch(() => null);
	if (response.ok && Array.isArray(answer)) return answer;
	const reason = answer instanceof Object && "message" in answer ? answer.message : null;
	throw new Error(typeof reason === "string" ? reason : `unexpected-response (${response.status})`);
}
