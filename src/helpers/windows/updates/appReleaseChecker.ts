import { getHostedAuthKey, getHostedAuthUrl } from "#helpers/account/cloudAddresses.ts";
import { readHostedTable } from "#helpers/account/readHostedTable.ts";
import { resolveAppChannel } from "#helpers/app/appChannel.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import type { Log } from "#utils/lib/log.ts";
import {
	decideReleasePolicy,
	type PolicyChannel,
	type ReleasePolicyEvaluation,
	type ReleasePolicyRow,
} from "#utils/windows/releasePolicy.ts";

const COLUMNS = "latest_version,min_version,release_notes,enabled";

/** Whether there is a service that may ask something of this version. */
export const hasReleasePolicy = (env: NodeJS.ProcessEnv): boolean =>
	getHostedAuthUrl(env) !== "" && getHostedAuthKey(env) !== "";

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
	env: NodeJS.ProcessEnv,
): Promise<ReleasePolicyRow | null> {
	const rows = await readHostedTable({ table: "app_releases", columns: COLUMNS, equals: { channel } }, env);
	if (rows && rows.length > 1) throw new Error("There must be one row for a channel");
	return (rows?.[0] as ReleasePolicyRow | undefined) ?? null;
}
