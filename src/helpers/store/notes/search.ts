import { containing, type StoreContext } from "#helpers/store/storeContext.ts";
import type { ListedNote, NoteItem } from "#types/store.ts";
import { errorCode } from "#utils/lib/errorMessage.ts";
import { isWrittenWithoutBlanks } from "#utils/lib/isWrittenWithoutBlanks.ts";
import { joinFound } from "#utils/notes/joinFound.ts";
import { plainSpelling, writtenForms } from "#utils/notes/plainSpelling.ts";
import { typedWords } from "#utils/notes/typedWords.ts";
import { LISTED_COLUMNS } from "./listedColumns.ts";
import { MAX_WORDS } from "./says.ts";

interface AgentSearch {
	/** An expression of the full-text index. */
	match?: string | null;
	/** Any of them, anywhere in a brew or a transcript. */
	terms?: readonly string[];
	folderId?: number | null;
	noteId?: number | null;
	limit?: number;
}

export type SearchStore = ReturnType<typeof searchStore>;

/** From here on no note is the best match: ranking 100,000 of them would take half a second. */
const TOO_MANY_TO_RANK = 2000;
/** People paste whole pages into a search, and other programs send them: that would hold up all windows. */
const MAX_QUERY_CHARS = 1000;
/** Of the index; a few milliseconds. */
const PAGES_AT_ONCE = 16;
/** What the index has. */
const TEXT = `n.title || char(10) || ifnull(n.content, '') || char(10) || ifnull(n.enhanced_content, '') || char(10) ||
	ifnull((SELECT group_concat(content, char(10)) FROM note_brews WHERE note_id = n.id), '')`;
/** Articles and prepositions are part of the word there: "the client" begins with another letter than "client". */
const HAS_PREFIXES = /\p{scx=Hebrew}|\p{scx=Arabic}/u;
const MAX_FORMS = 300;
const HAS_SIGNS = /[^\p{L}\p{M}\p{N}]/u;
/** People mark their notes with a star or a pizza. */
const IS_MARK = /\p{So}/u;
/** The index takes their sentences for words, and misses "GPU" in the middle of one. */
const HAS_NO_BLANKS = `is_written_without_blanks(${TEXT})`;
/** For the agent: a title tells most, as in its own ranking. */
const AGENT_RANK = "bm25(3.0, 1.5, 2.0)";
const patternsOf = (words: readonly string[]): string => JSON.stringify(words.map(containing));
const hasAll = (text: string): string =>
	`NOT EXISTS (SELECT 1 FROM json_each(:patterns) WHERE (${text}) NOT LIKE value ESCAPE '\\')`;
const inFolder = (folderId: number | null) =>
	`n.deleted_at IS NULL ${folderId ? "AND n.folder_id = :folderId" : ""}`;

interface Said {
	id: number;
	/** As `says` answers. */
	found: number;
}
/** Notes that have words of a question which few have come first, else the order stays. */
function rarestFirst(said: readonly Said[], limit: number): number[] {
	const rarity = Array.from({ length: MAX_WORDS }, (_, place) => {
		const count = said.filter(({ found }) => found & (1 << place)).length;
		return count > 0 ? Math.log(1 + said.length / count) : 0;
	});
	const scoreOf = (found: number) =>
		rarity.reduce((sum, one, place) => (found & (1 << place) ? sum + one : sum), 0);
	const ranked = said
		.map(({ id, found }) => ({ id, score: scoreOf(found) }))
		.sort((one, other) => other.score - one.score);
	return [...new Set(ranked.map(({ id }) => id))].slice(0, limit);
}

