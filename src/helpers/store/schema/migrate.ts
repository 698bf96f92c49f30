import { createHash, randomUUID } from "node:crypto";
import type { Database } from "better-sqlite3";
import type { StoreLog } from "#helpers/store/storeContext.ts";
import { attempt } from "#utils/lib/attempt.ts";
import { createIndexes, createSearchIndex, createTables, SEARCHED_NOTES } from "./createSchema.ts";
import { forgetStruckOut } from "./forgetStruckOut.ts";
import { seedFolders, seedVeskTasks } from "./seeds.ts";

/** Runs a change of data on a file just once, ever; the marker is written in the same transaction. */
export type Once = (marker: string, change: () => void) => void;
type Step = (db: Database, once: Once, log: StoreLog) => void;

/**
 * Runs at every start, on files of any age. A step finds its own work and does nothing where there is none; new steps
 * go to the end, old ones are never changed, since they are what healed the files people have.
 */
const steps: Record<string, Step> = {
	tables: createTables,
	indexes: createIndexes,
	"search index of an earlier release": dropOlderSearchIndex,
	"search index": createSearchIndex,
	"search index filled": fillSearchIndex,
	folders: seedFolders,
	"notes without a folder": (db) =>
		db.exec(`
			UPDATE notes SET folder_id = (SELECT id FROM folders WHERE name = 'Personal' AND is_default = 1)
			WHERE folder_id IS NULL AND EXISTS (SELECT 1 FROM folders WHERE name = 'Personal' AND is_default = 1)
		`),
	"automatic brews on for older notes": (db, once) =>
		once("notes_auto_generate_brews_backfill_v1", () =>
			db.exec("UPDATE notes SET auto_generate_brews = 1 WHERE auto_generate_brews IS NOT 1"),
		),
	VeskTasks: seedVeskTasks,
	"brews that only lived in their note": copyEnhancedContent,
	"brews from before the unread mark": (db, once) =>
		once("note_brews_seen_backfill_v1", () =>
			db.exec("UPDATE note_brews SET seen_at = coalesce(created_at, datetime('now')) WHERE seen_at IS NULL"),
		),
	"one row for each calendar account": uniqueAccounts,
	"stored voiceprints": (db, _once, log) =>
		attempt(log, { failure: "Failed to retire persistent voiceprints", scope: "speaker" }, () =>
			retireVoiceprints(db, log),
		),
	"contacts harvested from invitations": (db, once, log) =>
		attempt(log, { failure: "Failed to purge harvested contacts", scope: "calendar" }, () =>
			once("contacts_calendar_harvest_purge_v1", () => {
				const purged = db.prepare("DELETE FROM contacts").run().changes;
				if (purged > 0) log.info("Purged harvested calendar contacts", { purged }, "calendar");
			}),
		),
	"times of older folders": (db) =>
		db.exec("UPDATE folders SET updated_at = created_at WHERE updated_at IS NULL"),
	"client ids": addClientIds,
	"recordings from before summaries remembered what they have read": (db, once) =>
		once("transcriptions_summarised_backfill_v1", () =>
			db.exec("UPDATE transcriptions SET is_summarised = 1"),
		),
	"recordings that an earlier version has summarised since": markReadElsewhere,
	"words that were struck out of notes": (db, once) =>
		once("transcriptions_struck_out_v1", () => forgetStruckOut(db)),
	"doses and dates that were learned as words": (db, once) =>
		once("dictionary_numbers_v1", () =>
			db.exec("DELETE FROM custom_dictionary WHERE word NOT GLOB '*[^-0-9.,:;/ %+()]*'"),
		),
};

