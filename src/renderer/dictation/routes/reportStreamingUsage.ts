import type { AppBridge } from "#bridge/appBridge.ts";
import { withSessionRefresh } from "#renderer/account/withSessionRefresh.ts";
import { logger } from "#renderer/app/logger.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";

export type UsageReport = Parameters<AppBridge["cloudStreamingUsage"]>;

/** Tells the account of a dictation that its cloud has heard live. The dictation itself never waits for it, nor fails with it. */
export function reportStreamingUsage(
	bridge: Pick<AppBridge, "cloudStreamingUsage">,
	...report: UsageReport
): void {
	const send = async () => {
		const answer = await bridge.cloudStreamingUsage(...report);
		if (!answer.success) throw Object.assign(new Error(answer.error), { code: answer.code });
	};
	withSessionRefresh(send).catch((error: unknown) =>
		logger.error("Failed to report streaming usage", { error: errorMessage(error) }, "streaming"),
	);
}
