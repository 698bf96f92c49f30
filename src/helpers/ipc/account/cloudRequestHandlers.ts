/*
 * Passes requests from the windows on to the cloud API and turns what comes back into result
 * objects. Both members go through sendToCloud with the shared token store, let findCloudRefusal
 * answer first, and throw on any other bad status, so that attempt logs the error and hands back a
 * failure.
 */
import type { cloud } from "#bridge/contract/cloud.ts";
import type { HandlersOf } from "#bridge/define.ts";
import { getApiUrl } from "#helpers/account/cloudAddresses.ts";
import {
	type CloudAccess,
	cloudErrorOf,
	findCloudRefusal,
	sendToCloud,
} from "#helpers/account/cloudRequest.ts";
import { RUN_ID } from "#helpers/account/runId.ts";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import type { ShellApp } from "#types/shell.ts";
import { attempt } from "#utils/lib/attempt.ts";

export interface CloudRequestNeeds extends CloudAccess {
	app: Pick<ShellApp, "version">;
}

export const cloudRequestHandlers = ({ tokenStore, app: { version } }: CloudRequestNeeds) =>
	({
		cloudApiRequest: ({ method, path, body }) =>
			attempt(
				debugLogger,
				{ failure: "Cloud API request error", scope: "cloud-api", about: { path } },
				async () => {
					const response = await sendToCloud(path, { method, body }, { tokenStore });
					// This must come before the body is read: a refusal found here is returned as
					// it is, without being thrown and logged as an error.
					const refusal = findCloudRefusal(response, "Service temporarily unavailable");
					if (refusal) return refusal;
					// A body that is not JSON becomes null, so a bad status is still reported with
					// its number and not as a parsing error. A good status with such a body counts
					// as success with null data.
					const data: unknown = await response.json().catch(() => null);
					if (!response.ok) throw new Error(cloudErrorOf(data, response.status));
					return { success: true, data };
				},
			),

		cloudStreamingUsage: async (text, audioDurationSeconds, report) => {
			if (!getApiUrl()) return { success: true }; // nobody counts, and nothing is missing
			const body = {
				text,
				audioDurationSeconds,
				sessionId: RUN_ID,
				clientType: "desktop",
				appVersion: version,
				clientVersion: version,
				sttProvider: report.sttProvider,
				sttModel: report.sttModel,
				sttProcessingMs: report.sttProcessingMs,
				sttLanguage: report.sttLanguage,
				audioSizeBytes: report.audioSizeBytes,
				audioFormat: report.audioFormat,
				clientTotalMs: report.clientTotalMs,
				sendLogs: report.sendLogs,
			};
			return attempt(
				debugLogger,
				{ failure: "Cloud streaming usage error", scope: "cloud-api" },
				async () => {
					const response = await sendToCloud(
						"/api/streaming-usage",
						{ method: "POST", body },
						{ tokenStore },
					);
					const refusal = findCloudRefusal(response);
					if (refusal) return refusal;
					if (!response.ok) throw new Error(`API error: ${response.status}`);
					// The flag stands after the spread, so it wins over a success field in the
					// answer. Unlike above, an unreadable body makes the call fail.
					return { ...((await response.json()) as object), success: true };
				},
			);
		},
	}) satisfies Partial<HandlersOf<typeof cloud>>;