/** Each step is one transaction, so a start that breaks off leaves whole steps behind, and the next one goes on. */
export function migrate(db: Database, log: StoreLog): void {
	const once: Once = (key, change) => {
		if (isDone(db, key)) return;
		db.transaction(() => {
			change();
			db.prepare("INSERT OR REPLACE INTO app_meta (key, value) VALUES (?, 'done')").run(key);
		})();
	};
	// At once for writing: SQLite doesn't wait for others once a transaction has read.
	for (const step of Object.values(steps)) db.transaction(() => step(db, once, log)).immediate();
	if (countSeen(db) < STEP_COUNT) db.pragma(`user_version = ${STEP_COUNT}`);
}
const STEP_COUNT = Object.keys(steps).length;
/** The steps that a file has gone through. Releases before this count have left it at 0. */
const countSeen = (db: Database) => Number(db.pragma("user_version", { simple: true }));

const isDone = (db: Database, marker: string): boolean =>
	db.prepare("SELECT 1 FROM app_meta WHERE key = ? AND value = 'done'").get(marker) !== undefined;
const hasNotes = (db: Database) => db.prepare("SELECT 1 FROM notes LIMIT 1").get() !== undefined;

/**
 * Only a rebuild replaces what the index holds: notes inserted a second time stay in it twice and damage it, which is
 * what earlier releases did at every start.
 */
function fillSearchIndex(db: Database, once: Once): void {
	if (!hasNotes(db)) return;
	once(SEARCH_INDEX_FILLED_MARKER, () => db.exec("INSERT INTO notes_fts (notes_fts) VALUES ('rebuild')"));
}
const SEARCH_INDEX_FILLED_MARKER = "notes_fts_rebuild_v1";

/** The view of the releases before this one, which reads each note as ours does. Goes when a letter is read otherwise. */
const SAME_WORDS = "50311923ed760105ee88ca45ae7c1a82c6ac3b2e404213b8a53a8479607370ed";

const OUR_VIEW = `CREATE VIEW ${SEARCHED_NOTES}`;
const viewOf = (db: Database): string | undefined =>
	db.prepare<[], { sql: string }>("SELECT sql FROM sqlite_master WHERE name = 'notes_searched'").get()?.sql;

/** Else the file comes from another release, and what `migrate` has to do may take long. */
export const isUpToDate = (db: Database): boolean =>
	countSeen(db) >= STEP_COUNT &&
	viewOf(db) === OUR_VIEW &&
	(isDone(db, SEARCH_INDEX_FILLED_MARKER) || !hasNotes(db));

/** The steps behind this one make it anew and fill it. An index with the same words only gets the new view and triggers. */
function dropOlderSearchIndex(db: Database): void {
	const view = viewOf(db) ?? "";
	if (view === OUR_VIEW) return;
	db.exec(`
		DROP TRIGGER IF EXISTS notes_fts_insert;
		DROP TRIGGER IF EXISTS notes_fts_update;
		DROP TRIGGER IF EXISTS notes_fts_delete;
		DROP VIEW IF EXISTS notes_searched;
	`);
	if (createHash("sha256").update(view).digest("hex") === SAME_WORDS) return;
	db.exec("DROP TABLE IF EXISTS notes_fts");
	db.prepare("DELETE FROM app_meta WHERE key = ?").run(SEARCH_INDEX_FILLED_MARKER);
}

/** The last brew that has marked the recordings it read. Earlier versions know no such mark. */
export const LAST_MARKING_BREW = "last_marking_brew";
function markReadElsewhere(db: Database): void {
	const find = db.prepare<[string], { value: string }>("SELECT value FROM app_meta WHERE key = ?");
	const last = find.get(LAST_MARKING_BREW)?.value;
	const newest = db.prepare<[], { id: number | null }>("SELECT max(id) AS id FROM note_brews").get()?.id ?? 0;
	if (last !== undefined && newest <= Number(last)) return;
	if (last !== undefined)
		db.prepare(
			`UPDATE transcriptions AS t SET is_summarised = 1 WHERE NOT is_summarised AND (
				t.id IN (SELECT source_transcription_id FROM note_brews WHERE id > :last)
				OR EXISTS (
					SELECT 1 FROM note_brews b WHERE b.id > :last AND b.source_transcription_id IS NULL
						AND b.note_id = t.note_id AND b.created_at >= datetime(t.timestamp)
				)
			)`,
		).run({ last: Number(last) });
	db.prepare("INSERT OR REPLACE INTO app_meta (key, value) VALUES (?, ?)").run(
		LAST_MARKING_BREW,
		String(newest),
	);
}

