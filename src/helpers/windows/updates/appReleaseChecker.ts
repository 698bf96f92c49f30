import { resolveAppChannel } from "#helpers/app/appChannel.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import type { Log } from "#utils/lib/log.ts";
import {
	decideReleasePolicy,
	type PolicyChannel,
	type ReleasePolicyEvaluation,
	type ReleasePolicyRow,
} from "#utils/windows/releasePolicy.ts";

const TIMEOUT_MS = 15_000;
const COLUMNS = "latest_version,min_version,release_notes,enabled";

/** What the hosted release policy asks of this version. Any failure counts as no policy, so it never blocks anybody. */
export async function evaluateReleasePolicy(
	version: string,
	env: NodeJS.ProcessEnv,
	log: Pick<Log, "info" | "error">,
): Promise<ReleasePolicyEvaluation | null> {
	const channel: PolicyChannel = resolveAppChannel(env) === "staging" ? "staging" : "production";
	try {
		const row = await fetchReleasePolicy(channel, env);
		if (!row) return null;
		const decided = decideReleasePolicy(row, version, channel);
		if (decided !== "invalid") return decided;
		log.info("Skipping release policy due to invalid semver", { version, ...row }, "updater");
	} catch (error) {
		log.error("Failed to fetch app_releases policy", { channel, error: errorMessage(error) }, "updater");
	}
	return null;
}

/** Null where no hosted service is configured, or where it says nothing of the channel. */
async function fetchReleasePolicy(
	channel: PolicyChannel,
	{ SUPABASE_URL: address, SUPABASE_ANON_KEY: key }: NodeJS.ProcessEnv,
): Promise<ReleasePolicyRow | null> {
	if (!address || !key) return null;
	const query = new URLSearchParams({ select: COLUMNS, channel: `eq.${channel}` });
	const response = await fetch(`${address.replace(/\/+$/, "")}/rest/v1/app_releases?${query.toString()}`, {
		headers: { apikey: key, authorization: `Bearer ${key}` },
		signal: AbortSignal.timeout(TIMEOUT_MS),
	});
	if (!response.ok) throw new Error(`The service answered ${response.status}`);
	const rows: unknown = await response.json();
	if (!Array.isArray(rows) || rows.length > 1) throw new Error("There must be one row for a channel");
	return rows[0] ?? null;
}
