/*
 * Keeps one row of display and status data per integration slug in `integration_connections`. Each
 * method goes through ctx.attemptOr with a fallback answer: an empty list, null or a failed
 * Outcome. A save first reads the stored row through find, merges the given changes into it, then
 * writes the whole row back. The merge matters because the write replaces the row instead of
 * updating single columns.
 */
import type { StoreContext } from "#helpers/store/storeContext.ts";
import type { IntegrationConnectionRow } from "#types/catalogues.ts";
import type { Outcome } from "#types/result.ts";

/** Only what is given changes. */
type ConnectionChanges = Partial<Omit<IntegrationConnectionRow, "slug" | "footer_enabled">> & {
	slug: string;
	footer_enabled?: boolean | 0 | 1;
};

export type ConnectionsStore = ReturnType<typeof connectionsStore>;

/** What is known of a connected integration without its secret. Nothing here raises. */
export const connectionsStore = (ctx: StoreContext) => {
	const find = (slug: string) =>
		ctx.sql<IntegrationConnectionRow>("SELECT * FROM integration_connections WHERE slug = ?").get(slug);
	const failed = (error: string): Outcome => ({ success: false, error });

	return {
		getIntegrationConnections: ctx.attemptOr(
			"Error reading integration connections",
			"database",
			() => [],
			() => ctx.sql<IntegrationConnectionRow>("SELECT * FROM integration_connections").all(),
		),

		getIntegrationConnection: ctx.attemptOr(
			"Error reading integration connection",
			"database",
			() => null,
			(slug: string) => find(slug) ?? null,
			(slug) => ({ slug }),
		),

		/**
		 * null keeps a value, except in `last_error`, where it ends the failure. An empty text clears a value, such as
		 * a destination that no longer exists.
		 */
		upsertIntegrationConnection: ctx.attemptOr(
			"Error saving integration connection",
			"database",
			failed,
			(changes: ConnectionChanges): Outcome => {
				// Missing changes and an empty slug are both refused here, before the table is
				// read.
				if (!changes?.slug) return failed("slug is required");
				const stored = find(changes.slug);
				// `??` falls back to the stored value, then `||` turns an empty text into null.
				// With "a" stored, null or a left out column gives "a", while "" gives null.
				const value = (
					column:
						| "account_label"
						| "target_id"
						| "target_name"
						| "connected_at"
						| "last_push_at"
						| "recent_targets",
				) => (changes[column] ?? stored?.[column]) || null;
				// Defaults in a destructuring apply to undefined alone, so a given null in
				// `last_error` gets through and clears the stored error. A new row without a
				// choice gets footer_enabled 1.
				const { last_error = stored?.last_error ?? null, footer_enabled = stored?.footer_enabled ?? 1 } =
					changes;
				// REPLACE drops the old row and inserts a new one, so a column left out of this
				// list would lose its stored value.
				ctx
					.sql(
						`INSERT OR REPLACE INTO integration_connections (slug, account_label, target_id, target_name,
							connected_at, last_push_at, last_error, recent_targets, footer_enabled)
						VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?)`,
					)
					.run(
						changes.slug,
						value("account_label"),
						value("target_id"),
						value("target_name"),
						value("connected_at"),
						value("last_push_at"),
						last_error,
						value("recent_targets"),
						footer_enabled ? 1 : 0,
					);
				return { success: true };
			},
			(changes) => ({ slug: changes?.slug }),
		),

		deleteIntegrationConnection: ctx.attemptOr(
			"Error deleting integration connection",
			"database",
			failed,
			(slug: string): Outcome => {
				// A slug without a row still answers success, as the count of changes isn't looked
				// at.
				ctx.sql("DELETE FROM integration_connections WHERE slug = ?").run(slug);
				return { success: true };
			},
			(slug) => ({ slug }),
		),
	};
};
