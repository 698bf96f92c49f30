/*
 * Keeps one row for each email address in `contacts` and searches them by address or name, at most
 * 20 at a time. A batch is written in one transaction, so it is stored as a whole or not at all.
 */
import type { StoreContext } from "#helpers/store/storeContext.ts";
import type { Contact } from "#types/calendar.ts";

export type ContactsStore = ReturnType<typeof contactsStore>;

export const contactsStore = (ctx: StoreContext) => ({
	/** A contact without a name keeps the one it has. */
	upsertContacts: ctx.attempt(
		"Error upserting contacts",
		"database",
		(contacts: readonly { email?: string | null; displayName?: string | null }[]) => {
			ctx.transaction(() => {
				for (const { email, displayName } of contacts) {
					const address = email?.trim().toLowerCase();
					if (!address) continue;
					// An empty name is passed as null, because `coalesce` would take an empty
					// string for a name.
					ctx
						.sql(
							`INSERT INTO contacts (email, display_name) VALUES (?, ?) ON CONFLICT (email) DO UPDATE
							SET display_name = coalesce(excluded.display_name, display_name), updated_at = datetime('now')`,
						)
						.run(address, displayName || null);
				}
			});
			return { success: true as const };
		},
	),

	searchContacts: ctx.attempt("Error searching contacts", "database", (query: string | null = null) => {
		const words = query ?? "";
		return ctx
			.sql<Contact>(
				`SELECT * FROM contacts WHERE says(email, ?) OR says(display_name, ?)
				ORDER BY display_name, email LIMIT 20`,
			)
			.all(words, words);
	}),
});
