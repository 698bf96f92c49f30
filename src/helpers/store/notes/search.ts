import type { StoreContext } from "#helpers/store/storeContext.ts";
import type { NoteItem } from "#types/store.ts";
import { errorCode } from "#utils/lib/errorMessage.ts";

interface AgentSearch {
	/** An expression of the full-text index. */
	match?: string | null;
	/** For LIKE, with a backslash before literal wildcards. */
	likePatterns?: readonly string[];
	folderId?: number | null;
	noteId?: number | null;
	limit?: number;
}

export type SearchStore = ReturnType<typeof searchStore>;

export const searchStore = (ctx: StoreContext) => {
	const searchIndex = (match: string, limit: number) =>
		ctx
			.sql<NoteItem>(
				`SELECT n.* FROM notes_fts f JOIN notes n ON n.id = f.rowid
				WHERE notes_fts MATCH ? AND n.deleted_at IS NULL ORDER BY f.rank LIMIT ?`,
			)
			.all(match, limit);

	return {
		/** Whole notes, the best match first. All words must occur, the last one may be unfinished. */
		searchNotes: ctx.attempt(
			"Error searching notes",
			"database",
			(query: string | null, limit: number = 50): NoteItem[] => {
				const words = String(query ?? "")
					.replace(/[^\p{L}\p{M}\p{N}_]+/gu, " ") // the index's own grammar knows no other blank, like that of Japanese keyboards
					.trim();
				if (!words) return [];
				try {
					return searchIndex(`${words}*`, limit);
				} catch (error) {
					if (errorCode(error) !== "SQLITE_ERROR") throw error;
					// AND, OR and NOT are operators: while people type, one may stand alone. Quoted, they are words.
					return searchIndex(`${words.replace(/\S+/g, '"$&"')}*`, limit);
				}
			},
		),

		/** Ids from three sources for the notes agent, which ranks them itself. */
		searchNotesForAgent: ctx.attempt("Error in agent note search", "database", (search: AgentSearch) => {
			const { match, folderId = null, noteId = null, limit = 30 } = search;
			const patterns = (search.likePatterns ?? []).flatMap(withCapital);
			const scope = [
				"n.deleted_at IS NULL",
				...(folderId === null ? [] : ["n.folder_id = :folderId"]),
				...(noteId === null ? [] : ["n.id = :noteId"]),
			].join(" AND ");
			const matches = (column: string) =>
				`(${patterns.map((_pattern, index) => `${column} LIKE :like${index} ESCAPE '\\'`).join(" OR ")})`;
			const values = Object.fromEntries(patterns.map((pattern, index) => [`like${index}`, pattern]));
			const ids = (query: string): number[] =>
				ctx
					.sql<{ id: number }>(`SELECT n.id FROM ${query} LIMIT :limit`)
					.all({ folderId, noteId, limit, match, ...values })
					.map(({ id }) => id);
			const hasPatterns = patterns.length > 0;
			return {
				fts: match
					? ids(
							`notes_fts f JOIN notes n ON n.id = f.rowid WHERE notes_fts MATCH :match AND ${scope} ORDER BY f.rank`,
						)
					: [],
				brews: hasPatterns
					? ids(
							`note_brews b CROSS JOIN notes n ON n.id = b.note_id WHERE ${matches("b.content")} AND ${scope}
							GROUP BY n.id ORDER BY max(b.created_at) DESC`,
						)
					: [],
				transcripts: hasPatterns
					? ids(`notes n WHERE ${scope} AND ${matches("n.transcript")} ORDER BY n.updated_at DESC`)
					: [],
			};
		}),
	};
};

/** LIKE knows the capitals of English letters alone; other words are looked for with a first capital as well. */
function withCapital(pattern: string): string[] {
	const capital = pattern.replace(/[\p{L}]/u, (first) => first.toUpperCase());
	return capital === pattern || /^\P{L}*[a-z]/u.test(pattern) ? [pattern] : [pattern, capital];
}
