/*
 * Asks the cloud whether it answers and how its speech recognition is set up, at the address a
 * `CloudSpeech` hands out. A failed request doesn't throw to the caller: the health check turns it
 * into a result with `ok: false`, the configuration request into a logged warning and null. An
 * empty base address counts as a working setup without a cloud, so both answer with success before
 * anything is sent.
 */
import { findCloudRefusal } from "#helpers/account/cloudRequest.ts";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import { proxyFetch } from "#shell/messages/proxyFetch.ts";
import type { CloudHealth } from "#types/account.ts";
import type { Failure } from "#types/result.ts";
import { classifyNetworkError, UNKNOWN_NETWORK_ERROR } from "#utils/app/classifyNetworkError.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import type { Log } from "#utils/lib/log.ts";
import type { CloudSpeech } from "./cloudSpeech.ts";

const HEALTH_LIMIT_MS = 3000;
type Access = Pick<CloudSpeech, "getUrl" | "getAuthHeader">;

/** As `classifyNetworkError`, with a line in the log. */
export function classifyAndLog(error: unknown, address: string, log: Pick<Log, "warn"> = debugLogger) {
	const found = classifyNetworkError(error);
	// An address that can't be parsed leaves host and path undefined instead of throwing while a
	// failure is being logged.
	const { host, pathname } = URL.canParse(address) ? new URL(address) : {};
	if (found) log.warn("Network error", { code: found.code, host, path: pathname }, "network");
	return found;
}

/** Whether the maker's cloud answers at all. */
export async function checkCloudHealth(cloud: Access): Promise<CloudHealth> {
	const base = cloud.getUrl();
	if (!base) return { ok: true, status: "ok", usingLocalSupabase: true };
	const url = `${base}/api/health`;
	try {
		const { ok, status, body } = await proxyFetch(url, { signal: AbortSignal.timeout(HEALTH_LIMIT_MS) });
		// The status is all that is wanted, and an unread body would hold on to its connection.
		await body?.cancel();
		return { ok, status };
	} catch (error) {
		return { ok: false, ...(classifyAndLog(error, url) ?? UNKNOWN_NETWORK_ERROR) };
	}
}

/** What the cloud says of its speech recognition. Null: it could not be had. */
export async function getCloudConfig<Config extends object>(
	path: "stt-config" | "note-recording-config",
	cloud: Access,
): Promise<({ success: true } & Config) | Failure | null> {
	const base = cloud.getUrl();
	// Without a cloud the answer holds `providers` alone, whatever else `Config` declares.
	if (!base) return { success: true, providers: [] } as unknown as { success: true } & Config;
	const headers = cloud.getAuthHeader();
	if (!headers) return null;
	try {
		const reply = await proxyFetch(`${base}/api/${path}`, { headers });
		const refusal = findCloudRefusal(reply);
		// An expired sign-in is handed on for both paths, any other refusal only for "stt-config".
		// For the other path it goes on to the status check.
		if (refusal?.code === "AUTH_EXPIRED" || (refusal && path === "stt-config")) return refusal;
		if (!reply.ok) throw new Error(`API error: ${reply.status}`);
		// `success` comes last, so a field of that name in the reply can't replace it.
		return { ...((await reply.json()) as Config), success: true };
	} catch (error) {
		debugLogger.warn(
			"The cloud's configuration isn't there",
			{ path, error: errorMessage(error) },
			"network",
		);
		return null;
	}
}
