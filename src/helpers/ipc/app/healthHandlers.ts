/*
 * Hands the dashboard's three questions, on service health, provider usage and application
 * metrics, to the system health functions, all reading from the same hub of sources.
 */
import type { cloud } from "#bridge/contract/cloud.ts";
import type { HandlersOf } from "#bridge/define.ts";
import {
	getAppMetrics,
	getProviderUsageStats,
	getServiceHealth,
	type HealthSources,
} from "#helpers/app/systemHealth.ts";

/** The dashboard's part of the cloud members. */
export const healthHandlers = (hub: HealthSources) =>
	({
		getServiceHealth: () => getServiceHealth(hub),
		getProviderUsageStats: () => getProviderUsageStats(hub),
		getAppMetrics: () => getAppMetrics(hub),
	}) satisfies Partial<HandlersOf<typeof cloud>>;
