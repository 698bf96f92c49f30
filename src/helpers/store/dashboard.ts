/*
 * Gathers the dashboard's figures from notes and transcriptions that aren't deleted: totals, use
 * by model and the five notes changed last. All of it is read in one call, and if that fails the
 * answer is zeros and empty lists in the same shape.
 */
import type { DashboardModelUsage, DashboardRecentNote } from "#types/activity.ts";
import type { StoreStats } from "#types/store.ts";
import type { StoreContext } from "./storeContext.ts";

export type DashboardStore = ReturnType<typeof dashboardStore>;

export const dashboardStore = (ctx: StoreContext) => ({
	getDashboardStats: ctx.attemptOr(
		"Error getting dashboard stats",
		"database",
		() => ({
			summary: { totalMinutesRecorded: 0, totalNotes: 0, totalTranscriptions: 0 },
			modelUsage: [],
			recentNotes: [],
		}),
		(): StoreStats => {
			// Expects a query that names its results `n` and `ms`. SQL's total() gives 0 for no
			// rows where sum() would give NULL, so an empty table adds up without a special case.
			const total = (query: string) => ctx.sql<{ n: number; ms: number }>(query).get() ?? { n: 0, ms: 0 };
			const recordings = total(
				"SELECT count(*) AS n, total(audio_duration_ms) AS ms FROM transcriptions WHERE deleted_at IS NULL",
			);
			const notes = total(
				"SELECT count(*) AS n, total(audio_duration_seconds) * 1000 AS ms FROM notes WHERE deleted_at IS NULL",
			);
			// Dividing by 6000, rounding and dividing by 10 gives minutes with one decimal:
			// 100,000 ms becomes 16.67, then 17, then 1.7. Recordings without a provider or model
			// count in the totals but not in `modelUsage`, where 'whisper' and 'nvidia' are added
			// to 'local'.
			return {
				summary: {
					totalMinutesRecorded: Math.round((recordings.ms + notes.ms) / 6000) / 10,
					totalNotes: notes.n,
					totalTranscriptions: recordings.n,
				},
				// The index counts each engine; only these few rows get their common name.
				modelUsage: ctx
					.sql<DashboardModelUsage>(
						`SELECT iif(provider IN ('whisper', 'nvidia'), 'local', provider) AS provider, model,
							sum(n) AS count, sum(ms) AS totalDurationMs
						FROM (
							SELECT provider, model, count(*) AS n, coalesce(sum(audio_duration_ms), 0) AS ms
							FROM transcriptions
							WHERE deleted_at IS NULL AND provider IS NOT NULL AND model IS NOT NULL
							GROUP BY provider, model
						)
						GROUP BY 1, 2 ORDER BY count DESC`,
					)
					.all(),
				recentNotes: ctx
					.sql<DashboardRecentNote>(
						`SELECT id, title, note_type, updated_at FROM notes WHERE deleted_at IS NULL
						ORDER BY updated_at DESC LIMIT 5`,
					)
					.all(),
			};
		},
	),
});