export const searchStore = (ctx: StoreContext) => {
	const searchIndex = <T>(columns: string, match: string, limit: number, folderId: number | null): T[] => {
		const isCommon = ctx
			.sql("SELECT 1 FROM notes_fts WHERE notes_fts MATCH ? LIMIT 1 OFFSET ?")
			.get(match, TOO_MANY_TO_RANK);
		const scope = inFolder(folderId);
		return ctx
			.sql<T>(
				isCommon
					? `SELECT ${columns} FROM notes n WHERE ${scope}
						AND n.id IN (SELECT rowid FROM notes_fts WHERE notes_fts MATCH :match)
						ORDER BY n.updated_at DESC LIMIT :limit`
					: `SELECT ${columns} FROM notes_fts f JOIN notes n ON n.id = f.rowid
						WHERE notes_fts MATCH :match AND ${scope} ORDER BY f.rank LIMIT :limit`,
			)
			.all({ match, limit, ...(folderId && { folderId }) });
	};
	const readIndexedWords = <T>(condition: string) => {
		ctx
			.sql("CREATE VIRTUAL TABLE IF NOT EXISTS temp.notes_words USING fts5vocab(main, notes_fts, row)")
			.run();
		return ctx.sql<T>(`SELECT term FROM notes_words WHERE ${condition}`);
	};
	/** Going through all texts takes a third of a second with 100,000 notes, and is in vain where none has such a script. */
	const areTextsSearched = (words: string): boolean =>
		isWrittenWithoutBlanks(words) ||
		readIndexedWords("term BETWEEN 'ก' AND '가' AND is_written_without_blanks(term) LIMIT 1").get() !==
			undefined;
	/** For the index: any word of Hebrew or Arabic notes that has this one in it. The commonest tell enough. */
	const anyForm = (word: string): string => {
		const forms = readIndexedWords<{ term: string }>(
			`term BETWEEN 'א' AND '߿' AND instr(term, ?) ORDER BY doc DESC LIMIT ${MAX_FORMS}`,
		).all(word);
		return `(${[word, ...forms.map(({ term }) => term)].map((form) => `"${form}"`).join(" OR ")})`;
	};
	/** In notes of scripts without blanks. */
	const searchTexts = <T>(columns: string, words: string, limit: number, folderId: number | null): T[] =>
		ctx
			.sql<T>(
				`SELECT ${columns} FROM notes n WHERE ${inFolder(folderId)} AND CASE WHEN ${hasAll(TEXT)}
				THEN ${HAS_NO_BLANKS} END ORDER BY ${hasAll("n.title")} DESC, n.updated_at DESC LIMIT :limit`,
			)
			.all({ patterns: patternsOf(words.split(" ")), limit, ...(folderId && { folderId }) });
	/** Whoever types a title wants that note, however many others have its words. */
	const searchTitlesFirst = <T extends { id: number }>(
		columns: string,
		match: string,
		limit: number,
		folderId: number | null,
	): T[] => {
		const titled = searchIndex<T>(columns, `title : (${match})`, limit, folderId);
		return titled.length < limit
			? joinFound(titled, searchIndex(columns, match, limit, folderId), limit)
			: titled;
	};
	const searchWords = <T extends { id: number }>(
		columns: string,
		words: string,
		limit: number,
		folderId: number | null,
	): T[] => {
		if (HAS_PREFIXES.test(words)) {
			const all = words.split(" ").map((word) => (HAS_PREFIXES.test(word) ? anyForm(word) : `"${word}"*`));
			return searchTitlesFirst(columns, all.join(" AND "), limit, folderId);
		}
		try {
			return searchTitlesFirst(columns, `${words}*`, limit, folderId);
		} catch (error) {
			if (errorCode(error) !== "SQLITE_ERROR") throw error;
			// AND, OR and NOT are operators: while people type, one may stand alone. Quoted, they are words.
			return searchTitlesFirst(columns, `${words.replace(/\S+/g, '"$&"')}*`, limit, folderId);
		}
	};
	/** The index knows no signs: "C++" would only find what has a word with C, and its own note behind all of these. */
	const searchSigns = <T>(
		columns: string,
		query: string,
		words: string,
		limit: number,
		folderId: number | null,
	): T[] => {
		const typed = typedWords(query);
		if (!typed.some((word) => HAS_SIGNS.test(word))) return [];
		return ctx
			.sql<T>(
				`SELECT ${columns} FROM notes n WHERE ${inFolder(folderId)} AND ${hasAll(TEXT)}
				${words && "AND n.id IN (SELECT rowid FROM notes_fts WHERE notes_fts MATCH :match)"}
				ORDER BY ${hasAll("n.title")} DESC, n.updated_at DESC LIMIT :limit`,
			)
			.all({
				...(words && { match: `${words.replace(/\S+/g, '"$&"')}*` }),
				patterns: patternsOf(typed),
				limit,
				...(folderId && { folderId }),
			});
	};
	const searchBy =
		<T extends { id: number }>(columns: string) =>
		(query: string | null, limit: number = 50, folderId: number | null = null): T[] => {
			const typed = String(query ?? "").slice(0, MAX_QUERY_CHARS);
			const words = typed
				.replace(/[^\p{L}\p{M}\p{N}_]+/gu, " ") // the index's own grammar knows no other blank, like that of Japanese keyboards
				.trim();
			if (!words) return IS_MARK.test(typed) ? searchSigns<T>(columns, typed, "", limit, folderId) : [];
			const found = isWrittenWithoutBlanks(words)
				? []
				: joinFound(
						searchSigns<T>(columns, typed, plainSpelling(words), limit, folderId),
						searchWords<T>(columns, plainSpelling(words), limit, folderId),
						limit,
					);
			if (found.length >= limit || !areTextsSearched(words)) return found;
			return writtenForms(words).reduce(
				(all, form) =>
					all.length < limit ? joinFound(all, searchTexts<T>(columns, form, limit, folderId), limit) : all,
				found,
			);
		};

	return {
		/**
		 * Notes in which something was said: those with all of the words first, then those whose title or text has the others.
		 * Whatever was written doesn't count otherwise, since the search of notes finds it.
		 */
		searchSaid: ctx.attempt(
			"Error searching what was said",
			"database",
			(query: string, limit: number = 50): number[] => {
				const words = typedWords(query.slice(0, MAX_QUERY_CHARS)).slice(0, MAX_WORDS);
				if (words.length === 0) return [];
				return ctx
					.sql<{ id: number }>(
						`WITH read AS MATERIALIZED (SELECT n.id, n.updated_at, says(n.transcript, :words) AS said FROM notes n
						WHERE ${inFolder(null)} AND n.transcript IS NOT NULL)
					SELECT id FROM read WHERE said AND (said = :all
						OR said | (SELECT says(${TEXT}, :words) FROM notes n WHERE n.id = read.id) = :all)
					ORDER BY said = :all DESC, updated_at DESC LIMIT :limit`,
					)
					.all({ words: words.join("\n"), all: 2 ** words.length - 1, limit })
					.map(({ id }) => id);
			},
		),

		/**
		 * Whole notes, the best match first; words that very many have find the latest ones. All words must occur, the last
		 * one may be unfinished.
		 */
		searchNotes: ctx.attempt("Error searching notes", "database", searchBy<NoteItem>("n.*")),
		/** The same for lists. */
		searchListedNotes: ctx.attempt("Error searching notes", "database", searchBy<ListedNote>(LISTED_COLUMNS)),

		/**
		 * The index only marks words of former texts as gone, and drops them when it is written anew: a piece at a time, since
		 * all of it would hold up the windows. Answers whether there is more.
		 */
		forgetFormerWords: ctx.attemptOr(
			"Error tidying the search index",
			"database",
			() => false,
			() => {
				const count = () => ctx.sql<{ n: number }>("SELECT total_changes() AS n").get()?.n ?? 0;
				const before = count();
				ctx.sql("INSERT INTO notes_fts (notes_fts, rank) VALUES ('merge', ?)").run(-PAGES_AT_ONCE);
				return count() - before > 1; // the request itself is one
			},
		),

		/** Ids from four sources for the notes agent, which ranks them itself. */
		searchNotesForAgent: ctx.attempt("Error in agent note search", "database", (search: AgentSearch) => {
			const { match, terms = [], folderId = null, noteId = null, limit = 30 } = search;
			const scope = [
				"n.deleted_at IS NULL",
				...(folderId === null ? [] : ["n.folder_id = :folderId"]),
				...(noteId === null ? [] : ["n.id = :noteId"]),
			].join(" AND ");
			const words = terms.join("\n");
			const forms = terms
				.filter((term) => HAS_PREFIXES.test(term))
				.map((term) => anyForm(plainSpelling(term)));
			const patterns = patternsOf(terms);
			const ids = (query: string): number[] =>
				ctx
					.sql<{ id: number }>(`SELECT n.id FROM ${query} LIMIT :limit`)
					.all({
						folderId,
						noteId,
						limit,
						match: match && [plainSpelling(match), ...forms].join(" OR "),
						patterns,
					})
					.map(({ id }) => id);
			const said = (text: string, rows: string, time: string): number[] =>
				words
					? rarestFirst(
							ctx
								.sql<Said>(
									`WITH read AS MATERIALIZED (SELECT n.id, says(${text}, :words) AS found, ${time} AS time
										FROM ${rows} WHERE ${scope} AND ${text} IS NOT NULL)
									SELECT id, found FROM read WHERE found ORDER BY time DESC`,
								)
								.all({ folderId, noteId, words }),
							limit,
						)
					: [];
			return {
				fts: match
					? ids(
							`notes_fts f JOIN notes n ON n.id = f.rowid
							WHERE notes_fts MATCH :match AND f.rank MATCH '${AGENT_RANK}' AND ${scope} ORDER BY f.rank`,
						)
					: [],
				texts: areTextsSearched(words)
					? ids(
							`notes n JOIN json_each(:patterns) word ON (${TEXT}) LIKE word.value ESCAPE '\\' WHERE ${scope}
							GROUP BY n.id HAVING ${HAS_NO_BLANKS} ORDER BY count(*) DESC, n.updated_at DESC`,
						)
					: [],
				brews: said("b.content", "note_brews b CROSS JOIN notes n ON n.id = b.note_id", "b.created_at"),
				transcripts: said("n.transcript", "notes n", "n.updated_at"),
			};
		}),
	};
};