/** Set by the first brew of a new file as well. */
export const BREWS_COPIED_MARKER = "note_brews_enhanced_content_backfill_v1";

/** Once, or brews that the user deleted would come back. */
function copyEnhancedContent(db: Database, once: Once, log: StoreLog): void {
	if (!hasNotes(db)) return;
	once(BREWS_COPIED_MARKER, () => {
		const { changes } = db
			.prepare(
				`INSERT INTO note_brews (note_id, action_id, action_name, content, source_content_hash, created_at, seen_at)
				SELECT n.id, a.id, coalesce(a.name, 'Generate Notes'), n.enhanced_content, n.enhanced_at_content_hash,
					datetime('now'), datetime('now')
				FROM notes n LEFT JOIN actions a ON a.id = (SELECT min(id) FROM actions WHERE is_builtin = 1)
				WHERE trim(n.enhanced_content, char(9, 10, 13, 32)) <> ''
					AND NOT EXISTS (SELECT 1 FROM note_brews b WHERE b.note_id = n.id)`,
			)
			.run();
		if (changes > 0) log.info("Migrated enhanced_content to note_brews", { count: changes }, "notes");
	});
}

/** Tables from before the column was unique get an index instead, unless two rows already share an address. */
function uniqueAccounts(db: Database, _once: Once, log: StoreLog): void {
	attempt(log, { failure: "Migration: google_email unique index", scope: "database" }, () => {
		const isUnique = db
			.prepare(
				`SELECT 1 FROM pragma_index_list('google_calendar_tokens') i WHERE i."unique" = 1 AND i.partial = 0
				AND (SELECT group_concat(name) FROM pragma_index_info(i.name)) = 'google_email'`,
			)
			.get();
		if (isUnique) return;
		db.exec("CREATE UNIQUE INDEX idx_google_calendar_tokens_email ON google_calendar_tokens (google_email)");
	});
}

/** No voice identifier outlives the recording that it came from. The names that people typed stay. */
function retireVoiceprints(db: Database, log: StoreLog): void {
	const drop = (table: string) => {
		if (!db.prepare("SELECT 1 FROM sqlite_master WHERE type = 'table' AND name = ?").get(table)) return 0;
		const count = db.prepare<[], { n: number }>(`SELECT count(*) AS n FROM ${table}`).get()?.n ?? 0;
		db.exec(`DROP TABLE ${table}`);
		return count;
	};
	const profiles = drop("speaker_profiles");
	const noteEmbeddings = drop("note_speaker_embeddings");
	const unlinkedMappings = db
		.prepare("UPDATE speaker_mappings SET profile_id = NULL WHERE profile_id IS NOT NULL")
		.run().changes;
	if (profiles + noteEmbeddings + unlinkedMappings === 0) return;
	log.info("Destroyed stored voiceprints", { profiles, noteEmbeddings, unlinkedMappings }, "speaker");
}

function addClientIds(db: Database): void {
	for (const [table, column] of [
		["notes", "client_note_id"],
		["folders", "client_folder_id"],
		["agent_conversations", "client_conversation_id"],
		["transcriptions", "client_transcription_id"],
	]) {
		const missing = db.prepare<[], { id: number }>(`SELECT id FROM ${table} WHERE ${column} IS NULL`).all();
		const set = db.prepare(`UPDATE ${table} SET ${column} = ? WHERE id = ?`);
		for (const { id } of missing) set.run(randomUUID(), id);
	}
}
