/*
 * Reads and replaces the words in custom_dictionary, where the row id keeps the order in which
 * they were given: a save empties the table and inserts the list anew.
 */
import type { StoreContext } from "./storeContext.ts";

export type DictionaryStore = ReturnType<typeof dictionaryStore>;

/** Words that recognition and cleanup should spell right, in the user's order. */
export const dictionaryStore = (ctx: StoreContext) => ({
	getDictionary: ctx.attempt("Error getting dictionary", "database", () =>
		ctx
			.sql<{ word: string }>("SELECT word FROM custom_dictionary ORDER BY id")
			.all()
			.map(({ word }) => word),
	),

	setDictionary: ctx.attempt("Error setting dictionary", "database", (words: readonly unknown[]) => {
		// A failure midway takes back the deletion as well, so the former list stays.
		ctx.transaction(() => {
			ctx.sql("DELETE FROM custom_dictionary").run();
			for (const word of words) {
				const trimmed = typeof word === "string" ? word.trim() : "";
				// Of [" a ", 5, " "] one row is stored: "a".
				if (trimmed) ctx.sql("INSERT OR IGNORE INTO custom_dictionary (word) VALUES (?)").run(trimmed);
			}
		});
		return { success: true as const };
	}),
});
