import { type Environment, parseChannel, type ReleaseChannel } from "#utils/app/releaseChannel.ts";

/** The channel that start-up pinned. Anything unreadable counts as production, which allows the least. */
export const resolveAppChannel = (env: Environment = process.env): ReleaseChannel =>
	parseChannel(env.CORVALEN_CHANNEL) ?? "production";

export const isProductionChannel = (env: Environment = process.env): boolean =>
	resolveAppChannel(env) === "production";
